import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { unpack } from '../platform/browser/packed-file.ts';
import type { StoreFile } from '../platform/store-file.ts';

let lastNumber = 0;

/** The place for a copy of a test's store, in the memory that SQLite has for files. */
export class MemoryStoreFile implements StoreFile {
  isThere = true;
  /** What a restore has put in the store's place. */
  replacement: Uint8Array | null = null;
  private readonly copyPath = `/copy-${++lastNumber}.db`;

  constructor(readonly sqlite: Sqlite3Static) {}

  open(): never {
    throw new Error('tests open their store themselves');
  }

  readRaw() {
    return new TextEncoder().encode('what is left of the store');
  }

  async fillCopy(content: Blob) {
    const pieces = [];
    for await (const piece of unpack(content)) pieces.push(piece);
    const bytes = new Uint8Array(await new Blob(pieces).arrayBuffer());
    this.sqlite.capi.sqlite3_js_posix_create_file(this.copyPath, bytes);
  }

  openCopy() {
    const connection = new this.sqlite.oo1.DB(this.copyPath);
    connection.exec('PRAGMA locking_mode = exclusive');
    return connection;
  }

  async removeCopy() {
    this.sqlite.capi.sqlite3_js_posix_create_file(this.copyPath, new Uint8Array());
  }

  replaceByCopy() {
    this.replacement = this.copyBytes();
  }

  copyBytes(): Uint8Array<ArrayBuffer> {
    const copy = this.openCopy();
    // A database in memory has no log beside it.
    copy.exec('PRAGMA journal_mode = DELETE');
    const bytes = this.sqlite.capi.sqlite3_js_db_export(copy) as Uint8Array<ArrayBuffer>;
    copy.close();
    return bytes;
  }
}
