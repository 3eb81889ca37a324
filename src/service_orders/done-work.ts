import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { splitLinesByApproval } from './bill/billable-lines.ts';
import { agreedLines, allAnswers, isAskedAgain, type LineApproval } from './line-approvals.ts';
import { moveKeptReminder } from './next-service.ts';
import { getVisibleOrder, requireChangeableOrder } from './order-guards.ts';
import { isWorkshopKind } from './order-kinds.ts';
import { addServiceOrderEvent, type OrderLine, type ServiceOrder, serviceOrderLines } from './order-records.ts';

/**
 * Notes with what an order is ready: what the customer had agreed to is done, as far as this phone had heard. Where nobody was
 * ever asked, that is the whole bill. A part that is still on its way isn't done, and what waits for an answer about its new
 * price is no more than it was: the mechanic may have left it, unless there was nothing else to finish. Of the lines in
 * `leftUndone` somebody has just said so: their customer may have agreed to them meanwhile.
 */
export function noteReadyWork(
  database: AppDatabase,
  order: Pick<ServiceOrder, 'id' | 'kind'>,
  leftUndone: readonly string[],
): void {
  if (!isWorkshopKind(order.kind)) return;
  const lines = serviceOrderLines(database, order.id);
  const answers = allAnswers(database, [order.id]);
  const { billed, pending, declined } = splitLinesByApproval(order.kind, lines, answers);
  const agreed = agreedLines(answers);
  const open = [...pending, ...leftUndone];
  const wanted = lines.filter((line) =>
    open.includes(line.id) ? isAskedAgain(answers, line) : billed.includes(line.id),
  );
  for (const line of wanted) {
    const done = Math.min(agreed.get(line.id)?.qty_milli ?? line.qty_milli, line.qty_milli);
    const isLeft = isOnItsWay(line) || (open.includes(line.id) && billed.length + leftUndone.length > 0);
    noteDone(database, line, isLeft ? Math.min(line.done_milli ?? 0, done) : done);
  }
  if (wanted.length > 0) return;
  // Who wanted nothing of it may agree to something later, which nobody has done then.
  for (const line of lines.filter(({ id }) => declined.includes(id))) noteDone(database, line, line.done_milli ?? 0);
}

/** The lines that were done when the order stood ready at that time, by what its customer had said until then. */
export function doneWhenReady(
  kind: string,
  lines: readonly OrderLine[],
  answers: readonly LineApproval[],
  readyAt: string,
): string[] {
  const stoodThen = answers
    .filter(({ at }) => at <= readyAt)
    .map((answer) => (answer.deleted_at && answer.deleted_at > readyAt ? { ...answer, deleted_at: null } : answer));
  const there = lines.filter(({ created_at }) => created_at <= readyAt);
  const { billed, pending } = splitLinesByApproval(kind, there, stoodThen);
  return billed.length > 0 ? billed : pending;
}

/** Where an earlier version has said that the order is ready, nobody noted with what: by all that is known, with its bill. */
export function recallReadyWork(database: AppDatabase, order: ServiceOrder): void {
  if (order.status !== 'READY' && order.ready_at === null) return;
  if (!isWorkshopKind(order.kind)) return;
  const lines = serviceOrderLines(database, order.id);
  const known = new Map(lines.map(({ id, done_milli }) => [id, done_milli]));
  const answers = allAnswers(database, [order.id]);
  for (const line of recalledLines(order.kind, lines, answers, order.ready_at)) {
    if (line.done_milli !== known.get(line.id)) noteDone(database, line, Number(line.done_milli));
  }
}

/**
 * The lines with what is done of them, also where an earlier version has said that the order is ready: 0.2.8 noted nothing, and
 * 0.3.0 a 0 for all that nobody had asked the customer about. What was billed then was done, but for parts that were to come.
 */
export function recalledLines(
  kind: string,
  lines: readonly OrderLine[],
  answers: readonly LineApproval[],
  readyAt: string | null = null,
): OrderLine[] {
  const { billed } = splitLinesByApproval(kind, lines, answers);
  const isNoted = lines.some(wasReadyWith);
  const isAnyDone = lines.some(({ done_milli, unit_price }) => done_milli && unit_price > 0);
  const isForgotten = (line: OrderLine) =>
    isNoted
      ? !isAnyDone && line.done_milli === 0 && line.special_order !== 1 && !isAskedAgain(answers, line)
      : readyAt === null || line.created_at <= readyAt;
  return lines.map((line) =>
    billed.includes(line.id) && isForgotten(line)
      ? { ...line, done_milli: isOnItsWay(line) ? 0 : line.qty_milli }
      : line,
  );
}

const noteDone = (database: AppDatabase, { id }: OrderLine, done_milli: number): void =>
  updateWhere(database, 'service_order_lines', { done_milli }, 'id = ?', [id]);

/**
 * The line was on the bill when the order was ready, also when its work was taken up again since. What the server has of a
 * phone with version 0.2.8 lacks the column.
 */
export const wasReadyWith = ({ done_milli }: OrderLine): boolean => typeof done_milli === 'number';

/** Who wants two where one was done hasn't got the second yet. */
export const isDone = ({ done_milli, qty_milli }: OrderLine): boolean => (done_milli ?? 0) >= qty_milli;

/** Whoever hands the vehicle over is asked for it apart: nobody can fit what isn't there. */
export const isOnItsWay = ({ special_order, part_arrived_at }: OrderLine): boolean =>
  special_order === 1 && part_arrived_at === null;

const isToDo = (line: OrderLine): boolean => !isDone(line) && !isOnItsWay(line);

/**
 * What is on the bill, and of what nobody has said that it is done: added, or agreed to, when the order stood ready, or on a
 * phone that hadn't heard of that; and parts that came since. It takes all lines of the order. Where none says anything, an
 * earlier version has finished them, or somebody writes the whole bill at the end.
 */
export function newWorkAmong(kind: string, lines: readonly OrderLine[], answers: readonly LineApproval[]): OrderLine[] {
  const { billed } = splitLinesByApproval(kind, lines, answers);
  return recalledLines(kind, lines, answers).filter((line) => isToDo(line) && billed.includes(line.id));
}

export const newWorkOf = (database: AppDatabase, { id, kind }: ServiceOrder): OrderLine[] =>
  newWorkAmong(kind, serviceOrderLines(database, id), allAnswers(database, [id]));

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
  return newWorkOf(database, order).map(({ id, description }) => ({ id, description }));
}

/** Of these, what came after everything else was done is done, too. Gives what that was. */
export function markLaterWorkDone(database: AppDatabase, order: ServiceOrder, lineIds: readonly string[]): OrderLine[] {
  recallReadyWork(database, order);
  const lines = serviceOrderLines(database, order.id).filter(({ id }) => lineIds.includes(id));
  const undone = undoneWhenReady(order, lines);
  for (const line of undone) noteDone(database, line, line.qty_milli);
  if (undone.length > 0) moveKeptReminder(database, order, nowIso());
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
