import type { AppDatabase } from '../../core/database/database.ts';
import { groupBy } from '../../core/group-by.ts';
import { allAnswers, isApprovableLine, type LineApproval, latestApprovalsByLine } from '../line-approvals.ts';
import { linesOfOrders, type OrderLine, type ServiceOrder } from '../order-records.ts';

/** The ids of an order's lines by what the customer has to do with them. */
export interface ApprovalSummary {
  billed: string[];
  declined: string[];
  /** The customer has decided about other lines, but not about these. */
  pending: string[];
  /** Findings that wait for a price. */
  unpriced: string[];
}

/**
 * Decides what an order bills. Where the customer was never asked, everything that has a price is agreed; from the first
 * decision on, each priced line of a workshop needs its own.
 */
export function splitLinesByApproval(
  kind: string,
  lines: readonly OrderLine[],
  approvals: readonly LineApproval[],
): ApprovalSummary {
  const latest = latestApprovalsByLine(approvals);
  const summary: ApprovalSummary = { billed: [], declined: [], pending: [], unpriced: [] };
  for (const line of lines) {
    const decision = latest.get(line.id)?.decision;
    if (kind === 'WORKSHOP' && line.needs_price === 1) summary.unpriced.push(line.id);
    else if (decision === 'DECLINED') summary.declined.push(line.id);
    else if (approvals.length > 0 && decision !== 'APPROVED' && isApprovableLine(kind, line))
      summary.pending.push(line.id);
    else summary.billed.push(line.id);
  }
  return summary;
}

export interface BillableLines {
  /** What the order bills. */
  lines: OrderLine[];
  /** All of its lines. */
  summary: ApprovalSummary;
}

type AnyOrder = Pick<ServiceOrder, 'id' | 'kind'>;

export const billableServiceOrderLines = (database: AppDatabase, order: AnyOrder): BillableLines =>
  billableLinesOfOrders(database, [order]).get(order.id) as BillableLines;

/** The same for many orders, by their ids, in two queries. */
export function billableLinesOfOrders(database: AppDatabase, orders: readonly AnyOrder[]): Map<string, BillableLines> {
  const ids = orders.map(({ id }) => id);
  const linesOf = linesOfOrders(database, ids);
  const approvalsOf = groupBy(allAnswers(database, ids), ({ order_id }) => order_id);
  return new Map(
    orders.map(({ id, kind }) => {
      const lines = linesOf.get(id) ?? [];
      const summary = splitLinesByApproval(kind, lines, approvalsOf.get(id) ?? []);
      const billed = new Set(summary.billed);
      return [id, { lines: lines.filter((line) => billed.has(line.id)), summary }];
    }),
  );
}
