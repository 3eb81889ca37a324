import type { AppDatabase } from '../../core/database/database.ts';
import { invalidError } from '../../core/errors.ts';
import { isUndividedSql } from '../../inventory/whole-units.ts';

/**
 * How many were sold, by line, where somebody may claim one of several pieces: a tyre with a bulge. Work and litres are
 * claimed as they were sold.
 */
export function severalPieces(database: AppDatabase, lineIds: readonly string[]): Map<string, number> {
  const goods = database.selectAll<{ id: string; pieces: number }>(
    `SELECT l.id, l.qty_milli / 1000 AS pieces
     FROM service_order_lines l JOIN item_variants v ON v.id = l.variant_id JOIN items i ON i.id = v.item_id
       LEFT JOIN units u ON u.id = i.unit_id
     WHERE l.id IN (SELECT value FROM json_each(?)) AND ${isUndividedSql} AND l.qty_milli > 1000 AND l.qty_milli % 1000 = 0`,
    [JSON.stringify(lineIds)],
  );
  return new Map(goods.map(({ id, pieces }) => [id, pieces]));
}

export function requireClaimable(qtyMilli: number | null, soldMilli: number, field?: string): number {
  if (qtyMilli === null || qtyMilli < 1000 || qtyMilli > soldMilli || qtyMilli % 1000 !== 0) {
    throw invalidError(`Isi 1 sampai ${soldMilli / 1000}`, field);
  }
  return qtyMilli;
}
