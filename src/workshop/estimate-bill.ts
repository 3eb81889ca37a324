import type { PriceQuote } from '../catalog/pricing/quote.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { ApprovalSummary } from '../service_orders/billable-lines.ts';
import { freeServiceValue } from '../service_orders/free-service.ts';
import { billServiceOrder } from '../service_orders/order-bill.ts';
import { serviceOrderDiscount } from '../service_orders/order-discount.ts';
import type { OrderLine, ServiceOrder } from '../service_orders/order-records.ts';

/** What the customer will pay, tax and all, for everything that has its price and wasn't declined. Null for nothing. */
export function quoteEstimate(
  context: RequestContext,
  order: ServiceOrder,
  lines: readonly OrderLine[],
  { billed, pending }: ApprovalSummary,
): PriceQuote | null {
  const asked = lines.filter(({ id }) => billed.includes(id) || pending.includes(id));
  if (asked.length === 0) return null;
  const free = freeServiceValue(context.database, order, asked);
  return billServiceOrder(context, order, asked, { discount: serviceOrderDiscount(order), free }).quote;
}
