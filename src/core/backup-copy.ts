import type { Database } from '@sqlite.org/sqlite-wasm';
import type { Progress } from './long-work.ts';

/**
 * The copy of the store that becomes a backup. It lies apart from the store's own files, so that another thread can go on
 * with it: SQLite checks a large table in one step, and the till would wait for that.
 */
export interface BackupCopy {
  /** A new one, without anything in it. There may be none yet. */
  create(): Promise<Database>;
  /** Makes the backup of it, which must be closed. */
  makeBackup(order: BackupOrder): AsyncGenerator<Progress, void, void>;
  remove(): Promise<void>;
}

export interface BackupOrder {
  name: string;
  /** The device that the backup is from. */
  deviceId: string;
}
