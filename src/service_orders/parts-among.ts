import type { AppDatabase } from '../core/database/database.ts';
import type { OrderLine } from './order-records.ts';

/** The ids of the lines that are goods. What the catalogue has forgotten counts as work. */
export function partsAmong(database: AppDatabase, lines: readonly OrderLine[]): Set<string> {
  const goods = database.selectAll<{ id: string }>(
    `SELECT v.id FROM item_variants v JOIN items i ON i.id = v.item_id
     WHERE v.id IN (SELECT value FROM json_each(?)) AND i.item_type <> 'SERVICE'`,
    [JSON.stringify(lines.map(({ variant_id }) => variant_id))],
  );
  const variantIds = new Set(goods.map(({ id }) => id));
  return new Set(lines.filter(({ variant_id }) => variantIds.has(variant_id ?? '')).map(({ id }) => id));
}
