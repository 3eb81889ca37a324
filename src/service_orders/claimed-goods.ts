import type { RefundedLine } from '../catalog/pricing/sale-hooks.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { openStatuses, statusesSql } from '../core/order-statuses.ts';
import type { Row } from '../core/schema/contract.ts';
import { sumOf } from '../core/sum-of.ts';
import { catchAllVariantIds } from './catch-all-variants.ts';
import { soldAs } from './kept-lines.ts';
import type { OrderLine } from './order-records.ts';

/**
 * SQL: how much of the sold line "l" the claim "c" does again. Its own lines say so: of two tyres one may have a bulge. Where
 * they were changed since, it is all of it.
 */
export const claimedMilliSql = `coalesce(min(l.qty_milli, (SELECT sum(again.qty_milli) FROM service_order_lines again
  WHERE again.order_id = c.id AND again.unit_price = 0 AND again.variant_id IS l.variant_id
    AND again.description = l.description)), l.qty_milli)`;

/** Who gets the money back for what is claimed would get a new one for nothing besides. */
export function claimedGoodsObstacle(
  database: AppDatabase,
  saleId: string,
  returned: readonly Pick<RefundedLine, 'item' | 'qtyMilli'>[],
): string | null {
  // Who claims a product without its vehicle names no line of an order, but maybe the sale.
  const isOpenClaim = `c.kind = 'WARRANTY' AND c.status IN ${statusesSql(openStatuses)}`;
  const claimed = database.selectAll<OrderLine & { claim: string; claimedMilli: number }>(
    `SELECT l.*, c.number AS claim, ${claimedMilliSql} AS claimedMilli
     FROM service_orders c CROSS JOIN json_each(c.details_json, '$.claimLineIds') ids
       CROSS JOIN service_order_lines l ON l.id = ids.value CROSS JOIN service_orders o ON o.id = l.order_id
     WHERE ${isOpenClaim} AND o.sale_id = ?1
     UNION ALL
     SELECT l.*, c.number, l.qty_milli FROM service_orders c CROSS JOIN service_order_lines l ON l.order_id = c.id
     WHERE ${isOpenClaim} AND c.details_json ->> 'vehicleId' IS NULL AND l.unit_price = 0
       AND ?1 IN (c.details_json ->> 'saleId', (SELECT id FROM sales WHERE number = c.details_json ->> 'saleNumber'))`,
    [saleId],
  );
  if (claimed.length === 0) return null;
  const items = database.selectAll<Row<'sale_items'>>('SELECT * FROM sale_items WHERE sale_id = ?', [saleId]);
  const catchAlls = catchAllVariantIds(database);
  const missing = claimed.find((line) => {
    const what = soldAs(line, catchAlls);
    const isSame = (item: Row<'sale_items'>) => (item.note ?? item.variant_id) === what;
    const goingBack = sumOf(returned.filter(({ item }) => isSame(item)).map(({ qtyMilli }) => qtyMilli));
    const left = sumOf(items.filter(isSame).map((item) => item.qty_milli - item.refunded_qty_milli)) - goingBack;
    const needed = sumOf(
      claimed.filter((other) => soldAs(other, catchAlls) === what).map(({ claimedMilli }) => claimedMilli),
    );
    return goingBack > 0 && left < needed;
  });
  if (!missing) return null;
  return `"${missing.description}" sedang diklaim garansinya (${missing.claim}). Batalkan klaim itu dulu, baru uangnya bisa dikembalikan.`;
}
