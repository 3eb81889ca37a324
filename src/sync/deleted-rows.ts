import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import { justAfterSql, rowIdSql } from '../core/schema/change-triggers.ts';
import type { ContractTable, SchemaContract } from '../core/schema/contract.ts';
import type { SyncedTable } from './synced-tables.ts';

/**
 * Remembers which rows are gone, whoever has deleted them and whether or not sync was on. A server that went back to a
 * backup has them again, and a row that isn't there can't contradict: whoever sends the whole store sends these too.
 * What has no `updated_at` is written once and stays.
 */
export const deletedRowsSchema = ({ tables }: SchemaContract): string => `
  CREATE TABLE IF NOT EXISTS deleted_rows (
    table_name TEXT, row_id TEXT, at TEXT, PRIMARY KEY (table_name, row_id)
  ) WITHOUT ROWID;
  ${tables
    .filter(({ syncKey, syncFilter, columns }) => syncKey && !syncFilter && 'updated_at' in columns)
    .map(deletionTrigger)
    .join('\n')}`;

/** Like any change, a deletion is later than the version that it was made to. */
const deletionTrigger = (table: ContractTable): string => `
  CREATE TRIGGER IF NOT EXISTS deleted_${table.name} AFTER DELETE ON "${table.name}"
  BEGIN
    INSERT OR REPLACE INTO deleted_rows SELECT '${table.name}', ${rowIdSql(table, 'OLD')},
      max(strftime('%Y-%m-%dT%H:%M:%fZ', 'now'), ${justAfterSql('OLD.updated_at')});
  END;`;

/** For a row that came and went before this device heard of it: others may still have it. */
export function noteDeletion(
  database: AppDatabase,
  { name, filter, columns }: SyncedTable,
  rowId: string,
  at: string,
): void {
  if (filter || !columns.has('updated_at')) return;
  database.execute('INSERT OR IGNORE INTO deleted_rows VALUES (?, ?, ?)', [name, rowId, at]);
}

/** Those that are there again go as they are. */
export function enqueueDeletions(database: AppDatabase, condition = 'true', values: readonly SqlValue[] = []): void {
  database.execute(
    `INSERT INTO sync_outbox (table_name, row_id, op, at)
     SELECT table_name, row_id, 'DELETE', at FROM deleted_rows WHERE ${condition}`,
    values,
  );
}
