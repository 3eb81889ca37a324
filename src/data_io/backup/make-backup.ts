import { concatBytes } from '@noble/hashes/utils.js';
import type { BackupOrder } from '../../core/backup-copy.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable } from '../../core/database/rows.ts';
import { dropTextIndexes } from '../../core/database/text-index.ts';
import { AppError } from '../../core/errors.ts';
import { accessRecordKey } from '../../core/server-access.ts';
import { deleteMeta, writeMeta } from '../../core/settings.ts';
import type { BackupFiles } from '../../platform/backup-files.ts';
import { checkBackupFile } from './check-backup.ts';
import { type FileSteps, neverKept } from './store-copy.ts';
import { findUsedSpace, readUsedSpace } from './used-space.ts';

/** The device that a backup is from: it alone may go on as itself with it. */
export const madeByKey = 'backup_device';
/** Since when the daily backup fails; gone as soon as any succeeds. */
export const failingSinceKey = 'backup_failing_since';
/** Of when the newest backup is that has left this device. */
export const sentBackupKey = 'backup_sent';

/** Makes a backup of a copy of the store. The store itself isn't needed for it: this may be another thread than its own. */
export async function* makeBackup(
  copy: AppDatabase,
  files: BackupFiles,
  { name, deviceId }: BackupOrder,
): FileSteps<void> {
  copy.execute(neverKept);
  removeSecrets(copy);
  writeMeta(copy, madeByKey, deviceId);
  deleteMeta(copy, failingSinceKey);
  // A text index can only be checked as a whole, which takes long.
  yield* dropTextIndexes(copy);
  const { ok, message, details } = yield* checkBackupFile(copy, 'quick_check');
  if (!ok) throw new AppError('BACKUP_FAILED', `File backup rusak: ${message}`, details);
  yield* writeFile(files, name, copy);
}

/** Papers of tenants and guests, in the builds that have these tables. */
const tablesOfPapers = [
  'kos_identity_docs',
  'rental_id_media',
  'rental_id_secrets',
  'lodging_id_media',
  'lodging_id_secrets',
];

/** What must never leave the device. */
function removeSecrets(copy: AppDatabase): void {
  copy.execute("DELETE FROM mobile_meta WHERE key IN ('owner_session', 'push_token_sent')");
  copy.execute('DELETE FROM settings WHERE key = ?', [accessRecordKey]);
  for (const table of tablesOfPapers) if (hasTable(copy, table)) copy.execute(`DELETE FROM ${table}`);
}

const pagesPerPiece = 32;

/** Page by page, so that a large store never lies in memory as a whole. */
async function* writeFile(files: BackupFiles, name: string, copy: AppDatabase): FileSteps<void> {
  const used = yield* findUsedSpace(copy);
  const total = used.length - 1;
  const file = await files.create(name);
  let isWhole = false;
  try {
    for (let first = 1; first <= total; first += pagesPerPiece) {
      const count = Math.min(pagesPerPiece, total + 1 - first);
      const pages = Array.from({ length: count }, (_, index) => readUsedSpace(copy, first + index, used));
      await file.write(concatBytes(...pages) as Uint8Array<ArrayBuffer>);
      yield { done: first, total, text: 'Menyimpan backup' };
    }
    await file.close();
    isWhole = true;
  } finally {
    if (!isWhole) {
      await file.abort();
      await files.remove(name);
    }
  }
}
