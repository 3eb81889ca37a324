import { isNoCashSql } from '../../cash/non-cash-deposits.ts';
import { requireSupervisorApproval } from '../../core/approval.ts';
import { writeAuditLog } from '../../core/audit.ts';
import { isWalkInCustomer } from '../../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { AppError, invalidError } from '../../core/errors.ts';
import { formatQtyMilli, groupThousands } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { nowIso } from '../../core/time.ts';
import { freeCreditBalance } from '../../customers/store-credit.ts';
import { type ExcessMethod, excessLabels } from '../../pos/order-payment-summary.ts';
import { findPostedSale, type SaleCheckoutResult } from '../../pos/post-sale.ts';
import { requireAgreedTotal } from '../../pos/sale-check.ts';
import { type PaymentInput, storeCreditUsed } from '../../pos/tender.ts';
import { type ApprovalSummary, billableServiceOrderLines } from '../bill/billable-lines.ts';
import { freeServiceValue } from '../bill/free-service.ts';
import { serviceOrderDiscount } from '../bill/order-discount.ts';
import type { ServiceOrderPaymentState } from '../bill/payment-state.ts';
import { serviceOrderPaymentState } from '../bill/read-payment-state.ts';
import { keepToldBill } from '../bill/told-bill.ts';
import { isOnItsWay, newWorkOf } from '../done-work.ts';
import { moveKeptReminder } from '../next-service.ts';
import { pricingBlockerMessage, requireCashierRight, requireNotInTransfer } from '../order-guards.ts';
import { payBackFromBalance } from '../order-money.ts';
import { addServiceOrderEvent, getServiceOrderRow, type OrderLine, type ServiceOrder } from '../order-records.ts';
import { recordServiceMaterialUsage } from '../other-trades/material-usage.ts';
import { settlePrepaidOrder } from '../other-trades/prepaid-pickup.ts';
import { markUntold } from '../ready-notice.ts';
import { changedDetails, workshopDetails } from '../workshop-details.ts';
import { setLineWarranties } from './line-warranties.ts';
import { type PickupTerms, sellOrderLines } from './sell-order-lines.ts';

export interface PickupRequest extends PickupTerms {
  /** What becomes of money that was paid too much. */
  excessMethod: ExcessMethod;
  /** What the customer was told to pay, the deposit taken off. At any other price nothing is handed over. */
  agreedTotal?: number;
}

export interface PickupResult {
  /** Null where nothing was to be paid. */
  sale: SaleCheckoutResult | null;
  /** What was paid too much: given back, or left in the customer's balance. */
  excessRefunded: number;
  excessKept: number;
}

/** How an order was paid, before it is handed over. */
export interface Settlement {
  sale: SaleCheckoutResult | null;
  /** For the order's history. */
  story: string;
  /** What was paid too much. It lies in the customer's balance. */
  excess: number;
}

/** The customer pays and takes the vehicle home: all of it is written or nothing. */
export function pickUpOrder(context: RequestContext, orderId: string, request: PickupRequest): PickupResult {
  requireCashierRight(context, 'Pengambilan & pembayaran');
  if (request.idempotencyKey.length < 8) throw invalidError('Kunci transaksi tidak valid');
  if (!Object.hasOwn(excessLabels, request.excessMethod)) {
    throw invalidError('Cara pengembalian lebih bayar tidak valid');
  }
  const { database } = context;
  return runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    requireNotInTransfer(context, order);
    return findPickup(context, order, request) ?? postPickup(context, order, request);
  });
}

/** The pickup that was made with the same key, for who never saw the answer. */
function findPickup(
  context: RequestContext,
  { status, sale_id }: ServiceOrder,
  { idempotencyKey }: PickupRequest,
): PickupResult | null {
  const sale = status === 'PICKED_UP' ? findPostedSale(context, idempotencyKey) : null;
  return sale?.saleId === sale_id ? { sale, excessRefunded: 0, excessKept: 0 } : null;
}

