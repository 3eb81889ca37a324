import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

/** Whether a backup is packed with gzip, which checks all its bytes. Those of earlier versions aren't. */
export async function isPacked(backup: Blob): Promise<boolean> {
  const [first, second] = new Uint8Array(await backup.slice(0, 2).arrayBuffer());
  return first === 0x1f && second === 0x8b;
}

/** A file that isn't a database, or a packed one that isn't as it was written. */
export class NoDatabase extends Error {}

/**
 * The store's database file, and the place for one copy beside it. SQLite alone writes there. Whoever works with the copy
 * removes it afterwards; the next start does so for who couldn't.
 */
export interface StoreFile {
  readonly sqlite: Sqlite3Static;
  /** False on a device that has never had a store, and on one that has lost it. */
  readonly isThere: boolean;
  open(): Database;
  /** The file as it is, for what SQLite can't read any more. */
  readRaw(): Uint8Array<ArrayBuffer>;
  /** Writes the copy anew with the content of another database file, or of a backup. Throws `NoDatabase`. */
  fillCopy(content: Blob): Promise<void>;
  openCopy(): Database;
  removeCopy(): Promise<void>;
  /**
   * Closes the store and makes the copy, which must be closed, take its place. One single write decides it: a start finds
   * the old store or the new one, whenever the device goes off. The app must start again.
   */
  replaceByCopy(): void;
}
