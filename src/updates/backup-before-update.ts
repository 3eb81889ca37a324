import { errorText } from '../core/errors.ts';
import { keptBackups } from '../core/kept-days.ts';
import type { Progress } from '../core/long-work.ts';
import type { AppServices } from '../core/services.ts';
import { hasStore } from '../core/sync-settings.ts';
import { backupDatabase } from '../data_io/backup/backup-database.ts';

/** A store that can't be backed up gets the new version all the same: that may be what mends it. */
export async function* backUpBeforeUpdate(services: AppServices): AsyncGenerator<Progress, void, void> {
  if (!hasStore(services.database)) return;
  try {
    yield* backupDatabase(services, { kind: 'sebelum-pembaruan', keep: keptBackups.beforeUpdate });
  } catch (error) {
    services.errorLog.recordError(`[update] backup gagal: ${errorText(error)}`, null, 'app');
  }
}
