import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { StoreFile } from '../store-file.ts';
import { unpack } from './packed-file.ts';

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

/**
 * The store's database in the browser's private file system, in a pool of files that SQLite names. The pool can't rename
 * them, but it drops a name in one write: so the store is the file with the lowest number, and a copy has the next one.
 */
export async function openStoreFile(sqlite: Sqlite3Static): Promise<StoreFile> {
  const pool = await sqlite.installOpfsSAHPoolVfs({ name: 'kovani-store' });
  // Also where the first start was cut off between two of them.
  await pool.reserveMinimumCapacity(8);
  const numbers = pool.getFileNames().flatMap((name) => {
    const parts = /^\/kovani(?:-(\d+))?\.db$/.exec(name);
    return parts ? [Number(parts[1] ?? 0)] : [];
  });
  const isThere = numbers.length > 0;
  const number = isThere ? Math.min(...numbers) : 0;
  const pathOf = (wanted: number) => (wanted === 0 ? '/kovani.db' : `/kovani-${wanted}.db`);
  const path = pathOf(number);
  const copyPath = pathOf(number + 1);
  const withItsLogs = (file: string) => [file, `${file}-wal`, `${file}-journal`];

  // What a backup or a restore has left that was cut off.
  const own = withItsLogs(path);
  for (const name of pool.getFileNames()) if (!own.includes(name)) pool.unlink(name);

  const open = (file: string): Database => {
    const connection = new pool.OpfsSAHPoolDb(file);
    // What makes WAL work there.
    connection.exec('PRAGMA locking_mode = exclusive');
    return connection;
  };
  const removeCopy = async () => {
    const removed = withItsLogs(copyPath).filter((name) => pool.unlink(name));
    if (removed.length === 0) return;
    // A file that was large keeps the room that the browser has granted it until it is closed: others take its place.
    const free = pool.getCapacity() - pool.getFileCount();
    await pool.addCapacity(free);
    // One by one, as the store may take one of them in between.
    for (let left = free; left > 0; left--) await pool.reduceCapacity(1);
  };
  let store: Database | undefined;
  return {
    sqlite,
    isThere,
    open() {
      store = open(path);
      return store;
    },
    readRaw: () => pool.exportFile(path) as Uint8Array<ArrayBuffer>,
    async fillCopy(content) {
      await removeCopy();
      const pieces = unpack(content);
      await pool.importDb(copyPath, async () => (await pieces.next()).value);
    },
    openCopy: () => open(copyPath),
    removeCopy,
    replaceByCopy() {
      store?.close();
      pool.unlink(path);
    },
  };
}
