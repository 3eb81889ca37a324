import { scopedSalesSource } from '../core/access.ts';
import type { RequestContext } from '../core/request-context.ts';
import { giftCardSku } from '../customers/loyalty/member-tier.ts';

/**
 * What was sold in a period less what came back in it. Tax that is added on top of the prices isn't in it, and gift cards
 * aren't: they count when they pay for something.
 */
export function netAfterRefunds(context: RequestContext, period: readonly [from: string, to: string]): number {
  const { database } = context;
  const source = scopedSalesSource(context, null);
  const params = [...source.params, ...period, giftCardSku];
  const { sold } = database.selectOne(
    `SELECT total(i.net) AS sold FROM ${source.sql} AS s JOIN sale_items i ON i.sale_id = s.id
     WHERE s.at >= ? AND s.at <= ? AND s.status = 'COMPLETED' AND i.sku IS NOT ?`,
    params,
  ) as { sold: number };
  const { returned } = database.selectOne(
    `SELECT total(ri.amount - iif(s.tax_inclusive OR i.total = 0, 0, CAST(round(1.0 * ri.amount * i.tax / i.total) AS INTEGER)))
       AS returned
     FROM ${source.sql} AS s JOIN refunds r ON r.sale_id = s.id JOIN refund_items ri ON ri.refund_id = r.id
       JOIN sale_items i ON i.id = ri.sale_item_id
     WHERE r.at >= ? AND r.at <= ? AND s.status <> 'VOIDED' AND i.sku IS NOT ?`,
    params,
  ) as { returned: number };
  return sold - returned;
}
