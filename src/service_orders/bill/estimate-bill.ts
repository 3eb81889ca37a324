import type { PriceQuote } from '../../catalog/pricing/quote.ts';
import { AppError } from '../../core/errors.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { linesOfOrders, type OrderLine, type ServiceOrder } from '../order-records.ts';
import { type ApprovalSummary, billableLinesOfOrders } from './billable-lines.ts';
import { freeServiceValue } from './free-service.ts';
import { billServiceOrder, type OrderBill } from './order-bill.ts';
import { serviceOrderDiscount } from './order-discount.ts';
import { serviceOrderPaymentState } from './read-payment-state.ts';

/**
 * What the customer will pay, tax and all, for everything that has its price and wasn't declined. Null for nothing. What
 * runs out is promised to nobody before the vehicle stands ready.
 */
export function billEstimate(
  context: RequestContext,
  order: ServiceOrder,
  lines: readonly OrderLine[],
  { billed, pending }: ApprovalSummary,
  forLater = order.status !== 'READY',
): OrderBill | null {
  const asked = lines.filter(({ id }) => billed.includes(id) || pending.includes(id));
  if (asked.length === 0) return null;
  const free = freeServiceValue(context.database, order, asked);
  return billServiceOrder(context, order, asked, { discount: serviceOrderDiscount(order), free, forLater });
}

export const quoteEstimate = (...estimate: Parameters<typeof billEstimate>): PriceQuote | null =>
  billEstimate(...estimate)?.quote ?? null;

/**
 * What each order comes to, by its id: as an estimate, and from the pickup on what was paid. One that can't be priced is left
 * out: its goods may still be on their way from another phone.
 */
export function totalsOfOrders(context: RequestContext, orderIds: readonly string[]): Map<string, number> {
  const { database } = context;
  const orders = database.selectAll<ServiceOrder>(
    'SELECT * FROM service_orders WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(orderIds)],
  );
  const linesOf = linesOfOrders(database, orderIds);
  const billableOf = billableLinesOfOrders(database, orders);
  const totalOf = (order: ServiceOrder): number => {
    const summary = billableOf.get(order.id)?.summary;
    if (order.status === 'PICKED_UP' || !summary) return serviceOrderPaymentState(context, order).billedTotal;
    return quoteEstimate(context, order, linesOf.get(order.id) ?? [], summary)?.grandTotal ?? 0;
  };
  const totals = new Map<string, number>();
  for (const order of orders) {
    try {
      totals.set(order.id, totalOf(order));
    } catch (error) {
      if (!(error instanceof AppError)) throw error;
    }
  }
  return totals;
}
