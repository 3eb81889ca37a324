import type { NewRow, RowChange, TableName } from '../schema/contract.ts';
import { nowIso } from '../time.ts';
import type { AppDatabase, SqlValue } from './database.ts';

export function insertRow<Name extends TableName>(database: AppDatabase, table: Name, row: NewRow<Name>): void {
  const { columns, values } = columnsOf(row);
  const names = columns.map((column) => `"${column}"`).join(', ');
  const marks = columns.map(() => '?').join(', ');
  database.execute(`INSERT INTO "${table}" (${names}) VALUES (${marks})`, values);
}

/** The condition is fixed text of the calling code; what comes from outside travels in `whereValues`. */
export function updateWhere<Name extends TableName>(
  database: AppDatabase,
  table: Name,
  change: RowChange<Name>,
  where: string,
  whereValues: readonly SqlValue[],
): void {
  const { columns, values } = columnsOf(change);
  const assignments = columns.map((column) => `"${column}" = ?`).join(', ');
  database.execute(`UPDATE "${table}" SET ${assignments} WHERE ${where}`, [...values, ...whereValues]);
}

/** Columns given as undefined are left out, like those not named at all. */
function columnsOf(row: object): { columns: string[]; values: SqlValue[] } {
  const given = Object.entries(row).filter(([, value]) => value !== undefined);
  return { columns: given.map(([column]) => column), values: given.map(([, value]) => value as SqlValue) };
}

/** Whether a row is there already, such as an entry whose id follows from its cause; a new id never is. */
export const hasRow = (database: AppDatabase, table: TableName, id: string | undefined): boolean =>
  id !== undefined && database.selectOne(`SELECT 1 FROM ${table} WHERE id = ?`, [id]) !== null;

/** Marks a row as changed. Its version and time decide whose change wins when devices meet. */
export const touched = ({ version }: { version: number }, now = nowIso()) => ({
  updated_at: now,
  version: version + 1,
});

/** Some tables exist only in some builds; whoever reads one of those asks first. */
export function hasTable(database: AppDatabase, table: string): boolean {
  return database.selectOne("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?", [table]) !== null;
}