function postPickup(context: RequestContext, order: ServiceOrder, request: PickupRequest): PickupResult {
  const { database } = context;
  const { lines, summary } = billableServiceOrderLines(database, order);
  const obstacle = pickupObstacle(database, order, summary);
  if (obstacle) throw obstacle;
  if (request.allowPayLater && isWalkInCustomer(order.customer_id)) {
    throw invalidError('Piutang hanya untuk pelanggan bernama. Isi nama pelanggan dulu.');
  }

  const now = nowIso();
  const { discount, useQuota } = request;
  const payment = serviceOrderPaymentState(context, order, { typedDiscount: discount?.discount, useQuota });
  requireAgreedTotal(payment.dueAmount, request.agreedTotal);
  const excessApprovedBy = approveExcess(context, order, payment, request);
  const { sale, story, excess } =
    payment.mode === 'PREPAID'
      ? settlePrepaidOrder(context, order, payment, request, now)
      : settleOrder(context, order, lines, payment, request, now);
  closeOrder(context, order, lines, sale?.saleId ?? null, story, now);
  if (workshopDetails(order).freeService) {
    // Later nobody can tell it from another discount of the sale.
    const given = { freeServiceGiven: payment.freeServiceAmount };
    const details_json = changedDetails(getServiceOrderRow(database, order.id), given);
    updateWhere(database, 'service_orders', { details_json }, 'id = ?', [order.id]);
  }
  const excessRefunded =
    request.excessMethod === 'STORE_CREDIT'
      ? 0
      : payBackExcess(context, order, excess, request.excessMethod, excessApprovedBy, now);
  // What is owed from now on changes without the order: only who owes nothing reads what was paid.
  const { mode, status } = serviceOrderPaymentState(context, getServiceOrderRow(database, order.id));
  const paid = { paidAmount: status === 'PAID' ? payment.billedTotal : 0, dueAmount: 0, overpaidAmount: 0 };
  keepToldBill(database, order.id, { ...payment, mode, status, ...paid });
  return { sale, excessRefunded, excessKept: excess - excessRefunded };
}

/** Why an order can't be paid and handed over, whoever pays for it. */
export function pickupObstacle(database: AppDatabase, order: ServiceOrder, summary: ApprovalSummary): AppError | null {
  if (order.status !== 'READY') return invalidError('Order hanya dapat diambil & dibayar saat berstatus Siap Diambil');
  const blocker = pricingBlockerMessage(summary);
  if (blocker !== null) return new AppError('DECISION_PENDING', blocker);
  const [work] = newWorkOf(database, order);
  if (!work) return null;
  const text = `"${work.description}" baru ditambahkan. Tutup pembayaran ini, lalu buka lagi: apakah masih perlu dikerjakan?`;
  return new AppError('NEW_WORK', text);
}

/** Who answers for money that goes back to the customer. */
function approveExcess(
  context: RequestContext,
  order: ServiceOrder,
  payment: ServiceOrderPaymentState,
  { excessMethod, supervisorCredentials }: PickupRequest,
): string {
  const { userId } = context.session;
  if (payment.overpaidAmount < 1) return userId;
  if (isWalkInCustomer(order.customer_id)) {
    // All who gave no name share one balance: whatever one of them left there, the next would spend.
    if (excessMethod === 'STORE_CREDIT') {
      throw invalidError('Pelanggan tanpa nama tidak punya saldo. Kembalikan uangnya tunai atau lewat transfer.');
    }
    // Where there is no other way, nobody is asked.
    if (excessMethod === 'TRANSFER' || !isMoreThanCashPaid(context.database, order, payment)) return userId;
  }
  return excessMethod === 'STORE_CREDIT'
    ? userId
    : requireSupervisorApproval(context, 'services.manage', supervisorCredentials);
}

/** Whether the excess is more than was paid in cash: the rest came by a transfer that perhaps nobody has seen. */
export function isMoreThanCashPaid(
  database: AppDatabase,
  { id }: ServiceOrder,
  { paidAmount, overpaidAmount, prepaidSale }: ServiceOrderPaymentState,
): boolean {
  const { amount } = database.selectOne(
    `SELECT coalesce(sum(iif(t.direction = 'IN', t.amount, -t.amount)), 0) AS amount
     FROM account_transactions t JOIN cash_accounts a ON a.id = t.account_id
     WHERE (t.ref_type = 'service_order' AND t.ref_id = ? OR t.ref_type = 'sale' AND t.ref_id = ?) AND ${isNoCashSql}`,
    [id, prepaidSale?.id ?? null],
  ) as { amount: number };
  return overpaidAmount > paidAmount - amount;
}

