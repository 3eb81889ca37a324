import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { type ApprovalSummary, billableServiceOrderLines } from './bill/billable-lines.ts';
import { isAwaitingApproval, latestApprovalsByLine, serviceOrderApprovals } from './line-approvals.ts';
import { getVisibleOrder, requireChangeableOrder } from './order-guards.ts';
import { isWorkshopKind } from './order-kinds.ts';
import { addServiceOrderEvent, type OrderLine, type ServiceOrder, serviceOrderLines } from './order-records.ts';

/**
 * Notes with what an order is ready: what the customer had agreed to is done, as far as this phone had heard. Of the rest of
 * the bill nothing is, such as a part that is still on its way.
 */
export function noteReadyWork(database: AppDatabase, order: Pick<ServiceOrder, 'id' | 'kind'>): void {
  if (!isWorkshopKind(order.kind)) return;
  const latest = latestApprovalsByLine(serviceOrderApprovals(database, order.id));
  for (const line of billableServiceOrderLines(database, order).lines) {
    const isLeft = isOnItsWay(line) || isAwaitingApproval(order.kind, line, latest);
    noteDone(database, line, isLeft ? (line.done_milli ?? 0) : line.qty_milli);
  }
}

/** Where an earlier version has said that the order is ready, nobody noted with what: by all that is known, with its bill. */
export function recallReadyWork(database: AppDatabase, order: ServiceOrder): void {
  const wasReady = order.status === 'READY' || order.ready_at !== null;
  if (wasReady && !serviceOrderLines(database, order.id).some(wasReadyWith)) noteReadyWork(database, order);
}

const noteDone = (database: AppDatabase, { id }: OrderLine, done_milli: number): void =>
  updateWhere(database, 'service_order_lines', { done_milli }, 'id = ?', [id]);

/** The line was on the bill when the order was ready, also when its work was taken up again since. */
export const wasReadyWith = ({ done_milli }: OrderLine): boolean => done_milli !== null;

/** Who wants two where one was done hasn't got the second yet. */
const isDone = ({ done_milli, qty_milli }: OrderLine): boolean => (done_milli ?? 0) >= qty_milli;

/** Whoever hands the vehicle over is asked for it apart: nobody can fit what isn't there. */
const isOnItsWay = ({ special_order, part_arrived_at }: OrderLine): boolean =>
  special_order === 1 && part_arrived_at === null;

const isToDo = (line: OrderLine): boolean => !isDone(line) && !isOnItsWay(line);

/**
 * What is on the bill and came after everything else was done: added, or agreed to, when the order stood ready, or on a phone
 * that hadn't heard of that. Nobody may have done it. Where an earlier version said that the order is ready, nothing is known.
 */
export const newWorkAmong = (lines: readonly OrderLine[], { billed }: ApprovalSummary): OrderLine[] =>
  lines.some(({ done_milli }) => done_milli) ? lines.filter((line) => isToDo(line) && billed.includes(line.id)) : [];

/** Whoever notes that a customer agrees to these says whether they are still to be done: everything else is. */
export const undoneWhenReady = ({ status }: Pick<ServiceOrder, 'status'>, lines: readonly OrderLine[]): OrderLine[] =>
  status === 'READY' ? lines.filter(isToDo) : [];

export interface NewWork {
  id: string;
  description: string;
}

/** Of what somebody has to say whether it is still to be done, before the order is handed over. */
export function loadNewWork(context: RequestContext, orderId: string): NewWork[] {
  const { database } = context;
  const order = getVisibleOrder(context, orderId);
  if (order.status !== 'READY') return [];
  const { lines, summary } = billableServiceOrderLines(database, order);
  return newWorkAmong(lines, summary).map(({ id, description }) => ({ id, description }));
}

/** Of these, what came after everything else was done is done, too. Gives what that was. */
export function markLaterWorkDone(database: AppDatabase, order: ServiceOrder, lineIds: readonly string[]): OrderLine[] {
  recallReadyWork(database, order);
  const lines = serviceOrderLines(database, order.id).filter(({ id }) => lineIds.includes(id));
  const undone = undoneWhenReady(order, lines);
  for (const line of undone) noteDone(database, line, line.qty_milli);
  return undone;
}

/** Somebody says that work which came later is done, too: a mirror was handed over the counter. */
export function noteWorkDone(context: RequestContext, orderId: string, lineIds: readonly string[]): void {
  const { database } = context;
  runInTransaction(database, () => {
    const order = getVisibleOrder(context, orderId);
    requireChangeableOrder(context, order);
    const done = markLaterWorkDone(database, order, lineIds);
    if (done.length === 0) return;
    const names = done.map(({ description }) => description).join(', ');
    addServiceOrderEvent(context, orderId, { at: nowIso(), note: `Sudah dikerjakan: ${names}` });
  });
}
