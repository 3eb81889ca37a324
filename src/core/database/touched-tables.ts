import type { Sqlite3Static, Database as SqliteConnection } from '@sqlite.org/sqlite-wasm';

/** The tables that a statement reads and writes, also by triggers and foreign keys. */
export interface TouchedTables {
  readonly read: Set<string>;
  readonly written: Set<string>;
}

export const noTables = (): TouchedTables => ({ read: new Set(), written: new Set() });

/**
 * SQLite names the tables while it prepares a statement, and again when the schema has changed since. Its update hook
 * would come too late for readings, and is silent on tables without rowids.
 */
export function watchTables({ capi }: Sqlite3Static, connection: SqliteConnection, current: () => TouchedTables): void {
  const { SQLITE_READ, SQLITE_INSERT, SQLITE_UPDATE, SQLITE_DELETE, SQLITE_OK } = capi;
  const hear = (_: unknown, action: number, table: string | 0) => {
    if (!table) return SQLITE_OK;
    if (action === SQLITE_READ) current().read.add(table);
    else if (action === SQLITE_INSERT || action === SQLITE_UPDATE || action === SQLITE_DELETE) {
      current().written.add(table);
    }
    return SQLITE_OK;
  };
  connection.checkRc(capi.sqlite3_set_authorizer(connection, hear as never, 0));
}
