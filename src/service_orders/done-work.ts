import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { type ApprovalSummary, billableServiceOrderLines } from './billable-lines.ts';
import { isAwaitingApproval, latestApprovalsByLine, serviceOrderApprovals } from './line-approvals.ts';
import { getVisibleOrder, requireChangeableOrder } from './order-guards.ts';
import { isWorkshopKind } from './order-kinds.ts';
import { addServiceOrderEvent, type OrderLine, type ServiceOrder, serviceOrderLines } from './order-records.ts';

type AnyOrder = Pick<ServiceOrder, 'id' | 'kind'>;

/** Whoever says that an order is ready has done all that the customer had agreed to, as far as that phone had heard. */
export function markAgreedWorkDone(database: AppDatabase, order: AnyOrder): void {
  const latest = latestApprovalsByLine(serviceOrderApprovals(database, order.id));
  const { lines } = billableServiceOrderLines(database, order);
  markDone(
    database,
    lines.filter((line) => !isOnItsWay(line) && !isAwaitingApproval(order.kind, line, latest)),
  );
}

/**
 * The same for what came later; gives what wasn't marked yet. Where an earlier version has said that the order is ready,
 * nothing of it was, and all that is billed counts as done.
 */
export function markLaterWorkDone(
  database: AppDatabase,
  order: Pick<ServiceOrder, 'id' | 'kind' | 'status'>,
  lines: readonly OrderLine[],
): OrderLine[] {
  const undone = undoneWhenReady(order, lines);
  const isKnown = undone.length === 0 || serviceOrderLines(database, order.id).some(isDone);
  markDone(database, isKnown ? undone : [...undone, ...billableServiceOrderLines(database, order).lines]);
  return undone;
}

function markDone(database: AppDatabase, lines: readonly OrderLine[]): void {
  const ids = lines.filter((line) => !isDone(line)).map(({ id }) => id);
  if (ids.length === 0) return;
  const those = 'id IN (SELECT value FROM json_each(?))';
  updateWhere(database, 'service_order_lines', { is_done: 1 }, those, [JSON.stringify(ids)]);
}

const isDone = ({ is_done }: OrderLine): boolean => is_done === 1;

/** Whoever hands the vehicle over is asked for it apart: nobody can fit what isn't there. */
const isOnItsWay = ({ special_order, part_arrived_at }: OrderLine): boolean =>
  special_order === 1 && part_arrived_at === null;

/**
 * What is on the bill and came after everything else was done: added, or agreed to, when the order stood ready, or on a phone
 * that hadn't heard of that. Nobody may have done it. Where an earlier version said that the order is ready, no line is marked,
 * and nothing is known.
 */
export const newWorkAmong = (
  { kind }: Pick<ServiceOrder, 'kind'>,
  lines: readonly OrderLine[],
  { billed }: ApprovalSummary,
): OrderLine[] =>
  isWorkshopKind(kind) && lines.some(isDone)
    ? lines.filter((line) => !isDone(line) && !isOnItsWay(line) && billed.includes(line.id))
    : [];

/** Whoever notes that a customer agrees to these says whether they are still to be done: everything else is. */
export const undoneWhenReady = ({ status }: Pick<ServiceOrder, 'status'>, lines: readonly OrderLine[]): OrderLine[] =>
  status === 'READY' ? lines.filter((line) => !isDone(line) && !isOnItsWay(line)) : [];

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
  return newWorkAmong(order, lines, summary).map(({ id, description }) => ({ id, description }));
}

/** Somebody says that work which came later is done, too: a mirror was handed over the counter. */
export function noteWorkDone(context: RequestContext, orderId: string, lineIds: readonly string[]): void {
  const { database } = context;
  runInTransaction(database, () => {
    const order = getVisibleOrder(context, orderId);
    requireChangeableOrder(context, order);
    const lines = serviceOrderLines(database, orderId).filter(({ id }) => lineIds.includes(id));
    const done = markLaterWorkDone(database, order, lines);
    if (done.length === 0) return;
    const names = done.map(({ description }) => description).join(', ');
    addServiceOrderEvent(context, orderId, { at: nowIso(), note: `Sudah dikerjakan: ${names}` });
  });
}
