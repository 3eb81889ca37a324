import type { AppDatabase } from '../core/database/database.ts';
import { keptDays } from '../core/kept-days.ts';
import { changeTimesSql, rowIdSql, toldColumnsSql } from '../core/schema/change-triggers.ts';
import type { ContractTable, SchemaContract } from '../core/schema/contract.ts';
import { changedPartsSql } from '../core/schema/row-parts.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';
import { daysAgo } from '../core/time.ts';
import { type PartTimes, wholeRow } from './merge-rows.ts';

/**
 * Remembers when which parts of a row were changed, whoever has changed them and whether or not sync was on. A server that
 * went back to a backup hears it once more from every device: as whole rows, the last one's would undo what was changed on
 * the others. So would rows that don't tell their time themselves.
 */
export const partChangesSchema = ({ tables }: SchemaContract): string => `
  CREATE TABLE IF NOT EXISTS part_changes (
    table_name TEXT, row_id TEXT, parts TEXT, at TEXT, PRIMARY KEY (table_name, row_id, parts)
  ) WITHOUT ROWID;
  ${tables
    // What becomes of sold lines every device works out by itself, at each sale.
    .filter(
      ({ name, syncKey, merge, columns }) =>
        syncKey && (merge?.parts || !('updated_at' in columns)) && name !== 'sale_items',
    )
    .map(changeTrigger)
    .join('\n')}`;

function changeTrigger(table: ContractTable): string {
  const { name, merge } = table;
  const note = (parts: string, at: string, again: string) =>
    `INSERT INTO part_changes VALUES ('${name}', ${rowIdSql(table, 'NEW')}, ${parts}, ${at}) ON CONFLICT DO ${again};`;
  // Before its first change the row was as old as it says.
  const before = merge?.parts ? note(`'${wholeRow}'`, 'OLD.updated_at', 'NOTHING') : '';
  const parts = merge?.parts ? changedPartsSql(table) : `'${wholeRow}'`;
  return `
    CREATE TRIGGER IF NOT EXISTS part_changes_${name} AFTER UPDATE OF ${toldColumnsSql(table)} ON "${name}"
    WHEN NOT EXISTS (SELECT 1 FROM sync_flags WHERE key = 'applying' AND value = '1')
    BEGIN
      ${before}
      ${note(parts, changeTimesSql(table).updatedAt, 'UPDATE SET at = excluded.at')}
    END;`;
}

/** What the server knows of a pulled row. */
export function notePartChanges(database: AppDatabase, table: string, rowId: string, changedAt: PartTimes): void {
  for (const [part, at] of Object.entries(changedAt)) {
    database.execute(
      `INSERT INTO part_changes VALUES (?, ?, ?, ?)
       ON CONFLICT (table_name, row_id, parts) DO UPDATE SET at = max(at, excluded.at)`,
      [table, rowId, part, at],
    );
  }
}

/**
 * By then every device has heard of them, and the row counts as changed when it says. Only one that was away since may still
 * have something to tell: as whole rows, that would take back what others have changed before.
 */
export function forgetOldPartChanges(database: AppDatabase): void {
  const limit = daysAgo(keptDays.partChange);
  const { lastPullAt } = loadSyncSettings(database);
  database.executeQuietly(
    `DELETE FROM part_changes WHERE (table_name, row_id) IN (
       SELECT table_name, row_id FROM part_changes GROUP BY table_name, row_id HAVING max(at) < ?)`,
    [lastPullAt !== null && lastPullAt < limit ? lastPullAt : limit],
  );
}
