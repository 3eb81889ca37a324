import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { requireOpenShift } from '../cash/booking-shift.ts';
import { accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { recordCashMovement } from '../cash/cash-movements.ts';
import { requireSupervisorApproval, type SupervisorApproval } from '../core/approval.ts';
import { writeAuditLog } from '../core/audit.ts';
import { isWalkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { addCustomerCredit, customerCreditBalance } from '../customers/store-credit.ts';
import { requireCashierRight, requireNotInTransfer } from '../service_orders/order-guards.ts';
import { addServiceOrderEvent, getServiceOrderRow, type ServiceOrder } from '../service_orders/order-records.ts';

export interface OrderCancellation {
  reason: string;
  /** How the customer gets the deposit back; null leaves it in the customer's balance. */
  refundMethod: string | null;
  /** Without the right to cancel a supervisor must approve. */
  approval: SupervisorApproval | null;
}

/** Gives what the customer got back. */
export function cancelWorkshopOrder(
  context: RequestContext,
  orderId: string,
  { reason: typedReason, refundMethod, approval }: OrderCancellation,
): number {
  const reason = typedReason.trim();
  if (reason.length < 3 || reason.length > 300) throw invalidError('Alasan pembatalan 3–300 karakter', 'reason');
  requireCashierRight(context, 'Membatalkan order');
  const { database, session } = context;
  return runInTransaction(database, () => {
    requireSupervisorApproval(context, 'services.manage', approval);
    const order = getServiceOrderRow(database, orderId);
    requireNotInTransfer(context, order);
    checkOrderCancellable(database, order);
    const now = nowIso();
    // All who give no name share one balance: there it would be nobody's, or the next stranger's.
    if (refundMethod === null && order.deposit_amount > 0 && isWalkInCustomer(order.customer_id)) {
      throw invalidError('Pilih metode pengembalian DP');
    }
    const refunded = refundMethod === null ? 0 : refundDeposit(context, order, refundMethod, now);
    const left = { status: 'CANCELLED', deposit_amount: order.deposit_amount - refunded, updated_at: now };
    updateWhere(database, 'service_orders', left, 'id = ?', [orderId]);
    const deposit =
      refunded > 0 ? `DP Rp ${groupThousands(refunded)} dikembalikan` : 'DP tetap sebagai saldo pelanggan';
    addServiceOrderEvent(context, orderId, {
      at: now,
      status: 'CANCELLED',
      note: `Dibatalkan: ${reason}${order.deposit_amount > 0 ? ` — ${deposit}` : ''}`,
    });
    writeAuditLog(database, session.userId, 'CANCEL', 'service_orders', {
      entityId: orderId,
      before: { status: order.status },
      after: { status: 'CANCELLED', refunded },
      note: reason,
    });
    return refunded;
  });
}

function checkOrderCancellable(database: AppDatabase, { status, sale_id, prepaid_sale_id }: ServiceOrder): void {
  if (status === 'CANCELLED') throw invalidError('Order sudah dibatalkan');
  if (status === 'PICKED_UP' || sale_id !== null) {
    throw invalidError('Order yang sudah dibayar / diambil tidak dapat dibatalkan (void penjualannya terlebih dahulu)');
  }
  const paid = database.selectOne<{ number: string }>(
    "SELECT number FROM sales WHERE id = ? AND status = 'COMPLETED' AND grand_total > refunded_total",
    [prepaid_sale_id],
  );
  if (paid) {
    throw invalidError(
      `Order ini sudah dibayar lunas (${paid.number}). Batalkan (void) atau retur transaksinya dulu, lalu batalkan order.`,
    );
  }
}

/** The deposit lies in the customer's balance, and only what is left there can be given back. */
function refundDeposit(context: RequestContext, order: ServiceOrder, method: string, now: string): number {
  const { database, session } = context;
  const { id, number, customer_id: customerId, deposit_amount: deposit } = order;
  if (deposit <= 0) return 0;
  if (method === 'STORE_CREDIT') throw invalidError('Pilih metode pengembalian DP');
  const amount = Math.min(deposit, customerCreditBalance(database, customerId));
  if (amount <= 0) return 0;
  const note = `Pengembalian DP ${number}`;
  const booking = { at: now, refType: 'service_order', refId: id, note };
  addCustomerCredit(context, { ...booking, customerId, amount: -amount, kind: 'ADJUST' });
  const accountId = accountForPaymentMethod(database, method);
  if (method === 'CASH') {
    const shift = requireOpenShift(context, 'Buka shift terlebih dahulu untuk mengembalikan DP tunai');
    recordCashMovement(context, { shiftId: shift.id, type: 'OUT', amount, at: now, reason: note });
  }
  recordAccountTransaction(database, {
    ...booking,
    accountId,
    direction: 'OUT',
    category: 'OTHER_OUT',
    amount,
    userId: session.userId,
  });
  return amount;
}
