import { fail, notFoundError } from '../../core/errors.ts';
import type { Row, TableName } from '../../core/schema/contract.ts';
import { oneOf, type Random } from '../seeded-random.ts';
import { lineInput } from '../test-intakes.ts';
import type { TestStore } from '../test-store.ts';

/** Something that people do, on whatever there is. */
export type Work = (store: TestStore, random: Random) => unknown;

/**
 * One of a table's rows, mostly one of the newest: so people often do things to the same one. Where there is none, nobody
 * can do what needs one.
 */
export function some<Name extends TableName>(
  { database }: TestStore,
  random: Random,
  table: Name,
  condition = 'true',
): Row<Name> {
  const rows = database.selectAll<Row<Name>>(`SELECT * FROM ${table} WHERE ${condition} ORDER BY id`);
  return rows.length > 0 ? oneOf(random, random(3) > 0 ? rows.slice(-2) : rows) : fail(notFoundError(table));
}

export const isThere = ({ database }: TestStore, table: TableName, condition = 'true'): boolean =>
  database.selectOne(`SELECT 1 FROM ${table} WHERE ${condition}`) !== null;

export const someLine = (store: TestStore, random: Random) =>
  lineInput({ variantId: some(store, random, 'item_variants').id, qtyMilli: thousands(random, 3) });

export const thousands = (random: Random, most: number): number => 1000 * (1 + random(most));
