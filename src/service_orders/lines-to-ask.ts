import { isClosed } from '../core/order-statuses.ts';
import { isOnItsWay, newWorkAmong, recalledLines, wasReadyWith } from './done-work.ts';
import { isApprovableLine, type LineApproval, latestApprovalsByLine } from './line-approvals.ts';
import type { OrderLine, ServiceOrder } from './order-records.ts';

type AnyOrder = Pick<ServiceOrder, 'kind' | 'status'>;

/**
 * The lines about which the customer is asked. It takes all answers of the order, and all of its lines. Who was never asked,
 * and is told to fetch the vehicle, can't refuse any more what is done and on the bill: until somebody adds work, as from the
 * first answer on each line needs its own.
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
  return lines.filter((line) => isPriced(line) && !latest.has(line.id));
}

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
