import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { BackupCopy, BackupOrder } from '../core/backup-copy.ts';
import { AppDatabase } from '../core/database/database.ts';
import { appIdentity } from '../core/identity.ts';
import { schemaContract } from '../core/schema/contract.ts';
import { makeBackup } from '../data_io/backup/make-backup.ts';
import type { BackupFiles } from '../platform/backup-files.ts';

let lastNumber = 0;

/** The copy of a test's store that becomes a backup. Node has no such workers as browsers: it is made in the same thread. */
export class MemoryBackupCopy implements BackupCopy {
  private readonly path = `/backup-${++lastNumber}.db`;

  constructor(
    private readonly sqlite: Sqlite3Static,
    private readonly files: BackupFiles,
  ) {}

  async create() {
    return new this.sqlite.oo1.DB(this.path, 'c');
  }

  async *makeBackup(order: BackupOrder) {
    const copy = new AppDatabase(this.sqlite, new this.sqlite.oo1.DB(this.path), schemaContract(appIdentity.app));
    try {
      yield* makeBackup(copy, this.files, order);
    } finally {
      copy.close();
    }
  }

  async remove() {
    this.sqlite.capi.sqlite3_js_posix_create_file(this.path, new Uint8Array());
  }
}
