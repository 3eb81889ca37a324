import { concatBytes } from '@noble/hashes/utils.js';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable } from '../../core/database/rows.ts';
import { dropTextIndexes } from '../../core/database/text-index.ts';
import { AppError } from '../../core/errors.ts';
import { accessRecordKey } from '../../core/server-access.ts';
import type { AppServices } from '../../core/services.ts';
import { deleteMeta, writeMeta } from '../../core/settings.ts';
import { nowIso } from '../../core/time.ts';
import type { BackupFiles } from '../../platform/backup-files.ts';
import { type BackupKind, type BackupName, backupName, newestFirst } from './backup-names.ts';
import { makingRoom } from './backup-room.ts';
import { checkBackupFile } from './check-backup.ts';
import { copyStore, type FileSteps, readingCopy } from './store-copy.ts';
import { findUsedSpace, readUsedSpace } from './used-space.ts';

/** The device that a backup is from: it alone may go on as itself with it. */
export const madeByKey = 'backup_device';
export const lastBackupKey = 'lastBackupAt';
/** Since when the daily backup fails; gone as soon as any succeeds. */
export const failingSinceKey = 'backup_failing_since';

interface BackupOptions {
  kind?: BackupKind;
  /** How many backups stay, of every kind. */
  keep?: number;
  /** A backup that is still needed, however old it is. */
  spared?: string | null;
}

/** Writes the whole store into a file of its own that can be shared and restored. */
export async function* backupDatabase(services: AppServices, options: BackupOptions = {}): FileSteps<BackupName> {
  const { database, backupFiles } = services;
  const { kind, keep = 14, spared = null } = options;
  const now = new Date();
  const name = yield* makingRoom(services, spared, () => writeBackup(services, backupName(now, kind)));
  const others = (await backupFiles.list()).filter((file) => file.name !== name && file.name !== spared);
  const surplus = newestFirst(others, now).slice(keep - 1);
  for (const file of surplus) await backupFiles.remove(file.name);
  writeMeta(database, lastBackupKey, nowIso());
  forgetFailures(database);
  return name;
}

const writeBackup = ({ database, storeFile, backupFiles, device }: AppServices, name: BackupName) =>
  readingCopy(storeFile, database.contract, async function* (copy) {
    yield* copyStore(storeFile, database, copy);
    removeSecrets(copy);
    writeMeta(copy, madeByKey, device.id);
    forgetFailures(copy);
    // A text index can only be checked as a whole, which would keep the till waiting.
    yield* dropTextIndexes(copy);
    const { ok, message, details } = yield* checkBackupFile(copy, 'quick_check');
    if (!ok) throw new AppError('BACKUP_FAILED', `File backup rusak: ${message}`, details);
    yield* writeFile(backupFiles, name, copy);
    return name;
  });

const forgetFailures = (database: AppDatabase): void => deleteMeta(database, failingSinceKey);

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
async function* writeFile(files: BackupFiles, name: BackupName, copy: AppDatabase): FileSteps<void> {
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
