import { hasPermission } from '../core/access.ts';
import { requireSupervisorApproval, type SupervisorApproval } from '../core/approval.ts';
import { writeAuditLog } from '../core/audit.ts';
import { isWalkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { formatRupiah, groupThousands } from '../core/formats.ts';
import { isInEstimate } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { createApprovalRequest, decideApprovalRequests } from '../sales/approval-requests.ts';
import { billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { estimateTotalOfLines } from '../service_orders/bill/line-totals.ts';
import { closingClaim } from '../service_orders/closing-claim.ts';
import { requireCashierRight, requireNotInTransfer } from '../service_orders/order-guards.ts';
import { payBackFromBalance } from '../service_orders/order-money.ts';
import { addServiceOrderEvent, getServiceOrderRow, type ServiceOrder } from '../service_orders/order-records.ts';
import { underClaims } from '../sync/claims.ts';
import { takeBackVisit } from './take-back-visit.ts';

export interface OrderCancellation {
  reason: string;
  /** How the customer gets the deposit back; null leaves it in the customer's balance. */
  refundMethod: string | null;
  /** What was there to decide about: a colleague may just have taken more. */
  deposit?: number;
  /** From a supervisor, for who may not cancel it alone. */
  approval: SupervisorApproval | null;
}

/** Gives what the customer got back. */
export const cancelWorkshopOrder = (
  context: RequestContext,
  orderId: string,
  cancellation: OrderCancellation,
): Promise<number> =>
  underClaims(context.services, [closingClaim(orderId)], () => cancelOrder(context, orderId, cancellation));

function cancelOrder(
  context: RequestContext,
  orderId: string,
  { reason: typedReason, refundMethod, deposit: toldDeposit, approval }: OrderCancellation,
): number {
  const reason = requireReason(typedReason);
  requireCashierRight(context, 'Membatalkan order');
  const { database, session } = context;
  return runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    const approvedBy = mayCancelAlone(context, order)
      ? session.userId
      : requireSupervisorApproval(context, 'services.manage', approval);
    requireNotInTransfer(context, order);
    checkOrderCancellable(database, order);
    if (order.deposit_amount !== (toldDeposit ?? order.deposit_amount)) {
      throw new AppError(
        'DEPOSIT_CHANGED',
        `DP order ini baru saja berubah menjadi ${formatRupiah(order.deposit_amount)}. Periksa dulu, lalu batalkan lagi.`,
      );
    }
    const now = nowIso();
    // All who give no name share one balance: there it would be nobody's, or the next stranger's.
    if (refundMethod === null && order.deposit_amount > 0 && isWalkInCustomer(order.customer_id)) {
      throw invalidError('Pilih metode pengembalian DP');
    }
    const refunded = refundMethod === null ? 0 : refundDeposit(context, order, refundMethod, now);
    updateWhere(database, 'service_orders', { status: 'CANCELLED' }, 'id = ?', [orderId]);
    takeBackVisit(database, order);
    decideApprovalRequests(context, requestOf(orderId), 'APPROVED', approvedBy);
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
      after: { status: 'CANCELLED', refunded, approvedBy },
      note: reason,
    });
    return refunded;
  });
}

/** Whoever stands at the counter lets a vehicle go whose owner wants nothing of the estimate, and has paid nothing. */
export function mayCancelAlone(context: RequestContext, order: ServiceOrder): boolean {
  if (hasPermission(context, 'services.manage')) return true;
  if (!isInEstimate(order.status) || order.deposit_amount > 0) return false;
  const { lines, summary } = billableServiceOrderLines(context.database, order);
  const { declined, pending, unpriced } = summary;
  // Nobody is asked about what is free, so nobody can refuse it.
  return declined.length > 0 && pending.length + unpriced.length + estimateTotalOfLines(lines) === 0;
}

/** Asks the owner to cancel an order, for who works on it and may not. It stays as it is until then. */
export function requestOrderCancel(
  context: RequestContext,
  orderId: string,
  { reason: typedReason, refundMethod }: Pick<OrderCancellation, 'reason' | 'refundMethod'>,
): 'REQUESTED' {
  const reason = requireReason(typedReason);
  const { database } = context;
  return runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    checkOrderCancellable(database, order);
    const refundDeposit = refundMethod !== null;
    const deposit =
      refundDeposit && order.deposit_amount > 0 ? ` — kembalikan DP Rp ${groupThousands(order.deposit_amount)}` : '';
    createApprovalRequest(context, {
      ...requestOf(orderId),
      kind: 'ORDER_CANCEL',
      amount: order.estimate_total,
      summary: `Batal order ${order.number}${deposit}: ${reason}`,
      payload: { id: orderId, reason, refundDeposit, refundMethod },
    });
    return 'REQUESTED';
  });
}

const requestOf = (orderId: string) => ({ refType: 'service_order', refId: orderId });

function requireReason(text: string): string {
  const reason = text.trim();
  if (reason.length < 3 || reason.length > 300) throw invalidError('Alasan pembatalan 3–300 karakter', 'reason');
  return reason;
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

function refundDeposit(context: RequestContext, order: ServiceOrder, method: string, now: string): number {
  if (order.deposit_amount <= 0) return 0;
  if (method === 'STORE_CREDIT') throw invalidError('Pilih metode pengembalian DP');
  const note = `Pengembalian DP ${order.number}`;
  const needsShift = 'Buka shift terlebih dahulu untuk mengembalikan DP tunai';
  return payBackFromBalance(context, order, { amount: order.deposit_amount, method, note, needsShift }, now);
}
