import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

/** Of the browser's private file system: a pool of files that SQLite names, for nothing but the copy. */
const folder = 'backup-copy';

export interface BackupPlace {
  open(): Database;
  /** For another thread: only one can have it. The copy must be closed. */
  leave(): void;
}

/** A thread that comes back needs another name: SQLite's pools can't be opened again once their folder was removed. */
export async function enterBackupPlace(sqlite: Sqlite3Static, name: string): Promise<BackupPlace> {
  const pool = await sqlite.installOpfsSAHPoolVfs({ name, directory: folder, initialCapacity: 4 });
  return {
    open() {
      const connection = new pool.OpfsSAHPoolDb('/copy.db');
      // As for the store: there is no memory that others could share.
      connection.exec('PRAGMA locking_mode = exclusive');
      return connection;
    },
    leave: () => void pool.pauseVfs(),
  };
}

const patienceMs = 10_000;

/** The browser does so by itself: no thread of the app has to wait until hundreds of megabytes are free. */
export async function removeBackupPlace(): Promise<void> {
  const root = await navigator.storage.getDirectory();
  const end = performance.now() + patienceMs;
  for (;;) {
    try {
      return await root.removeEntry(folder, { recursive: true });
    } catch (error) {
      if (error instanceof Error && error.name === 'NotFoundError') return;
      // What a worker had open stays so for a moment after its end.
      if (performance.now() > end) throw error;
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  }
}
