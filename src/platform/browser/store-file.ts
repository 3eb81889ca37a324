import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

/**
 * Waits until no other window of this browser has the store open, and keeps it until this one closes. Says so when
 * it has to wait.
 */
export function claimStore(onTaken: () => void): Promise<void> {
  const keepForGood = () => new Promise<void>(() => undefined);
  return new Promise((resolve, reject) => {
    navigator.locks
      .request('kovani-store', { ifAvailable: true }, (lock) => {
        if (lock) {
          resolve();
          return keepForGood();
        }
        onTaken();
        return navigator.locks.request('kovani-store', () => {
          resolve();
          return keepForGood();
        });
      })
      .catch(reject);
  });
}

/** The store's database in the browser's private file system. Exclusive locking is what makes WAL work there. */
export async function openStoreFile(sqlite: Sqlite3Static): Promise<Database> {
  const pool = await sqlite.installOpfsSAHPoolVfs({ name: 'kovani-store', initialCapacity: 8 });
  const connection = new pool.OpfsSAHPoolDb('/kovani.db');
  connection.exec('PRAGMA locking_mode = exclusive');
  return connection;
}
