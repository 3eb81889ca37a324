import { allTables, type NewRow, type Row, type RowChange, type TableName } from '../schema/contract.ts';
import type { TableDefinition } from '../schema/table.ts';
import { nowIso } from '../time.ts';
import type { AppDatabase, SqlValue } from './database.ts';

export function insertRow<Name extends TableName>(database: AppDatabase, table: Name, row: NewRow<Name>): void {
  const { columns, values } = columnsOf(row);
  const names = columns.map((column) => `"${column}"`).join(', ');
  const marks = columns.map(() => '?').join(', ');
  database.execute(`INSERT INTO "${table}" (${names}) VALUES (${marks})`, values);
}

/**
 * Changes rows, and marks them as changed: of two devices that changed the same row, the later one wins. The condition
 * is fixed text of the calling code; what comes from outside travels in `whereValues`.
 */
export function updateWhere<Name extends TableName>(
  database: AppDatabase,
  table: Name,
  change: Omit<RowChange<Name>, 'version'>,
  where: string,
  whereValues: readonly SqlValue[],
): void {
  const known: TableDefinition['columns'] = allTables[table].columns;
  const { updated_at = nowIso() }: { updated_at?: string } = change;
  const marked = 'updated_at' in known ? { ...change, updated_at } : change;
  writeChange(database, table, marked, 'version' in known ? ['version = version + 1'] : [], where, whereValues);
}

/**
 * Changes rows that stay as old as they were, because nobody has decided anything about them: somebody signed in, a sale
 * gave goods another cost, a sum was counted anew. As a change of now it would undo what another device has just decided.
 */
export function updateKeepingTime<Name extends TableName>(
  database: AppDatabase,
  table: Name,
  change: Omit<RowChange<Name>, 'version' | 'updated_at'>,
  where: string,
  whereValues: readonly SqlValue[],
): void {
  writeChange(database, table, change, [], where, whereValues);
}

function writeChange(
  database: AppDatabase,
  table: TableName,
  change: object,
  raised: readonly string[],
  where: string,
  whereValues: readonly SqlValue[],
): void {
  const { columns, values } = columnsOf(change);
  const assignments = [...columns.map((column) => `"${column}" = ?`), ...raised].join(', ');
  database.execute(`UPDATE "${table}" SET ${assignments} WHERE ${where}`, [...values, ...whereValues]);
}

/** Columns given as undefined are left out, like those not named at all. */
function columnsOf(row: object): { columns: string[]; values: SqlValue[] } {
  const given = Object.entries(row).filter(([, value]) => value !== undefined);
  return { columns: given.map(([column]) => column), values: given.map(([, value]) => value as SqlValue) };
}

/** The row with this id, deleted or not; null when there is none. */
export const findRow = <Name extends TableName>(
  database: AppDatabase,
  table: Name,
  id: string | null,
): Row<Name> | null => database.selectOne(`SELECT * FROM ${table} WHERE id = ?`, [id]);

/** Whether a row is there already, such as an entry whose id follows from its cause; a new id never is. */
export const hasRow = (database: AppDatabase, table: TableName, id: string | undefined): boolean =>
  id !== undefined && database.selectOne(`SELECT 1 FROM ${table} WHERE id = ?`, [id]) !== null;

/** Some tables exist only in some builds; whoever reads one of those asks first. */
export function hasTable(database: AppDatabase, table: string): boolean {
  return database.selectOne('SELECT 1 FROM pragma_table_info(?)', [table]) !== null;
}

/** A name from a file that anybody may have made. */
export const quoted = (name: string): string => `"${name.replaceAll('"', '""')}"`;
