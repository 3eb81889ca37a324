import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { requireOpenShift } from '../cash/booking-shift.ts';
import { accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { recordCashMovement } from '../cash/cash-movements.ts';
import { paymentMethodLabel } from '../cash/payment-methods.ts';
import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import { isClosed } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { addCustomerCredit } from '../customers/store-credit.ts';
import { serviceOrderPaymentState } from './bill/read-payment-state.ts';
import { requireCashierRight, requireNotInTransfer } from './order-guards.ts';
import { addServiceOrderEvent, getServiceOrderRow, type ServiceOrder } from './order-records.ts';

export interface OrderDeposit {
  amount: number;
  /** As `paymentMethodLabels` names them. */
  method: string;
}

export const receiveDownPayment = (context: RequestContext, orderId: string, deposit: OrderDeposit): void =>
  postOrderDeposit(context, getServiceOrderRow(context.database, orderId), deposit, nowIso());

/**
 * Takes money before the work is paid. It is no sale: it lies in the customer's balance, promised to the order, until
 * the pickup spends it.
 */
export function postOrderDeposit(
  context: RequestContext,
  order: ServiceOrder,
  { amount, method }: OrderDeposit,
  now: string,
): void {
  const { database, session } = context;
  requireCashierRight(context, 'Menerima DP');
  if (amount < 1) throw invalidError('Nominal DP harus lebih dari 0', 'deposit');
  if (method === 'STORE_CREDIT') throw invalidError('DP tidak dapat dibayar dengan saldo pelanggan');
  if (isClosed(order.status)) throw invalidError('Order sudah selesai atau dibatalkan');
  requireNotInTransfer(context, order);
  if (order.prepaid_sale_id !== null) {
    throw invalidError('Order ini sudah dibayar lunas; selisih (bila ada) diselesaikan saat kendaraan diambil');
  }
  runInTransaction(database, () => {
    const { id, number } = order;
    const what = `DP ${number}`;
    const booking = { amount, at: now, refType: 'service_order', refId: id };
    const accountId = accountForPaymentMethod(database, method);
    if (method === 'CASH') {
      const shift = requireOpenShift(context, 'Buka shift terlebih dahulu untuk menerima DP tunai');
      recordCashMovement(context, { shiftId: shift.id, type: 'IN', amount, reason: what });
    }
    recordAccountTransaction(database, {
      ...booking,
      accountId,
      direction: 'IN',
      category: 'OTHER_IN',
      userId: session.userId,
      note: `${what} (${paymentMethodLabel(method)})`,
    });
    addCustomerCredit(context, { ...booking, customerId: order.customer_id, kind: 'TOPUP', note: what });
    const depositAmount = order.deposit_amount + amount;
    updateWhere(database, 'service_orders', { deposit_amount: depositAmount }, 'id = ?', [id]);
    addServiceOrderEvent(context, id, {
      at: now,
      note: `DP diterima Rp ${groupThousands(amount)} (${paymentMethodLabel(method)})`,
    });
    writeAuditLog(database, session.userId, 'DEPOSIT', 'service_orders', {
      entityId: id,
      after: { amount, method, depositAmount },
    });
    markPaidInFullIfSettled(context, id, now);
  });
}

/** From then on the customer believes that everything is paid, and is told of every difference. */
function markPaidInFullIfSettled(context: RequestContext, orderId: string, now: string): void {
  const { database } = context;
  const { billedTotal, dueAmount } = serviceOrderPaymentState(context, getServiceOrderRow(database, orderId));
  if (billedTotal < 1 || dueAmount > 0) return;
  const unpaid = 'id = ? AND paid_full_at IS NULL';
  updateWhere(database, 'service_orders', { paid_full_at: now }, unpaid, [orderId]);
}
