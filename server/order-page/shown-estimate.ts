import { createHash } from 'node:crypto';
import { splitLinesByApproval } from '../../src/service_orders/bill/billable-lines.ts';
import { linesToAsk } from '../../src/service_orders/lines-to-ask.ts';
import { pricingBlockerMessage } from '../../src/service_orders/order-guards.ts';
import type { FoundOrder } from './find-order.ts';

type Line = FoundOrder['lines'][number];

/** What the customer is asked, and what was settled before. */
export interface ShownEstimate {
  /** Wait for the customer's answer. */
  asked: Line[];
  settled: (Line & { state: 'agreed' | 'declined' | 'unpriced' })[];
  /** What is to be paid for a vehicle that stands ready isn't known before all of it is decided. */
  hasBill: boolean;
  /** Stands for exactly these questions: another price makes another mark. */
  mark: string;
}

/** Names each question, so that whoever answers late is known to have seen it. */
export const markOf = ({ id, description, qty_milli, unit_price }: Line): string =>
  createHash('sha256')
    .update(JSON.stringify([id, description, qty_milli, unit_price]))
    .digest('hex')
    .slice(0, 16);

/** The lines about which a mark asks; none when one of them has changed or is gone. */
export function linesOfMark(lines: readonly Line[], mark: string): Line[] {
  const questions = new Set(mark.split('_'));
  const asked = lines.filter((line) => questions.has(markOf(line)));
  return asked.length === questions.size ? asked : [];
}

export function shownEstimate({ order, lines, approvals }: FoundOrder): ShownEstimate {
  const summary = splitLinesByApproval(order.kind, lines, approvals);
  const { billed, unpriced } = summary;
  const asked = linesToAsk(order, lines, approvals);
  const settled = lines.filter((line) => !asked.includes(line));
  return {
    asked,
    settled: settled.map((line) => ({
      ...line,
      state: billed.includes(line.id) ? 'agreed' : unpriced.includes(line.id) ? 'unpriced' : 'declined',
    })),
    hasBill: order.status !== 'READY' || (asked.length === 0 && pricingBlockerMessage(summary) === null),
    mark: asked.map(markOf).join('_'),
  };
}
