import type { AppDatabase } from '../core/database/database.ts';
import { ownTextOf } from './bill/order-bill.ts';
import { catchAllVariantIds } from './catch-all-variants.ts';
import type { OrderLine } from './order-records.ts';

/** A sale doesn't name the lines of its order, but it says the same of each: this is its item's note or else its variant. */
export const soldAs = (line: OrderLine, catchAlls: ReadonlySet<string>): string | null =>
  ownTextOf(line, catchAlls) ?? line.variant_id;

/**
 * Those of the billed lines of orders that their customers have kept. Of what came back whole, for its money, nothing
 * remains: neither its warranty nor its stamp.
 */
export function keptLines<Line extends OrderLine>(database: AppDatabase, lines: readonly Line[]): Line[] {
  const sold = database.selectAll<{ what: string; leftMilli: number }>(
    `SELECT o.id || '|' || coalesce(i.note, i.variant_id) AS what, sum(i.qty_milli - i.refunded_qty_milli) AS leftMilli
     FROM service_orders o JOIN sale_items i ON i.sale_id IN (o.sale_id, o.prepaid_sale_id)
     WHERE o.id IN (SELECT value FROM json_each(?)) GROUP BY what`,
    [JSON.stringify(lines.map(({ order_id }) => order_id))],
  );
  const left = new Map(sold.map(({ what, leftMilli }) => [what, leftMilli]));
  const catchAlls = catchAllVariantIds(database);
  return lines.filter((line) => {
    const what = `${line.order_id}|${soldAs(line, catchAlls)}`;
    const leftMilli = left.get(what);
    if (leftMilli === undefined) return true;
    left.set(what, leftMilli - line.qty_milli);
    return leftMilli > 0;
  });
}
