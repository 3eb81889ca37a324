import { scopedSalesSource } from '../core/access.ts';
import { roundHalfAwayFromZero } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import { giftCardSku } from '../customers/loyalty/member-tier.ts';

/**
 * The sales of a period in figures, all in whole rupiah. Gift cards aren't in them: they count when they pay for
 * something.
 */
export interface SalesSummary {
  transactions: number;
  /** After discounts. Tax is in it where the store's prices contain it. */
  netSales: number;
  /** What customers had to pay, with tax and rounding. */
  totalBilled: number;
  unpaid: number;
  averageBasket: number;
  refundCount: number;
  refunds: number;
  /** Net sales less what the returned goods were sold for, so that a sale that came back whole leaves nothing. */
  netAfterRefunds: number;
  voidCount: number;
  voidTotal: number;
}

/** The first and the last moment, as `periodTimes` gives them. */
export type PeriodTimes = readonly [from: string, to: string];

/** Of all outlets that the user may see, or of one. */
export function salesSummary(
  context: RequestContext,
  times: PeriodTimes,
  locationId: string | null = null,
): SalesSummary {
  const sold = soldIn(context, times, locationId);
  const { addedTax, ...returned } = returnedIn(context, times, locationId);
  return {
    ...sold,
    averageBasket: sold.transactions && roundHalfAwayFromZero(sold.totalBilled / sold.transactions),
    ...returned,
    netAfterRefunds: sold.netSales - (returned.refunds - addedTax),
  };
}

type Sold = Pick<SalesSummary, 'transactions' | 'netSales' | 'totalBilled' | 'unpaid' | 'voidCount' | 'voidTotal'>;

function soldIn(context: RequestContext, times: PeriodTimes, locationId: string | null): Sold {
  const { sql, params } = scopedSalesSource(context, locationId);
  return context.database.selectOne<Sold>(
    `WITH gift_cards AS MATERIALIZED (
       SELECT sale_id, sum(net) AS net, sum(total) AS total FROM sale_items WHERE sku = '${giftCardSku}' GROUP BY sale_id),
     counted AS (
       SELECT s.status, s.grand_total, s.due_amount, s.subtotal - s.discount_total - coalesce(g.net, 0) AS net,
         s.grand_total - coalesce(g.total, 0) AS billed, s.status = 'COMPLETED' AND g.net IS NOT s.subtotal AS is_sale
       FROM ${sql} AS s LEFT JOIN gift_cards g ON g.sale_id = s.id WHERE s.at >= ? AND s.at <= ?)
     SELECT total(is_sale) AS transactions, total(net) FILTER (WHERE is_sale) AS netSales,
       total(billed) FILTER (WHERE is_sale) AS totalBilled, total(due_amount) FILTER (WHERE is_sale) AS unpaid,
       count(*) FILTER (WHERE status = 'VOIDED') AS voidCount,
       total(grand_total) FILTER (WHERE status = 'VOIDED') AS voidTotal
     FROM counted`,
    [...params, ...times],
  ) as Sold;
}

interface Returned extends Pick<SalesSummary, 'refundCount' | 'refunds'> {
  /** The part of the refunds that was added to the prices as tax. */
  addedTax: number;
}

function returnedIn(context: RequestContext, times: PeriodTimes, locationId: string | null): Returned {
  const { sql, params } = scopedSalesSource(context, locationId);
  return context.database.selectOne<Returned>(
    `SELECT count(DISTINCT r.id) AS refundCount, total(ri.amount) AS refunds,
       total(round(1.0 * ri.amount * i.tax / i.total)) FILTER (WHERE NOT s.tax_inclusive AND i.total > 0) AS addedTax
     FROM refunds r JOIN ${sql} AS s ON s.id = r.sale_id JOIN refund_items ri ON ri.refund_id = r.id
       JOIN sale_items i ON i.id = ri.sale_item_id
     WHERE r.at >= ? AND r.at <= ? AND s.status <> 'VOIDED' AND i.sku IS NOT '${giftCardSku}'`,
    [...params, ...times],
  ) as Returned;
}
