import type { SupervisorApproval } from '../../core/approval.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { OrderDiscount } from '../../pos/order-payment-summary.ts';
import { postSale, type SaleCheckoutResult } from '../../pos/post-sale.ts';
import type { PaymentInput } from '../../pos/tender.ts';
import { billServiceOrder } from '../bill/order-bill.ts';
import type { StoredDiscount } from '../bill/order-discount.ts';
import type { OrderLine, ServiceOrder } from '../order-records.ts';
import { quotaQtyUsed, recordQuotaUse } from '../other-trades/laundry-quota.ts';
import { earningWork, withMechanicOfParts } from '../take-on-work.ts';
import { authorizeReduction, recordPickupDiscount, reductionText } from './pickup-discount.ts';

/** What the customer and the cashier agree on at the pickup. */
export interface PickupTerms {
  /** Those from the customer's balance are what is spent beyond the deposit. */
  payments: readonly PaymentInput[];
  /** Lets the customer owe what is not paid now. */
  allowPayLater: boolean;
  /** Given now, in place of what was agreed before; null leaves that. */
  discount: OrderDiscount | null;
  /** Whether packages that the customer has bought may pay a part. */
  useQuota: boolean;
  /** Names this attempt: one key is one sale, however often it is sent. */
  idempotencyKey: string;
  supervisorCredentials: SupervisorApproval | null;
}

interface LinesToSell {
  lines: readonly OrderLine[];
  /** What a full stamp card pays of them. */
  free: number;
  /** The discount of before; it counts while no other is given. */
  agreed: StoredDiscount | null;
  /** How much of the customer's balance pays for them, the deposit included. */
  credit: number;
  note: string;
}

interface SoldOrderLines {
  sale: SaleCheckoutResult;
  quotaQtyMilli: number;
  /** For the order's history: what came off the bill. */
  reduction: string;
}

/** Turns lines of an order into a sale, at the prices of the order. */
export function sellOrderLines(
  context: RequestContext,
  order: ServiceOrder,
  { lines, free, agreed, credit, note }: LinesToSell,
  terms: PickupTerms,
  at: string,
): SoldOrderLines {
  const { discount: typed, useQuota, allowPayLater, idempotencyKey } = terms;
  const discount = typed ? typed.discount : agreed;
  const { database } = context;
  // Parts that earn nobody a share stay nobody's: they would only fill the pages of commissions.
  const earning = earningWork(database, withMechanicOfParts(database, order, lines));
  const credited = lines.map((line) => earning.find(({ id }) => id === line.id) ?? line);
  const bill = billServiceOrder(context, order, credited, { discount, free, useQuota });
  const approvedBy = authorizeReduction(context, bill, typed, agreed, terms.supervisorCredentials);
  const otherPayments = terms.payments.filter(({ method }) => method !== 'STORE_CREDIT');
  const sale = postSale(context, {
    lines: bill.cart,
    customerId: order.customer_id,
    cartDiscount: bill.cartDiscount,
    agreedBefore: true,
    discountApprovedBy: approvedBy,
    payments: [{ method: 'STORE_CREDIT', amount: credit, reference: order.number }, ...otherPayments],
    allowPayLater,
    idempotencyKey,
    note,
    serviceOrderId: order.id,
  });
  if (typed && bill.discountAmount > 0) {
    recordPickupDiscount(context, order, typed, bill.discountAmount, approvedBy, at);
  }
  if (bill.quota && !sale.replayed) recordQuotaUse(context, order, bill.quota, sale.saleId, at);
  return { sale, quotaQtyMilli: quotaQtyUsed(bill.quota), reduction: reductionText(order, bill) };
}
