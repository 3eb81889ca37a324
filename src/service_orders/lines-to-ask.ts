import { isClosed } from '../core/order-statuses.ts';
import { isDone, isOnItsWay, newWorkAmong, recalledLines, wasReadyWith } from './done-work.ts';
import { isApprovableLine, type LineApproval, latestApprovalsByLine } from './line-approvals.ts';
import type { OrderLine, ServiceOrder } from './order-records.ts';

type AnyOrder = Pick<ServiceOrder, 'kind' | 'status'>;

/**
 * The lines about which the customer is asked. It takes all answers of the order, and all of its lines. Who was never asked,
 * and is told to fetch the vehicle, is asked nothing until somebody adds work, and then not about what was done by then.
 */
export function linesToAsk<Line extends OrderLine>(
  { kind, status }: AnyOrder,
  lines: readonly Line[],
  answers: readonly LineApproval[],
): Line[] {
  const isPriced = (line: OrderLine) => isApprovableLine(kind, line);
  const isFinished = status === 'READY' && answers.length === 0 && !addedSinceReady(kind, lines).some(isPriced);
  if (isClosed(status) || isFinished) return [];
  const latest = latestApprovalsByLine(answers);
  const done = doneUnasked({ kind, status }, lines, answers).filter(isDone);
  return lines.filter((line) => isPriced(line) && !latest.has(line.id) && !done.some(({ id }) => id === line.id));
}

/** What was done, or some of it, before anybody was asked: no customer can refuse that any more, whatever they say first. */
export function doneUnasked(
  { kind, status }: AnyOrder,
  lines: readonly OrderLine[],
  answers: readonly LineApproval[],
): OrderLine[] {
  if (answers.length > 0) return [];
  const isReady = status === 'READY';
  // Who takes the work up again and adds none may have said too early that it is done.
  if (!isReady && lines.every(isDone)) return [];
  const known = isReady ? recalledLines(kind, lines, answers) : lines;
  return known.filter((line) => Number(line.done_milli) > 0 && isApprovableLine(kind, line) && !isOnItsWay(line));
}

/**
 * The first answer brings this along for each of `doneUnasked`, as later ones would miss it, and it holds for any customer. Who
 * is asked about more of the same, and refuses it, had agreed to what was done.
 */
export const yesToDone = (line: OrderLine, at: string) => ({
  decision: 'APPROVED',
  channel: 'DONE',
  customer_id: null,
  customer_name: null,
  ip_hash: null,
  user_agent: null,
  qty_milli: Math.min(Number(line.done_milli), line.qty_milli),
  deleted_at: isDone(line) ? null : at,
});

/** On an order of which nobody was asked anything: also parts that are on their way, which nobody can fit yet. */
const addedSinceReady = (kind: string, lines: readonly OrderLine[]): OrderLine[] => [
  ...newWorkAmong(kind, lines, []),
  ...recalledLines(kind, lines, []).filter((line) => isOnItsWay(line) && !wasReadyWith(line)),
];

/** Some of it is wanted, and none of it waits for a price or an answer: work can begin without another word. */
export function isAgreed(order: AnyOrder, lines: readonly OrderLine[], answers: readonly LineApproval[]): boolean {
  const latest = latestApprovalsByLine(answers);
  return (
    lines.some(({ id }) => latest.get(id)?.decision !== 'DECLINED') &&
    lines.every(({ needs_price }) => needs_price !== 1) &&
    linesToAsk(order, lines, answers).length === 0
  );
}
