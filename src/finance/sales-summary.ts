import { scopedSalesSource } from '../core/access.ts';
import { roundHalfAwayFromZero } from '../core/formats.ts';
import type { PeriodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { giftCardSku } from '../customers/loyalty/member-tier.ts';
import { type PaymentTotals, paymentsByMethod } from './payment-totals.ts';

/**
 * The sales of a period in figures, all in whole rupiah. Gift cards aren't in them: they count when they pay for
 * something. What came back counts on the day of its return.
 */
export interface SalesSummary extends Sold, Voided, PaymentTotals {
  /** After discounts. Tax is in it where the store's prices contain it. */
  netSales: number;
  /** Of the sales that cost something: a free visit under warranty doesn't lower it. */
  averageBasket: number;
  refundCount: number;
  /** What customers got back. */
  refunds: number;
  /** Net sales less what the returned goods were sold for, so that a sale that came back whole leaves nothing. */
  netAfterRefunds: number;
  /** The part of it that belongs to the tax office, where prices contain tax. */
  includedTax: number;
  /** What the goods cost that customers have kept. */
  cogs: number;
  grossProfit: number;
}

/** Of all outlets that the user may see, or of one. */
export function salesSummary(
  context: RequestContext,
  times: PeriodTimes,
  locationId: string | null = null,
): SalesSummary {
  const { paidTransactions, ...sold } = soldIn(context, times, locationId);
  const { refundCount, refunds, ...returned } = returnedIn(context, times, locationId);
  const netSales = sold.grossSales - sold.discounts;
  const netAfterRefunds = netSales - returned.net;
  const keptExTax = sold.netSalesExTax - returned.netExTax;
  const cogs = costOfSales(context, times, locationId) - returned.cost;
  return {
    ...sold,
    netSales,
    averageBasket: paidTransactions && roundHalfAwayFromZero(sold.totalBilled / paidTransactions),
    refundCount,
    refunds,
    netAfterRefunds,
    includedTax: netAfterRefunds - keptExTax,
    cogs,
    grossProfit: keptExTax - cogs,
    ...voidedIn(context, times, locationId),
    ...paymentsByMethod(context, times, locationId),
  };
}

interface Sold {
  transactions: number;
  /** At the prices before any discount. */
  grossSales: number;
  discounts: number;
  /** Within the prices or on top of them. */
  tax: number;
  netSalesExTax: number;
  rounding: number;
  /** What customers had to pay, with tax and rounding. */
  totalBilled: number;
  unpaid: number;
}

function soldIn(
  context: RequestContext,
  times: PeriodTimes,
  locationId: string | null,
): Sold & { paidTransactions: number } {
  const { sql, params } = scopedSalesSource(context, locationId);
  return context.database.selectOne(
    `WITH gift_cards AS MATERIALIZED (
       SELECT sale_id, sum(net) AS net, sum(tax) AS tax, sum(total) AS total
       FROM sale_items WHERE sku = '${giftCardSku}' GROUP BY sale_id),
     counted AS (
       SELECT s.subtotal - coalesce(g.net, 0) AS gross, s.discount_total AS discount, s.tax_total - coalesce(g.tax, 0) AS tax,
         s.tax_inclusive, s.rounding_adjustment AS rounding, s.grand_total - coalesce(g.total, 0) AS billed, s.due_amount AS due
       FROM ${sql} AS s LEFT JOIN gift_cards g ON g.sale_id = s.id
       WHERE s.at >= ? AND s.at <= ? AND s.status = 'COMPLETED' AND g.net IS NOT s.subtotal)
     SELECT count(*) AS transactions, count(*) FILTER (WHERE billed > 0) AS paidTransactions, total(gross) AS grossSales,
       total(discount) AS discounts, total(tax) AS tax, total(gross - discount - iif(tax_inclusive, tax, 0)) AS netSalesExTax,
       total(rounding) AS rounding, total(billed) AS totalBilled, total(due) AS unpaid
     FROM counted`,
    [...params, ...times],
  ) as Sold & { paidTransactions: number };
}

function costOfSales(context: RequestContext, times: PeriodTimes, locationId: string | null): number {
  const { sql, params } = scopedSalesSource(context, locationId);
  const { cost } = context.database.selectOne(
    `SELECT total(round(i.cost_snapshot * i.qty_milli / 1000.0)) AS cost FROM ${sql} AS s JOIN sale_items i ON i.sale_id = s.id
     WHERE s.at >= ? AND s.at <= ? AND s.status = 'COMPLETED'`,
    [...params, ...times],
  ) as { cost: number };
  return cost;
}

interface Returned extends Pick<SalesSummary, 'refundCount' | 'refunds'> {
  /** What the returned goods were sold for, without tax on top and without rounding. */
  net: number;
  netExTax: number;
  cost: number;
}

function returnedIn(context: RequestContext, times: PeriodTimes, locationId: string | null): Returned {
  const { sql, params } = scopedSalesSource(context, locationId);
  return context.database.selectOne<Returned>(
    `WITH returned AS (
       SELECT r.id, ri.amount, ri.qty_milli, i.qty_milli AS sold_milli, i.net, i.total - i.tax AS net_ex_tax,
         i.cost_snapshot * i.qty_milli / 1000.0 AS cost,
         (SELECT total(e.qty_milli) FROM refund_items e JOIN refunds earlier ON earlier.id = e.refund_id
          WHERE e.sale_item_id = i.id AND (earlier.at, e.id) < (r.at, ri.id)) AS before_milli
       FROM refunds r CROSS JOIN ${sql} AS s ON s.id = r.sale_id JOIN refund_items ri ON ri.refund_id = r.id
         JOIN sale_items i ON i.id = ri.sale_item_id
       WHERE r.at >= ? AND r.at <= ? AND s.status <> 'VOIDED' AND i.sku IS NOT '${giftCardSku}')
     SELECT count(DISTINCT id) AS refundCount, total(amount) AS refunds, total(${returnedPart('net')}) AS net,
       total(${returnedPart('net_ex_tax')}) AS netExTax, total(${returnedPart('cost')}) AS cost
     FROM returned`,
    [...params, ...times],
  ) as Returned;
}

/** Rounded over all returns of a line together, so that in the end exactly its value has come back. */
const returnedPart = (value: string): string =>
  `round(${value} * (before_milli + qty_milli) / sold_milli) - round(${value} * before_milli / sold_milli)`;

interface Voided {
  /** Of the sales that were voided in the period, whenever they had been made. */
  voidCount: number;
  voidTotal: number;
}

function voidedIn(context: RequestContext, times: PeriodTimes, locationId: string | null): Voided {
  const { sql, params } = scopedSalesSource(context, locationId);
  return context.database.selectOne<Voided>(
    `SELECT count(*) AS voidCount, total(s.grand_total) AS voidTotal
     FROM sales v CROSS JOIN ${sql} AS s ON s.id = v.id WHERE v.status = 'VOIDED' AND v.voided_at >= ? AND v.voided_at <= ?`,
    [...params, ...times],
  ) as Voided;
}
