import { createHash } from 'node:crypto';
import { splitLinesByApproval } from '../../src/service_orders/billable-lines.ts';
import { isAwaitingApproval, latestApprovalsByLine } from '../../src/service_orders/line-approvals.ts';
import { isClosed } from '../../src/service_orders/order-statuses.ts';
import type { FoundOrder } from './find-order.ts';

type Line = FoundOrder['lines'][number];

/** What the customer is asked, and what was settled before. */
export interface ShownEstimate {
  /** Wait for the customer's answer. */
  asked: Line[];
  settled: (Line & { state: 'agreed' | 'declined' | 'unpriced' })[];
  /** Stands for exactly these questions: another price makes another mark. */
  mark: string;
}

export function shownEstimate({ order, lines, approvals }: FoundOrder): ShownEstimate {
  const latest = latestApprovalsByLine(approvals);
  const { billed, unpriced } = splitLinesByApproval(order.kind, lines, approvals);
  const asked = isClosed(order.status) ? [] : lines.filter((line) => isAwaitingApproval(order.kind, line, latest));
  const settled = lines.filter((line) => !asked.includes(line));
  const questions = asked.map(({ id, description, qty_milli, unit_price }) => [id, description, qty_milli, unit_price]);
  return {
    asked,
    settled: settled.map((line) => ({
      ...line,
      state: billed.includes(line.id) ? 'agreed' : unpriced.includes(line.id) ? 'unpriced' : 'declined',
    })),
    mark: createHash('sha256').update(JSON.stringify(questions)).digest('hex'),
  };
}
