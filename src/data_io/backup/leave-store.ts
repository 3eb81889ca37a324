import { keptBackups } from '../../core/kept-days.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { accessRecordKey } from '../../core/server-access.ts';
import { writeSetting } from '../../core/settings.ts';
import { enterStore } from '../../sync/server-token.ts';
import { backupDatabase } from './backup-database.ts';
import { type BackupContent, contentOf } from './check-backup.ts';
import { beginEmpty } from './rescue-store.ts';
import type { FileSteps } from './store-copy.ts';

/** What would go: whoever has two phones may have taken the wrong one. */
export const loadOwnContent = ({ database }: RequestContext): BackupContent => contentOf(database);

/**
 * For who has begun a store by mistake, and has a code from the right one. What is here becomes a backup. The app then
 * starts as on its first day, with a device that the other store has let in and that only has to download it.
 */
export async function* leaveForOtherStore({ services }: RequestContext, joinCode: string): FileSteps<void> {
  // The present store never gets the token: this device would be two things at once if it stopped here.
  const access = await enterStore(services.serverAccess, joinCode);
  yield* backupDatabase(services, { kind: 'sebelum-gabung', keep: keptBackups.beforeJoining });
  yield* beginEmpty(services, (empty) => writeSetting(empty, accessRecordKey, access));
}
