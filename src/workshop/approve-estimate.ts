import { writeAuditLog } from '../core/audit.ts';
import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { billableServiceOrderLines } from '../service_orders/billable-lines.ts';
import { changeServiceOrderStatus } from '../service_orders/change-status.ts';
import { isAwaitingApproval, latestApprovalsByLine, serviceOrderApprovals } from '../service_orders/line-approvals.ts';
import { workshopDetails } from '../service_orders/order-details.ts';
import { pricingBlockerMessage, requireCashierRight, requireChangeableOrder } from '../service_orders/order-guards.ts';
import {
  addServiceOrderEvent,
  getServiceOrderRow,
  type ServiceOrder,
  serviceOrderLines,
} from '../service_orders/order-records.ts';

/** Notes that the customer stands at the counter and agrees to everything that was asked, so that work can begin. */
export function approveEstimate(context: RequestContext, orderId: string): void {
  const { database } = context;
  requireCashierRight(context, 'Menyetujui estimasi atas nama pelanggan');
  runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    requireChangeableOrder(context, order);
    if (order.kind !== 'WORKSHOP') throw invalidError('Persetujuan per item hanya untuk order bengkel');
    const { summary } = billableServiceOrderLines(database, order);
    const blocker = pricingBlockerMessage({ ...summary, pending: [] });
    if (blocker !== null) throw invalidError(blocker);
    if (order.status === 'RECEIVED') changeServiceOrderStatus(context, orderId, 'ESTIMATE');
    approveAwaitingLines(context, order);
    if (getServiceOrderRow(database, orderId).status === 'ESTIMATE') {
      changeServiceOrderStatus(context, orderId, 'APPROVED');
    }
  });
}

function approveAwaitingLines(context: RequestContext, order: ServiceOrder): void {
  const { database, session } = context;
  const latest = latestApprovalsByLine(serviceOrderApprovals(database, order.id));
  const awaiting = serviceOrderLines(database, order.id).filter((line) => isAwaitingApproval(order.kind, line, latest));
  if (awaiting.length === 0) return;
  const now = nowIso();
  const { estimateRev } = workshopDetails(order);
  const answer = { decision: 'APPROVED', channel: 'IN_STORE' } as const;
  for (const { id } of awaiting) {
    insertRow(database, 'service_order_approvals', {
      id: uuidV7(),
      order_id: order.id,
      line_id: id,
      ...answer,
      estimate_rev: estimateRev,
      decided_by_user_id: session.userId,
      at: now,
      created_at: now,
      updated_at: now,
    });
  }
  const note = `Keputusan pelanggan (di tempat): ${awaiting.length} setuju, 0 tolak`;
  addServiceOrderEvent(context, order.id, { at: now, note });
  writeAuditLog(database, session.userId, 'APPROVAL', 'service_orders', {
    entityId: order.id,
    after: {
      channel: answer.channel,
      decisions: awaiting.map(({ id }) => ({ lineId: id, decision: answer.decision })),
      estimateRev,
    },
  });
}
