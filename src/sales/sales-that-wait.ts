/*
 * Collects what waits for the signed-in user: requests to void a sale, and sales whose payment has
 * yet to be checked. Both come from selectWaiting, which leaves the choice of sales to the filter
 * of the transaction list. A user without the needed permissions gets an empty list and 0, not an
 * error.
 */
import { hasPermission } from '../core/access.ts';
import { hasTable } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import { matchingSales, type WaitingFor } from './transaction-list.ts';
import { mostThatWait } from './transaction-text.ts';

/** The sales for which somebody waits for the signed-in user. */
export interface SalesThatWait {
  /** The newest first. */
  voidRequests: RequestedVoid[];
  /** How many have money that nobody has seen arrive. */
  toCheckCount: number;
}

interface RequestedVoid {
  id: string;
  number: string;
  requestedBy: string | null;
}

export function salesThatWait(context: RequestContext): SalesThatWait {
  const mayAnswer = (right: 'sales.void' | 'payments.verify') =>
    hasPermission(context, 'sales.view') && hasPermission(context, right);
  // The table is looked for first, because the query names it and would fail without it.
  return {
    voidRequests:
      hasTable(context.database, 'approval_requests') && mayAnswer('sales.void')
        ? selectWaiting(
            context,
            'ANSWER',
            `s.id, s.number, (SELECT u.name FROM approval_requests r JOIN users u ON u.id = r.requested_by
             WHERE r.status = 'PENDING' AND r.ref_type = 'sale' AND r.ref_id = s.id
             ORDER BY r.created_at DESC LIMIT 1) AS requestedBy`,
          )
        : [],
    toCheckCount: mayAnswer('payments.verify') ? selectWaiting(context, 'MONEY', 's.id').length : 0,
  };
}

function selectWaiting<Found extends object>(
  context: RequestContext,
  waitingFor: WaitingFor,
  columns: string,
): Found[] {
  // Both uses share the limit, so toCheckCount can't go above mostThatWait, however many sales
  // wait.
  const { sql, params } = matchingSales(context, { period: waitingFor, search: '', branch: 'ALL' });
  return context.database.selectAll(`SELECT ${columns} FROM sales s WHERE ${sql} ORDER BY s.at DESC LIMIT ?`, [
    ...params,
    mostThatWait,
  ]);
}
