import type { RequestContext } from '../../core/request-context.ts';
import { sumOf } from '../../core/sum-of.ts';
import { billableServiceOrderLines } from '../bill/billable-lines.ts';
import { billServiceOrder } from '../bill/order-bill.ts';
import type { ServiceOrder } from '../order-records.ts';
import { quotaQtyUsed } from './laundry-quota.ts';

/** What packages and promotions take off an order, for the person who decides whether the packages pay. */
export interface QuotaPreview {
  quotaQtyMilli: number;
  quotaValue: number;
  promoDiscount: number;
  promoNames: string[];
}

export function serviceOrderQuotaPreview(
  context: RequestContext,
  order: ServiceOrder,
  useQuota: boolean,
): QuotaPreview {
  const { lines } = billableServiceOrderLines(context.database, order);
  if (lines.length === 0) return { quotaQtyMilli: 0, quotaValue: 0, promoDiscount: 0, promoNames: [] };
  const { quota, quote } = billServiceOrder(context, order, lines, { discount: null, useQuota });
  const quotaValue = sumOf([...(quota?.covered.values() ?? [])].map(({ quotaValue }) => quotaValue));
  return {
    quotaQtyMilli: quotaQtyUsed(quota),
    quotaValue,
    promoDiscount: sumOf(quote.lines.map(({ lineDiscount }) => lineDiscount)) - quotaValue,
    promoNames: [...new Set(quote.promotions.map(({ label }) => label))],
  };
}
