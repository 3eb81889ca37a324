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

/** What a customer who can fetch the vehicle will not find on it yet. */
export function partsToComeText(lines: readonly OrderLine[], approvals: readonly LineApproval[]): string | null {
  // With version 0.2.8 parts were often fitted without anybody saying that they came.
  const parts = lines.some(wasReadyWith) ? partsOnTheirWay(lines, approvals) : [];
  return parts.length === 0 ? null : `Part menyusul: ${parts.map(({ description }) => description).join(', ')}`;
}
