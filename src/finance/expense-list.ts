import { branchScopeFor, locationFilterSql } from '../core/access.ts';
import { allOf, type SqlPart } from '../core/database/sql-part.ts';
import { currentLocationOrNull, hasMultipleStores } from '../core/outlets.ts';
import { type PeriodSelection, periodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { receiptUrl } from './expense-receipts.ts';

export interface ExpenseSearch {
  period: PeriodSelection;
  /** As `BranchFilter` gives it. */
  branch: string | null;
  /** How many expenses the screen wants by now. */
  limit: number;
}

export interface ExpenseRow {
  id: string;
  number: string;
  at: string;
  category: string;
  amount: number;
  payee: string | null;
  note: string | null;
  photoUrl: string | null;
  isPrive: boolean;
  isVoided: boolean;
  accountName: string;
  userName: string | null;
  branchName: string | null;
}

export interface ExpenseList {
  /** A screen shows this list until that of another period is there. */
  period: PeriodSelection;
  expenses: ExpenseRow[];
  /** Of all that were found, without the voided ones. */
  total: number;
  priveTotal: number;
  /** The outlet of this device, where new expenses belong, while the list shows others too. */
  outletOfNew: string | null;
}

/** The expenses of a period, the newest first. */
export function loadExpenses(context: RequestContext, wanted: ExpenseSearch): ExpenseList {
  const { database } = context;
  const { sql, params } = matchingExpenses(context, wanted);
  const totals = database.selectOne<Pick<ExpenseList, 'total' | 'priveTotal'>>(
    `SELECT total(e.amount) FILTER (WHERE e.prive = 0) AS total, total(e.amount) FILTER (WHERE e.prive = 1) AS priveTotal
     FROM expenses e WHERE e.voided_at IS NULL AND ${sql}`,
    params,
  ) as Pick<ExpenseList, 'total' | 'priveTotal'>;
  const expenses = database.selectAll<ExpenseRow>(
    `SELECT e.id, e.number, e.at, e.category, e.amount, e.payee, e.note, ${receiptUrl} AS photoUrl, e.prive AS isPrive,
       e.voided_at IS NOT NULL AS isVoided, a.name AS accountName, u.name AS userName, l.name AS branchName
     FROM expenses e JOIN cash_accounts a ON a.id = e.account_id LEFT JOIN users u ON u.id = e.user_id
       LEFT JOIN locations l ON l.id = ${outletOfExpense}
     WHERE ${sql} ORDER BY e.at DESC, e.number DESC LIMIT ?`,
    [...params, wanted.limit],
  );
  const here = currentLocationOrNull(database);
  const showsOthers = hasMultipleStores(database) && wanted.branch !== null && wanted.branch !== here?.id;
  return { period: wanted.period, expenses, ...totals, outletOfNew: showsOthers ? (here?.name ?? '-') : null };
}

/** Of an expense "e". One without an outlet belongs to the main one. */
export const outletOfExpense = 'coalesce(e.location_id, (SELECT id FROM locations WHERE is_default = 1))';

const matchingExpenses = (context: RequestContext, { period, branch }: ExpenseSearch): SqlPart =>
  allOf(
    { sql: 'e.at >= ? AND e.at <= ?', params: periodTimes(period) },
    locationFilterSql(outletOfExpense, branchScopeFor(context, branch)),
  );
