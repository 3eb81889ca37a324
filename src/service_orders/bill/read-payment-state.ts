import type { DiscountValue } from '../../catalog/pricing/cart-totals.ts';
import { hasPermission } from '../../core/access.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { sumOf } from '../../core/sum-of.ts';
import { creditLeftOf } from '../../customers/store-credit.ts';
import { checkCashierDiscountLimit } from '../../pos/discount-limit.ts';
import type { OrderLine, ServiceOrder } from '../order-records.ts';
import { quotaQtyUsed } from '../other-trades/laundry-quota.ts';
import { prepaidOrderState } from '../other-trades/prepaid-orders.ts';
import { billableServiceOrderLines } from './billable-lines.ts';
import { freeServiceValue } from './free-service.ts';
import { billServiceOrder } from './order-bill.ts';
import { serviceOrderDiscount } from './order-discount.ts';
import { paymentStateOf, type ServiceOrderPaymentState, saleRefOf } from './payment-state.ts';

export interface PaymentTerms {
  /** What the cashier types at the pickup in place of the discount that was agreed before; null takes that one away. */
  typedDiscount?: DiscountValue | null;
  /** Whether packages that the customer has bought may pay a part. */
  useQuota?: boolean;
  /** Whether it is told to somebody who will pay another day. */
  forLater?: boolean;
}

export function serviceOrderPaymentState(
  context: RequestContext,
  order: ServiceOrder,
  terms: PaymentTerms = {},
): ServiceOrderPaymentState {
  const { database } = context;
  if (order.status === 'CANCELLED') {
    return paymentStateOf(order, { mode: 'NONE', billedTotal: 0, paidAmount: 0, dueAmount: 0 });
  }
  const prepaidSale = completedSale(database, order.prepaid_sale_id);
  if (order.status === 'PICKED_UP') return settledOrderState(database, order, prepaidSale);
  const { lines } = billableServiceOrderLines(database, order);
  return prepaidSale
    ? prepaidOrderState(context, order, prepaidSale, lines, terms)
    : openOrderState(context, order, lines, terms);
}

/** A voided sale has paid nothing. */
const completedSale = (database: AppDatabase, saleId: string | null): Row<'sales'> | null =>
  database.selectOne("SELECT * FROM sales WHERE id = ? AND status = 'COMPLETED'", [saleId]);

/** What a customer has taken home is paid, but for what they still owe. */
function settledOrderState(
  database: AppDatabase,
  order: ServiceOrder,
  prepaidSale: Row<'sales'> | null,
): ServiceOrderPaymentState {
  const sales = [prepaidSale, completedSale(database, order.sale_id)].filter((sale) => sale !== null);
  const billedTotal = sumOf(sales.map(({ grand_total, refunded_total }) => grand_total - refunded_total));
  const owed = database.selectOne<{ total: number }>(
    `SELECT coalesce(sum(amount - paid_amount), 0) AS total FROM receivables
     WHERE status = 'OPEN' AND sale_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(sales.map(({ id }) => id))],
  );
  const dueAmount = owed?.total ?? 0;
  return paymentStateOf(order, {
    mode: 'DONE',
    billedTotal,
    hasTax: sales.some(({ tax_total }) => tax_total > 0),
    dueAmount,
    paidAmount: billedTotal - dueAmount,
    prepaidSale: prepaidSale && saleRefOf(prepaidSale),
  });
}

function openOrderState(
  context: RequestContext,
  order: ServiceOrder,
  lines: readonly OrderLine[],
  { typedDiscount, useQuota, forLater }: PaymentTerms,
): ServiceOrderPaymentState {
  const { database } = context;
  const held = Math.max(0, creditLeftOf(database, order.customer_id, order.deposit_amount));
  if (lines.length === 0) {
    const nothingBilled = { mode: 'DEPOSIT', billedTotal: 0, paidAmount: held, dueAmount: 0 } as const;
    // Before the work is done it may still cost something.
    return order.status === 'READY'
      ? paymentStateOf(order, { ...nothingBilled, overpaidAmount: held })
      : paymentStateOf(order, { ...nothingBilled, status: held > 0 ? 'PARTIAL' : 'NONE' });
  }
  const bill = billServiceOrder(context, order, lines, {
    discount: typedDiscount === undefined ? serviceOrderDiscount(order) : typedDiscount,
    free: freeServiceValue(database, order, lines),
    useQuota,
    forLater,
  });
  const billedTotal = bill.quote.grandTotal;
  const depositUsed = Math.min(held, billedTotal);
  return paymentStateOf(order, {
    mode: 'DEPOSIT',
    billedTotal,
    hasTax: bill.quote.taxTotal > 0,
    paidAmount: held,
    dueAmount: billedTotal - depositUsed,
    overpaidAmount: held - depositUsed,
    depositUsed,
    manualDiscountAmount: bill.discountAmount,
    freeServiceAmount: bill.freeAmount,
    quotaQtyMilli: quotaQtyUsed(bill.quota),
  });
}

/** Whether this user needs somebody else's word to give an order a discount. */
export function cashierDiscountNeedsApproval(
  context: RequestContext,
  order: ServiceOrder,
  discount: DiscountValue,
  useQuota = true,
): boolean {
  const { database } = context;
  const { lines } = billableServiceOrderLines(database, order);
  if (lines.length === 0) return false;
  const free = freeServiceValue(database, order, lines);
  const bill = billServiceOrder(context, order, lines, { discount, free, useQuota });
  const given = { amount: bill.discountAmount, base: bill.subtotal - bill.freeAmount };
  return given.amount > 0 && !hasPermission(context, checkCashierDiscountLimit(context, [given]));
}
