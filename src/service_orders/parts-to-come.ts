import { splitLinesByApproval } from './bill/billable-lines.ts';
import { isOnItsWay, wasReadyWith } from './done-work.ts';
import { type LineApproval, latestApprovalsByLine } from './line-approvals.ts';
import type { OrderLine } from './order-records.ts';

/** Parts that were ordered for the customer, who still wants them, and have not come yet. */
export function partsOnTheirWay<Line extends OrderLine>(
  lines: readonly Line[],
  approvals: readonly LineApproval[],
): Line[] {
  const latest = latestApprovalsByLine(approvals);
  return lines.filter((line) => isOnItsWay(line) && latest.get(line.id)?.decision !== 'DECLINED');
}

/** The day on which the last part comes, where that is after the promised one: nobody can keep the promise then. */
export function partAfterPromise(
  promisedDay: string,
  lines: readonly OrderLine[],
  approvals: readonly LineApproval[],
): string | null {
  const days = partsOnTheirWay(lines, approvals).map(({ part_eta }) => part_eta ?? '');
  return (
    days
      .filter((day) => day > promisedDay)
      .toSorted()
      .at(-1) ?? null
  );
}

/** What a customer who can fetch the vehicle will not find on it yet, of what they have agreed to. */
export function partsToComeText(
  kind: string,
  lines: readonly OrderLine[],
  approvals: readonly LineApproval[],
): string | null {
  const { billed } = splitLinesByApproval(kind, lines, approvals);
  const parts = partsOnTheirWay(lines, approvals).filter(({ id }) => billed.includes(id));
  // With version 0.2.8 parts were often fitted without anybody saying that they came.
  if (parts.length === 0 || !lines.some(wasReadyWith)) return null;
  return `Part menyusul: ${parts.map(({ description }) => description).join(', ')}`;
}
