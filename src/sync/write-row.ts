import * as v from 'valibot';
import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import { isConstraintError } from '../core/database/storage-errors.ts';
import { readJson } from '../core/json.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { columnsWith, nextUpdatedAt, type RowData, storedValue } from './merge-rows.ts';
import { rowIdOf, rowKeyValues, type SyncedTable, sameKeySql, syncedTables } from './synced-tables.ts';

/** A value that its column can't hold. */
class MisfitError extends Error {}

/** Whether a row could not be written for what it holds; anything else is a failure of the device. */
export const isRefusedRow = (error: unknown): boolean =>
  error instanceof MisfitError || isConstraintError(error) || isMalformedJson(error);

/** An index on a part of some JSON takes nothing else, and SQLite has no code of its own for that. */
const isMalformedJson = (error: unknown): boolean => error instanceof Error && error.message.endsWith('malformed JSON');

/** Writes a row as the server sent it. What this version has no column for is kept apart, to go back with the row. */
export function writePulledRow(database: AppDatabase, table: SyncedTable, row: RowData): void {
  upsertRow(database, table, row);
  const extras = fieldsWithoutColumn(table, row);
  if (extras) keepRowExtras(database, table.name, idOf(table, row), extras);
  else forgetRowExtras(database, table.name, idOf(table, row));
}

/** Writes a row that this device has changed while it was pulled: the triggers rest, so it queues the change itself. */
export function writeChangedRow(
  database: AppDatabase,
  table: SyncedTable,
  row: RowData,
  changed: readonly string[],
): void {
  const updatedAt = nextUpdatedAt(row.updated_at);
  upsertRow(database, table, { ...row, updated_at: updatedAt });
  const extras = fieldsWithoutColumn(table, row);
  if (extras) keepRowExtras(database, table.name, idOf(table, row), extras);
  const parts = table.rules.merge?.parts
    ? changed.flatMap((column) => columnsWith(table.rules, column)).join('\n')
    : null;
  database.execute('INSERT INTO sync_outbox (table_name, row_id, op, at, parts) VALUES (?, ?, ?, ?, ?)', [
    table.name,
    idOf(table, row),
    'UPSERT',
    updatedAt,
    parts,
  ]);
}

const idOf = ({ key }: SyncedTable, row: RowData): string => rowIdOf(key.map((column) => String(row[column])));

/** Not a replacement: that would delete the row first, and with it what triggers keep of it. */
function upsertRow(database: AppDatabase, { name, key, columns }: SyncedTable, row: RowData): void {
  const given = [...columns].filter(([column]) => row[column] !== undefined);
  const names = given.map(([column]) => `"${column}"`);
  const updates = given
    .filter(([column]) => !key.includes(column))
    .map(([column]) => `"${column}" = excluded."${column}"`);
  database.execute(
    `INSERT INTO "${name}" (${names}) VALUES (${names.map(() => '?')})
     ON CONFLICT(${key.map((column) => `"${column}"`)}) DO ${updates.length > 0 ? `UPDATE SET ${updates}` : 'NOTHING'}`,
    given.map(([column, type]) => fittingValue(type, row[column])),
  );
}

/** Text in a column of numbers would stay there as text, and every sum over it would be wrong. */
function fittingValue(type: string, given: unknown): SqlValue {
  const value = storedValue(given);
  if (value === null) return null;
  if (type === 'TEXT') return String(value);
  const whole = value === '' ? Number.NaN : Math.trunc(Number(value));
  if (!Number.isSafeInteger(whole)) throw new MisfitError(`"${value}" is no amount`);
  return whole;
}

function fieldsWithoutColumn({ columns }: SyncedTable, row: RowData): RowData | null {
  const fields = Object.entries(row).filter(([field]) => !columns.has(field));
  return fields.length > 0 ? Object.fromEntries(fields) : null;
}

const keepRowExtras = (database: AppDatabase, table: string, rowId: string, extras: RowData): void =>
  database.execute(
    `INSERT INTO sync_row_extras(table_name, row_id, data_json) VALUES(?, ?, ?)
     ON CONFLICT(table_name, row_id) DO UPDATE SET data_json = excluded.data_json`,
    [table, rowId, JSON.stringify(extras)],
  );

const forgetRowExtras = (database: AppDatabase, table: string, rowId: string): void =>
  database.execute('DELETE FROM sync_row_extras WHERE table_name = ? AND row_id = ?', [table, rowId]);

/** For a row that another device has deleted: what was changed in it here is gone with it. */
export function forgetRow(database: AppDatabase, { name }: SyncedTable, rowId: string): void {
  forgetRowExtras(database, name, rowId);
  database.execute('DELETE FROM sync_outbox WHERE table_name = ? AND row_id = ?', [name, rowId]);
}

/**
 * An update may bring columns for what was kept beside the rows until then. It moves there as a pull would write it: no
 * device needs to hear of it. What a column can't hold stays where it was.
 */
export function moveExtrasIntoColumns(database: AppDatabase): void {
  const kept = database.selectAll<{ name: string; rowId: string; extras: string }>(
    'SELECT table_name AS name, row_id AS rowId, data_json AS extras FROM sync_row_extras',
  );
  writeSilently(database, () => {
    for (const { name, rowId, extras } of kept) {
      const table = syncedTables(database).get(name);
      if (table) moveIntoColumns(database, table, rowId, readJson(extras, v.record(v.string(), v.unknown())) ?? {});
    }
  });
}

function moveIntoColumns(database: AppDatabase, table: SyncedTable, rowId: string, extras: RowData): void {
  const kept = Object.entries(extras);
  const rest = kept.filter(([field, value]) => !setColumn(database, table, rowId, field, value));
  if (rest.length === 0) forgetRowExtras(database, table.name, rowId);
  else if (rest.length < kept.length) keepRowExtras(database, table.name, rowId, Object.fromEntries(rest));
}

/** False when there is no such column, or it can't hold the value. */
function setColumn(database: AppDatabase, table: SyncedTable, rowId: string, column: string, value: unknown): boolean {
  const type = table.columns.get(column);
  const key = rowKeyValues(table, rowId);
  if (type === undefined || !key) return false;
  try {
    const values = [fittingValue(type, value), ...key];
    database.execute(`UPDATE "${table.name}" SET "${column}" = ? WHERE ${sameKeySql(table)}`, values);
    return true;
  } catch (error) {
    if (isRefusedRow(error)) return false;
    throw error;
  }
}
