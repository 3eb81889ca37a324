import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { changeServiceOrderStatus, type StatusChangeOutcome } from '../service_orders/change-status.ts';
import { allAnswers } from '../service_orders/line-approvals.ts';
import { linesToAsk } from '../service_orders/lines-to-ask.ts';
import { pricingBlockerMessage, requireCashierRight, requireChangeableOrder } from '../service_orders/order-guards.ts';
import { getServiceOrderRow, serviceOrderLines } from '../service_orders/order-records.ts';
import { type AnswerChannel, recordLineDecisions, requireApprovableKind } from './estimates/line-decisions.ts';

/** Notes that the customer agrees to everything that was asked, so that work can begin. Gives what `recordLineDecisions` does. */
export function approveEstimate(
  context: RequestContext,
  orderId: string,
  channel: AnswerChannel = 'IN_STORE',
  isDone = false,
): StatusChangeOutcome | null {
  const { database } = context;
  requireCashierRight(context, 'Menyetujui estimasi atas nama pelanggan');
  return runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    requireChangeableOrder(context, order);
    requireApprovableKind(order);
    const { summary } = billableServiceOrderLines(database, order);
    const blocker = pricingBlockerMessage({ ...summary, pending: [] });
    if (blocker !== null) throw invalidError(blocker);
    if (order.status === 'RECEIVED') changeServiceOrderStatus(context, orderId, 'ESTIMATE');
    const awaiting = linesToAsk(order, serviceOrderLines(database, orderId), allAnswers(database, [orderId]));
    const agreed = awaiting.map(({ id }) => ({ lineId: id, decision: 'APPROVED' }) as const);
    const outcome = agreed.length > 0 ? recordLineDecisions(context, orderId, agreed, channel, { isDone }) : null;
    if (getServiceOrderRow(database, orderId).status === 'ESTIMATE') {
      changeServiceOrderStatus(context, orderId, 'APPROVED');
    }
    return outcome;
  });
}
