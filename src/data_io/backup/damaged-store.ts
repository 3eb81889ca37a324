import { hasCode } from '../../core/errors.ts';
import type { AppServices } from '../../core/services.ts';
import { backupName } from './backup-names.ts';

/** What SQLite says of a file that is no whole database any more. */
const damaged = [11, 26];

/** Whether something has failed because the store's file is damaged. */
export const isDamage = (error: unknown): boolean =>
  hasCode(error, 'BACKUP_FAILED') ||
  (error instanceof Error && 'resultCode' in error && damaged.includes(Number(error.resultCode) & 0xff));

/** Puts the file among the backups as it is: somebody may still get something out of it. */
export async function keepDamagedStore({
  storeFile,
  backupFiles,
}: Pick<AppServices, 'storeFile' | 'backupFiles'>): Promise<void> {
  const file = await backupFiles.create(backupName(new Date(), 'rusak'));
  await file.write(storeFile.readRaw());
  await file.close();
}
