import type { AppDatabase } from '../../core/database/database.ts';
import { openDatabase } from '../../core/database/open.ts';
import { AppError, errorText, hasCode } from '../../core/errors.ts';
import { appIdentity } from '../../core/identity.ts';
import { schemaContract } from '../../core/schema/contract.ts';
import { newestFirst } from './backup-names.ts';
import type { BackupContent } from './check-backup.ts';
import { isDamage, keepDamagedStore } from './damaged-store.ts';
import {
  type BackupSource,
  goOnWithCopy,
  openBackup,
  type RestoreTools,
  readBackupContent,
  replaceStore,
} from './restore-backup.ts';
import { type FileSteps, withStoreCopy } from './store-copy.ts';

/** Refuses to begin a new store on a device that had one: its backups are still there. */
export async function requireNoLostStore({ storeFile, backupFiles }: RestoreTools): Promise<void> {
  if (storeFile.isThere || (await backupFiles.list()).length === 0) return;
  throw new AppError('STORE_LOST', 'Data toko di HP ini tidak ditemukan. Pulihkan dari backup terakhir.');
}

/** Tells a start that a backup can mend from one that had better be tried again. */
export const explainLostStore = (error: unknown): unknown =>
  isDamage(error)
    ? new AppError(
        'STORE_LOST',
        'Data toko di HP ini rusak dan tidak bisa dibaca. Pulihkan dari backup terakhir.',
        errorText(error),
      )
    : error;

export interface LastBackup extends BackupContent {
  name: string;
}

/** The newest backup that can be restored; null when there is none. */
export async function* findLastBackup(tools: RestoreTools): FileSteps<LastBackup | null> {
  for (const { name } of newestFirst(await tools.backupFiles.list(), new Date())) {
    try {
      return { name, ...(yield* readBackupContent(tools, name)) };
    } catch (error) {
      if (!hasCode(error, 'RESTORE_INVALID')) throw error;
    }
  }
  return null;
}

/** Puts a backup in the place of a store that can't be opened. What is left of that store stays among the backups. */
export async function* rescueStore(tools: RestoreTools, source: BackupSource): FileSteps<void> {
  const backup = await openBackup(tools.backupFiles, source);
  if (tools.storeFile.isThere) await keepDamagedStore(tools);
  yield* replaceStore(tools, backup, null);
}

/**
 * Leaves the device without a store, as on its first day: a new one can be set up on it, or it joins the store again.
 * What is left of the old one stays among the backups.
 */
export async function* giveUpStore(tools: RestoreTools): FileSteps<void> {
  if (tools.storeFile.isThere) await keepDamagedStore(tools);
  yield* beginEmpty(tools);
}

/** What is written into the empty store stays with the device. */
export function beginEmpty(tools: RestoreTools, write?: (empty: AppDatabase) => void): FileSteps<void> {
  const { storeFile } = tools;
  return withStoreCopy(storeFile, async function* () {
    yield { done: 0, total: 1, text: 'Menyiapkan aplikasi' };
    // An empty one: a device with backups and no store at all has lost it.
    const empty = openDatabase(storeFile.sqlite, storeFile.openCopy(), schemaContract(appIdentity.app));
    write?.(empty);
    empty.close();
    await goOnWithCopy(tools);
  });
}