/** The deposit pays first, then what else the customer spends of the balance, then the money on the counter. */
function settleOrder(
  context: RequestContext,
  order: ServiceOrder,
  lines: readonly OrderLine[],
  { depositUsed, dueAmount, overpaidAmount }: ServiceOrderPaymentState,
  request: PickupRequest,
  now: string,
): Settlement {
  if (lines.length === 0) return { sale: null, story: 'Diambil tanpa biaya', excess: overpaidAmount };
  const spent = Math.min(balanceToSpend(context.database, order.customer_id, request.payments), dueAmount);
  const owed = lines.filter(isOnItsWay);
  const { sale, quotaQtyMilli, reduction } = sellOrderLines(
    context,
    order,
    {
      lines,
      free: freeServiceValue(context.database, order, lines),
      agreed: serviceOrderDiscount(order),
      credit: depositUsed + spent,
      // The customer takes the sale's receipt home, and may have to show it when the part is here.
      note: [`Order ${order.number}`, ...owed.map(({ description }) => `Part menyusul: ${description}`)].join('. '),
    },
    request,
    now,
  );
  const deposit = depositUsed > 0 ? ` (DP terpakai Rp ${groupThousands(depositUsed)})` : '';
  const quota = quotaQtyMilli > 0 ? ` (kuota paket ${formatQtyMilli(quotaQtyMilli)} kg)` : '';
  return { sale, story: `Diambil & dibayar: ${sale.number}${deposit}${quota}${reduction}`, excess: overpaidAmount };
}

/** Deposits for other work in progress can't be spent, and this order's own is counted apart. */
function balanceToSpend(database: AppDatabase, customerId: string, payments: readonly PaymentInput[]): number {
  const asked = storeCreditUsed(payments);
  const free = isWalkInCustomer(customerId) ? 0 : freeCreditBalance(database, customerId);
  if (asked > free) {
    throw new AppError('INSUFFICIENT_CREDIT', `Saldo pelanggan tidak cukup (saldo bebas Rp ${groupThousands(free)})`);
  }
  return asked;
}

function closeOrder(
  context: RequestContext,
  order: ServiceOrder,
  lines: readonly OrderLine[],
  saleId: string | null,
  story: string,
  now: string,
): void {
  const { database, session } = context;
  recordServiceMaterialUsage(context, order, now);
  setLineWarranties(database, order, lines, now);
  const closed = { status: 'PICKED_UP', picked_up_at: now, sale_id: saleId };
  updateWhere(database, 'service_orders', closed, 'id = ?', [order.id]);
  for (const { id } of lines.filter(isOnItsWay)) {
    updateWhere(database, 'service_order_lines', { part_owed: true }, 'id = ?', [id]);
  }
  // What was done may have been written down, or got its price, after the order was ready.
  moveKeptReminder(database, getServiceOrderRow(database, order.id), now);
  // Whoever is here takes along all that has come.
  markUntold(database, getServiceOrderRow(database, order.id), false);
  addServiceOrderEvent(context, order.id, { at: now, status: 'PICKED_UP', note: story });
  writeAuditLog(database, session.userId, 'STATUS', 'service_orders', {
    entityId: order.id,
    before: { status: order.status },
    after: { status: 'PICKED_UP', saleId },
  });
}

/** Gives what went back. */
function payBackExcess(
  context: RequestContext,
  order: ServiceOrder,
  excess: number,
  method: Exclude<ExcessMethod, 'STORE_CREDIT'>,
  approvedBy: string,
  now: string,
): number {
  const { database, session } = context;
  const { id, number } = order;
  const note = `Pengembalian lebih bayar ${number}`;
  const needsShift = 'Buka shift terlebih dahulu untuk mengembalikan uang tunai';
  const amount = payBackFromBalance(context, order, { amount: excess, method, note, needsShift }, now);
  if (amount === 0) return 0;
  const how = excessLabels[method].toLowerCase();
  addServiceOrderEvent(context, id, { at: now, note: `Lebih bayar Rp ${groupThousands(amount)}: ${how}` });
  writeAuditLog(database, session.userId, 'REFUND_EXCESS', 'service_orders', {
    entityId: id,
    after: { amount, method, approvedBy },
  });
  return amount;
}
