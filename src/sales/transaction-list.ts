import { isGivenBackSql, isToCheck } from '../cash/money-given-back.ts';
import { isVoidRequestedSql } from '../cash/waiting-voids.ts';
import { branchScopeFor, liveAllowedLocationIds, locationFilterSql } from '../core/access.ts';
import { hasTable } from '../core/database/rows.ts';
import { allOf, type SqlPart } from '../core/database/sql-part.ts';
import { type PeriodSelection, periodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';

export interface TransactionSearch {
  /** Or those of all days that wait for something. */
  period: PeriodSelection | WaitingFor;
  /** Part of a receipt number or of a customer's name. */
  search: string;
  /** As `BranchFilter` gives it. */
  branch: string | null;
  /** How many sales the screen wants by now. */
  limit: number;
}

/** Somebody to see its money arrive, or the owner's answer to who wants it voided. */
export type WaitingFor = 'MONEY' | 'ANSWER';

/** A sale as a line of the list. */
export interface TransactionRow {
  id: string;
  number: string;
  at: string;
  isVoided: boolean;
  grandTotal: number;
  refundedTotal: number;
  /** The customer's, or else that of who sold. */
  name: string | null;
  /** Of each payment. */
  methods: string[];
  /** A payment still waits for somebody to see it arrive, or didn't match. */
  needsCheck: boolean;
  /** Somebody waits for the owner to void it. */
  isVoidRequested: boolean;
}

export interface TransactionList extends TransactionTotals {
  transactions: TransactionRow[];
}

/** Of all sales that were found, however many of them the list has by now. */
interface TransactionTotals {
  count: number;
  /** Without the voided ones. */
  total: number;
  refundedTotal: number;
}

/** The sales that were asked for, the newest first. */
export function loadTransactions(context: RequestContext, wanted: TransactionSearch): TransactionList {
  const { database } = context;
  const { sql, params } = matchingSales(context, wanted);
  const totals = database.selectOne<TransactionTotals>(
    `SELECT count(*) AS count, total(grand_total) FILTER (WHERE status <> 'VOIDED') AS total,
       total(refunded_total) FILTER (WHERE status <> 'VOIDED') AS refundedTotal
     FROM sales s WHERE ${sql}`,
    params,
  ) as TransactionTotals;
  const rows = database.selectAll<StoredTransaction>(
    `SELECT s.id, s.number, s.at, s.status = 'VOIDED' AS isVoided, s.grand_total AS grandTotal,
       s.refunded_total AS refundedTotal, coalesce(c.name, u.name) AS name,
       (SELECT group_concat(method) FROM payments WHERE sale_id = s.id) AS methods,
       s.status <> 'VOIDED' AND EXISTS (SELECT 1 FROM payments WHERE sale_id = s.id AND ${isToCheck})
         AND NOT ${isGivenBackSql} AS needsCheck,
       ${hasTable(database, 'approval_requests') ? isVoidRequestedSql : 'false'} AS isVoidRequested
     FROM sales s LEFT JOIN users u ON u.id = s.user_id LEFT JOIN customers c ON c.id = s.customer_id
     WHERE ${sql} ORDER BY s.at DESC, s.rowid DESC LIMIT ?`,
    // With the last match found, there is no need to look through the rest of the period.
    [...params, Math.min(wanted.limit, totals.count)],
  );
  const transactions = rows.map((row) => ({ ...row, methods: row.methods?.split(',') ?? [] }));
  return { transactions, ...totals };
}

/** SQLite gives several methods as one text. */
type StoredTransaction = Omit<TransactionRow, 'methods'> & { methods: string | null };

/** The few that wait are found by what they wait for, however many there are besides. */
const waitingSales: Record<WaitingFor, string> = {
  MONEY: `s.status <> 'VOIDED' AND s.id IN (SELECT sale_id FROM payments WHERE ${isToCheck}) AND NOT ${isGivenBackSql}`,
  ANSWER: `s.id IN (SELECT ref_id FROM approval_requests WHERE status = 'PENDING' AND ref_type = 'sale')
    AND ${isVoidRequestedSql}`,
};

/** The condition on the sales "s". */
export function matchingSales(
  context: RequestContext,
  { period, search, branch }: Omit<TransactionSearch, 'limit'>,
): SqlPart {
  const { database, session } = context;
  const text = search.trim();
  const isFound = '(s.number LIKE ? OR s.customer_id IN (SELECT id FROM customers WHERE name LIKE ?))';
  const scopes = [liveAllowedLocationIds(database, session.userId), branchScopeFor(context, branch)];
  return allOf(
    typeof period === 'string'
      ? { sql: waitingSales[period], params: [] }
      : { sql: 's.at >= ? AND s.at <= ?', params: periodTimes(period) },
    text === '' ? null : { sql: isFound, params: [`%${text}%`, `%${text}%`] },
    // The plus keeps SQLite on the index of the times, which has the sales in the order of the list.
    ...scopes.map((scope) => locationFilterSql('+s.location_id', scope)),
  );
}
