import { concatBytes } from '@noble/hashes/utils.js';
import type { AppDatabase } from '../../core/database/database.ts';
import { AppError } from '../../core/errors.ts';
import { continueCrc } from '../../core/files/zip.ts';
import type { Progress } from '../../core/long-work.ts';
import { accessRecordKey } from '../../core/server-access.ts';
import type { AppServices } from '../../core/services.ts';
import { writeMeta } from '../../core/settings.ts';
import { nowIso } from '../../core/time.ts';
import type { BackupFiles } from '../../platform/backup-files.ts';
import { noteChecksum } from './backup-checksum.ts';
import { type BackupKind, type BackupName, backupName, newestFirst } from './backup-names.ts';
import { checkBackupFile } from './check-backup.ts';
import { type FileSteps, readingCopy, withStoreCopy } from './store-copy.ts';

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
export function backupDatabase(services: AppServices, options: BackupOptions = {}): FileSteps<BackupName> {
  const { database, storeFile, backupFiles, device } = services;
  const { kind, keep = 14, spared = null } = options;
  return withStoreCopy(storeFile, async function* () {
    const now = new Date();
    database.execute('VACUUM INTO ?', [storeFile.copyPath]);
    const name = yield* readingCopy(storeFile, database.contract, async function* (copy) {
      removeSecrets(copy);
      writeMeta(copy, madeByKey, device.id);
      forgetFailures(copy);
      const { ok, message, details } = yield* checkBackupFile(copy);
      if (!ok) throw new AppError('BACKUP_FAILED', `File backup rusak: ${message}`, details);
      return yield* writeFile(backupFiles, backupName(now, kind), copy);
    });
    const others = (await backupFiles.list()).filter((file) => file.name !== name && file.name !== spared);
    const surplus = newestFirst(others, now).slice(keep - 1);
    for (const file of surplus) await backupFiles.remove(file.name);
    writeMeta(database, lastBackupKey, nowIso());
    forgetFailures(database);
    return name;
  });
}

const forgetFailures = (database: AppDatabase): void =>
  database.execute('DELETE FROM mobile_meta WHERE key = ?', [failingSinceKey]);

/** What must never leave the device. The place where it stood is overwritten, too. */
function removeSecrets(copy: AppDatabase): void {
  copy.execute('PRAGMA secure_delete = ON');
  copy.execute("DELETE FROM mobile_meta WHERE key IN ('owner_session', 'push_token_sent')");
  copy.execute('DELETE FROM settings WHERE key = ?', [accessRecordKey]);
}

const pagesPerPiece = 256;

/** Page by page, so that a large store never lies in memory as a whole. */
async function* writeFile(files: BackupFiles, name: BackupName, copy: AppDatabase): FileSteps<BackupName> {
  const { total } = copy.selectOne<{ total: number }>('SELECT page_count AS total FROM pragma_page_count') ?? {
    total: 0,
  };
  const progress = (done: number): Progress => ({ done, total: 2 * total, text: 'Menyimpan backup' });
  const starts = Array.from({ length: Math.ceil(total / pagesPerPiece) }, (_, index) => 1 + index * pagesPerPiece);
  const pagesFrom = (first: number, checksum: number) => {
    const pages = readPages(copy, first, Math.min(first + pagesPerPiece, total + 1));
    if (first === 1) noteChecksum(pages, checksum);
    return pages;
  };
  let counted = -1;
  for (const first of starts) {
    counted = continueCrc(counted, pagesFrom(first, 0));
    yield progress(first);
  }
  const file = await files.create(name);
  let isWhole = false;
  try {
    for (const first of starts) {
      await file.write(pagesFrom(first, ~counted));
      yield progress(total + first);
    }
    await file.close();
    isWhole = true;
  } finally {
    if (!isWhole) {
      await file.abort();
      await files.remove(name);
    }
  }
  return name;
}

function readPages(copy: AppDatabase, first: number, end: number): Uint8Array<ArrayBuffer> {
  const pages = [];
  for (let page = first; page < end; page++) {
    const row = copy.selectOne<{ data: Uint8Array }>('SELECT data FROM sqlite_dbpage WHERE pgno = ?', [page]);
    if (!row) throw new Error(`page ${page} of the copy is missing`);
    pages.push(row.data);
  }
  return concatBytes(...pages) as Uint8Array<ArrayBuffer>;
}
