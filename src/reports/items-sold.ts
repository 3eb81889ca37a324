import { scopedSalesSource } from '../core/access.ts';
import type { PeriodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { giftCardSku } from '../customers/loyalty/member-tier.ts';

/** Some goods or some work, as far as customers have kept it. */
export interface ItemSold {
  variantId: string;
  name: string;
  category: string | null;
  qtyMilli: number;
  /** Without tax. */
  revenue: number;
  cost: number;
  /** On how many lines it was sold, also on those that came back. */
  transactions: number;
}

/** Everything that was sold in a period, by quantity. */
export function itemsSold(context: RequestContext, times: PeriodTimes): ItemSold[] {
  const { sql, params } = scopedSalesSource(context, null);
  return context.database.selectAll(
    `WITH sold AS (
       SELECT l.rowid AS line, l.variant_id, l.name_snapshot, l.qty_milli - l.refunded_qty_milli AS kept, l.qty_milli,
         l.net - iif(s.tax_inclusive, l.tax, 0) AS net, l.cost_snapshot
       FROM ${sql} AS s JOIN sale_items l ON l.sale_id = s.id
       WHERE s.at >= ? AND s.at <= ? AND s.status = 'COMPLETED' AND l.sku IS NOT '${giftCardSku}'),
     items_sold AS (
       SELECT min(line) AS first, variant_id, name_snapshot, sum(kept) AS kept, total(round(1.0 * net * kept / qty_milli)) AS revenue,
         total(round(kept * cost_snapshot / 1000.0)) AS cost, count(*) AS transactions
       FROM sold GROUP BY variant_id)
     SELECT variant_id AS variantId, name_snapshot AS name, c.name AS category, kept AS qtyMilli, revenue, cost, transactions
     FROM items_sold LEFT JOIN item_variants v ON v.id = variant_id LEFT JOIN items i ON i.id = v.item_id
       LEFT JOIN categories c ON c.id = i.category_id
     ORDER BY kept DESC, first`,
    [...params, ...times],
  );
}
