import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import { groupBy } from '../core/group-by.ts';
import type { Row, TableName } from '../core/schema/contract.ts';
import { writeSilently } from '../core/sync-settings.ts';
import type { Upgrade } from '../core/upgrades.ts';

/** Ids of rows by their table. */
export type RowIds = ReadonlyMap<string, readonly string[]>;

/**
 * A figure that the store keeps of its entries, such as what was paid on a debt. Two devices that take a payment each
 * write the debt's row with their own alone, and one of them wins. So after a pull the figure is made anew from the
 * entries, on every device alike.
 */
export interface StoredSum {
  /** The ids of the sums that rest on some rows: asked before these are written, and after. */
  find(database: AppDatabase, rows: RowIds, moment: 'before' | 'after'): string[];
  /** The change triggers rest meanwhile: no device needs to hear what it finds by itself. */
  recount(database: AppDatabase, ids: readonly string[]): void;
}

/**
 * Sums that lie in the columns of a table: SQL for each, in which the table's name stands for its row. They rest on that
 * row, and on those of other tables, for which SQL says to whose sums they belong.
 */
export function columnSums<Name extends TableName>(
  table: Name,
  columns: { readonly [Column in keyof Row<Name>]?: string },
  restOn: { readonly [Entries in TableName]?: readonly string[] },
): StoredSum {
  const owners = Object.entries({ ...restOn, [table]: ['id', ...(restOn[table] ?? [])] });
  const sums = Object.entries<string | undefined>(columns);
  const recountSql = `UPDATE ${table} SET ${sums.map(([column, sum]) => `${column} = ${sum}`)}
    WHERE id IN (SELECT value FROM json_each(?)) AND (${sums.map(([column, sum]) => `${column} IS NOT ${sum}`).join(' OR ')})`;
  return {
    find: (database, rows) =>
      hasTable(database, table)
        ? owners.flatMap(([entries, ids]) => ids.flatMap((id) => selectOf(database, entries, rows.get(entries), id)))
        : [],
    recount: (database, ids) => database.execute(recountSql, [JSON.stringify(ids)]),
  };
}

/**
 * For a sum that earlier versions didn't know: what they have pulled was never counted here, and is on the other devices. SQL
 * gives each `id` that may have one.
 */
export const sumUpgrade = (key: string, sum: StoredSum, idsSql: string): Upgrade => ({
  key,
  needsStore: false,
  run(database) {
    const ids = database.selectAll<{ id: string }>(idsSql).map(({ id }) => id);
    writeSilently(database, () => sum.recount(database, ids));
  },
});

/** What a piece of SQL says of some rows, without those of which it says nothing. */
export function selectOf(database: AppDatabase, table: string, ids: readonly string[] = [], sql: string): string[] {
  if (ids.length === 0) return [];
  return database
    .selectAll<{ value: string | null }>(
      `SELECT DISTINCT ${sql} AS value FROM ${table} WHERE id IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(ids)],
    )
    .flatMap(({ value }) => value ?? []);
}

let registered: readonly StoredSum[] = [];

/** Start-up names all sums at once: one that rests on another stands after it. */
export function registerStoredSums(sums: readonly StoredSum[]): void {
  registered = sums;
}

/** Writes rows, and counts anew whatever they belonged to before and belong to now. */
export function writeAndRecount<Result>(database: AppDatabase, rows: RowIds, write: () => Result): Result {
  const before = registered.map((sum) => sum.find(database, rows, 'before'));
  const result = write();
  for (const [index, sum] of registered.entries()) {
    const ids = new Set([...(before[index] ?? []), ...sum.find(database, rows, 'after')]);
    if (ids.size > 0) sum.recount(database, [...ids]);
  }
  return result;
}

export const idsByTable = (rows: readonly { table: string; id: string }[]): RowIds =>
  new Map([...groupBy(rows, ({ table }) => table)].map(([table, of]) => [table, of.map(({ id }) => id)]));
