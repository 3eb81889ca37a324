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
  const questions = new Map([...lines, ...wholeWork(lines)].map((line) => [markOf(line), line]));
  const asked = mark.split('_').flatMap((question) => questions.get(question) ?? []);
  return asked.length === mark.split('_').length ? asked : [];
}

/** Of both halves, unless one was refused on the page of an earlier version, or returned. */
const sameColumns = ['variant_id', 'description', 'unit_price', 'state', 'warranty_until_date', 'warranty_until_km'];

/**
 * To customers, work that two mechanics share is one: they want all of it or nothing. This puts together what `splitLine` has
 * taken apart, the last half first, as a half may have been shared once more.
 */
export function wholeWork<Shown extends Line>(lines: readonly Shown[]): (Shown & { halves: Shown[] })[] {
  const works = lines.map((line) => ({
    line,
    halves: [line],
    quantity: line.qty_milli,
    what: JSON.stringify(line, sameColumns),
  }));
  for (const half of works.toReversed()) {
    // Its id was made of another's. So was that of what an inspection proposes, but it begins with 0, and is whole.
    const { id } = half.line;
    if (id[14] !== '8' || (id[0] === '0' && half.quantity % 1000 === 0)) continue;
    const isOther = (work: typeof half) =>
      work !== half && work.what === half.what && [0, 1].includes(work.quantity - half.quantity);
    const work = works.find(isOther);
    if (!work) continue;
    work.quantity += half.quantity;
    work.halves.push(...half.halves);
    works.splice(works.indexOf(half), 1);
  }
  return works.map(({ line, quantity, halves }) => ({ ...line, qty_milli: quantity, halves }));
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
    mark: wholeWork(asked).map(markOf).join('_'),
  };
}
