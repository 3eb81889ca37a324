import type { AppDatabase } from '../core/database/database.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { taxLineLabel } from '../sales/receipt-labels.ts';
import type { ApprovalSummary } from '../service_orders/bill/billable-lines.ts';
import { quoteEstimate } from '../service_orders/bill/estimate-bill.ts';
import { estimateTotalOfLines } from '../service_orders/bill/line-totals.ts';
import type { ServiceOrderDetail } from '../service_orders/order-detail.ts';
import type { ServiceOrder } from '../service_orders/order-records.ts';

/** What an order comes to without what the customer has declined, as papers and screens add it up. */
export interface EstimateTotals {
  work: number;
  parts: number;
  /** Why the customer pays something else than the sum of the prices. */
  differences: { label: string; amount: number }[];
  total: number;
}

export function estimateTotals(
  context: RequestContext,
  { order, lines, payment }: ServiceOrderDetail,
  summary: ApprovalSummary,
  parts: ReadonlySet<string>,
): EstimateTotals {
  const isPaid = payment.mode === 'DONE';
  const counted = lines.filter(({ id }) => summary.billed.includes(id) || (!isPaid && summary.pending.includes(id)));
  // What was paid at the pickup isn't worked out anew: prices and taxes may have changed since.
  const quote = isPaid ? null : quoteEstimate(context, order, lines, summary);
  const work = estimateTotalOfLines(counted.filter(({ id }) => !parts.has(id)));
  const goods = estimateTotalOfLines(counted.filter(({ id }) => parts.has(id)));
  const { tax_label } = requireBusinessProfile(context);
  const total = quote?.grandTotal ?? payment.billedTotal;
  const { discount, tax, rounding, refunded } = quote
    ? {
        refunded: 0,
        discount: quote.discountTotal,
        tax: quote.taxInclusive ? 0 : quote.taxTotal,
        rounding: quote.roundingAdjustment,
      }
    : soldWith(context.database, order);
  const differences = [
    { label: 'Diskon', amount: -discount },
    { label: quote ? taxLineLabel(quote.taxRateBps, false, tax_label) : tax_label.trim() || 'PPN', amount: tax },
    { label: 'Pembulatan', amount: rounding },
    { label: 'Retur', amount: -refunded },
    // Another phone may bring work that it did before it heard of the pickup.
    { label: 'Berubah setelah dibayar', amount: total - (work + goods - discount + tax + rounding - refunded) },
  ];
  return { work, parts: goods, differences: differences.filter(({ amount }) => amount !== 0), total };
}

type SoldWith = Record<'discount' | 'tax' | 'rounding' | 'refunded', number>;

/** What made the customer pay something else than the sum of the prices. */
const soldWith = (database: AppDatabase, { sale_id, prepaid_sale_id }: ServiceOrder) =>
  database.selectOne<SoldWith>(
    `SELECT coalesce(sum(discount_total), 0) AS discount, coalesce(sum(iif(tax_inclusive, 0, tax_total)), 0) AS tax,
       coalesce(sum(rounding_adjustment), 0) AS rounding, coalesce(sum(refunded_total), 0) AS refunded
     FROM sales WHERE id IN (?, ?) AND status = 'COMPLETED'`,
    [sale_id, prepaid_sale_id],
  ) as SoldWith;
