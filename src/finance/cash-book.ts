import type { MoneyDirection } from '../cash/account-transactions.ts';
import { branchScopeFor, type LocationScope, locationFilterSql } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { allOf, type SqlPart } from '../core/database/sql-part.ts';
import { type PeriodSelection, type PeriodTimes, periodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import { loadExpenses } from './expense-list.ts';
import { salesSummary } from './sales-summary.ts';

export interface CashBookSearch {
  period: PeriodSelection;
  /** As `BranchFilter` gives it. */
  branch: string | null;
  accountId: string | null;
  userId: string | null;
  direction: MoneyDirection | null;
  order: 'NEWEST' | 'LARGEST';
}

/** Money that came to an account or left it. */
export interface CashBookRow {
  id: string;
  at: string;
  direction: MoneyDirection;
  amount: number;
  category: string;
  refType: string | null;
  note: string | null;
  accountName: string;
  userName: string | null;
}

/** What the store moves between its own accounts is neither in nor out, but it counts. */
interface MovedMoney {
  inTotal: number;
  outTotal: number;
  count: number;
}

interface CashBookUserTotal extends MovedMoney {
  /** Null for what the app booked by itself. */
  userId: string | null;
  name: string | null;
}

/** How the business did in the period, whatever else the book is narrowed to. */
interface Results {
  revenue: number;
  /** The part of the revenue that belongs to the tax office, where prices contain it. */
  includedTax: number;
  expenseTotal: number;
  /** What the owner took for private use. */
  priveTotal: number;
  /** Only there it counts what members got for their points: no outlet has given it alone. */
  isWholeShop: boolean;
  /** What the store gave as credit: on top when customers paid in credit, and for points. */
  bonusTotal: number;
  /** What is left of the revenue. The goods that were sold have to be paid from it, too. */
  netProfit: number;
}

export interface CashBook extends MovedMoney, Results {
  /** The first of all entries that were found; the totals are those of all. */
  rows: CashBookRow[];
  byUser: CashBookUserTotal[];
}

/** With as many entries as are asked for, or with all. */
export function cashBook(context: RequestContext, wanted: CashBookSearch, mostRows: number | null = null): CashBook {
  const { database } = context;
  const scope = branchScopeFor(context, wanted.branch);
  const entries = matchingEntries(wanted, scope);
  const byUser = totalsByUser(database, entries);
  const totalOf = (total: keyof MovedMoney) => sumOf(byUser.map((user) => user[total]));
  return {
    rows: listEntries(database, entries, wanted.order, mostRows),
    inTotal: totalOf('inTotal'),
    outTotal: totalOf('outTotal'),
    count: totalOf('count'),
    byUser,
    ...resultsOf(context, wanted, scope),
  };
}

/**
 * What happened at an outlet counts there, wherever the money lies. Entries of earlier versions don't name it: they belong
 * to the outlet of their account, or of what they were for.
 */
export const outletOfEntry = `coalesce(t.location_id, a.location_id, CASE
  WHEN t.ref_type IN ('sale', 'sale_void') THEN (SELECT location_id FROM sales WHERE id = t.ref_id)
  WHEN t.ref_type = 'refund' THEN
    (SELECT s.location_id FROM refunds r JOIN sales s ON s.id = r.sale_id WHERE r.id = t.ref_id)
  WHEN t.ref_type IN ('expense', 'expense_void') THEN (SELECT location_id FROM expenses WHERE id = t.ref_id)
  WHEN t.ref_type = 'service_order' THEN (SELECT location_id FROM service_orders WHERE id = t.ref_id)
  WHEN t.ref_type = 'goods_receipt' THEN (SELECT location_id FROM goods_receipts WHERE id = t.ref_id) END)`;

const entriesOfPeriod = (period: PeriodSelection, scope: LocationScope): SqlPart =>
  allOf({ sql: 't.at >= ? AND t.at <= ?', params: periodTimes(period) }, locationFilterSql(outletOfEntry, scope));

/** The condition on the entries "t" and their accounts "a". */
const matchingEntries = (wanted: CashBookSearch, scope: LocationScope): SqlPart =>
  allOf(
    entriesOfPeriod(wanted.period, scope),
    isWanted('t.account_id', wanted.accountId),
    isWanted('t.user_id', wanted.userId),
    isWanted('t.direction', wanted.direction),
  );

const isWanted = (column: string, value: string | null): SqlPart | null =>
  value === null ? null : { sql: `${column} = ?`, params: [value] };

export const entriesWithAccounts = 'account_transactions t JOIN cash_accounts a ON a.id = t.account_id';

const listEntries = (
  database: AppDatabase,
  { sql, params }: SqlPart,
  order: CashBookSearch['order'],
  mostRows: number | null,
): CashBookRow[] =>
  database.selectAll(
    `SELECT t.id, t.at, t.direction, t.amount, t.category, t.ref_type AS refType, t.note, a.name AS accountName,
       u.name AS userName
     FROM ${entriesWithAccounts} LEFT JOIN users u ON u.id = t.user_id
     WHERE ${sql} ORDER BY ${order === 'LARGEST' ? 't.amount DESC, ' : ''}t.at DESC, t.id LIMIT ?`,
    [...params, mostRows ?? -1],
  );

const totalsByUser = (database: AppDatabase, { sql, params }: SqlPart): CashBookUserTotal[] =>
  database.selectAll(
    `SELECT t.user_id AS userId, u.name,
       total(t.amount) FILTER (WHERE t.direction = 'IN' AND t.category <> 'TRANSFER') AS inTotal,
       total(t.amount) FILTER (WHERE t.direction = 'OUT' AND t.category <> 'TRANSFER') AS outTotal, count(*) AS count
     FROM ${entriesWithAccounts} LEFT JOIN users u ON u.id = t.user_id
     WHERE ${sql} GROUP BY t.user_id ORDER BY inTotal DESC, u.name`,
    params,
  );

function resultsOf(context: RequestContext, { period, branch }: CashBookSearch, scope: LocationScope): Results {
  const outlet = typeof scope === 'string' ? scope : null;
  const { netAfterRefunds: revenue, includedTax } = salesSummary(context, periodTimes(period), outlet);
  const { total: expenseTotal, priveTotal } = loadExpenses(context, { period, branch, limit: 0 });
  const isWholeShop = scope === null;
  const bonusTotal =
    topUpBonuses(context.database, entriesOfPeriod(period, scope)) +
    (isWholeShop ? creditForPoints(context.database, periodTimes(period)) : 0);
  const netProfit = revenue - includedTax - expenseTotal - bonusTotal;
  return { revenue, includedTax, expenseTotal, priveTotal, isWholeShop, bonusTotal, netProfit };
}

/** Of the top-ups among the entries. */
const topUpBonuses = (database: AppDatabase, { sql, params }: SqlPart): number =>
  (
    database.selectOne<{ total: number }>(
      `SELECT total(amount) AS total FROM customer_credits
       WHERE kind = 'BONUS' AND ref_type = 'customer_credit' AND ref_id IN (
         SELECT t.ref_id FROM ${entriesWithAccounts} WHERE t.ref_type = 'customer_credit' AND ${sql})`,
      params,
    ) as { total: number }
  ).total;

const creditForPoints = (database: AppDatabase, times: PeriodTimes): number =>
  (
    database.selectOne<{ total: number }>(
      "SELECT total(amount) AS total FROM customer_credits WHERE ref_type = 'loyalty_redeem' AND at >= ? AND at <= ?",
      [...times],
    ) as { total: number }
  ).total;
