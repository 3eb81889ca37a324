import type { AppDatabase } from './database.ts';

/**
 * Copies what was saved from SQLite's write-ahead log into the database file. SQLite does it by itself only once the log
 * has a thousand pages, in the middle of somebody's sale.
 */
export const checkpoint = (database: AppDatabase): void => database.execute('PRAGMA wal_checkpoint');

const changesSeen = new WeakMap<AppDatabase, number>();

/** For a job: at its first run, and whenever nothing was written since the run before. */
export function checkpointWhenIdle(database: AppDatabase): void {
  const changes = database.totalChangeCount();
  if ((changesSeen.get(database) ?? changes) === changes) checkpoint(database);
  changesSeen.set(database, changes);
}
