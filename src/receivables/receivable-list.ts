import { branchScopeFor, liveAllowedLocationIds, locationFilterSql } from '../core/access.ts';
import { allOf, type SqlPart } from '../core/database/sql-part.ts';
import type { DebtTab } from '../core/debts.ts';
import { todayIsoDate } from '../core/due-dates.ts';
import { searchedPhoneSql, searchPhoneDigits } from '../core/phone.ts';
import type { RequestContext } from '../core/request-context.ts';
import { mergedCustomerIds } from '../customers/merged-customers.ts';
import { listBranchChoices } from '../store/branch-choices.ts';
import { pendingDebtLinkRequests } from './debt-book/link-requests.ts';
import { outletOfReceivable, type ReceivableRow, selectReceivables } from './receivable-rows.ts';

export interface ReceivableSearch {
  tab: DebtTab;
  /** Part of a receivable's number, or of its customer's name or telephone number. */
  search: string;
  /** Whose debts alone are wanted. */
  customerId?: string;
  /** As `BranchFilter` gives it. */
  branch: string | null;
  /** How many receivables the screen wants by now. */
  limit: number;
}

/** Of all that is owed to the outlets that are looked at, or by one customer, whatever else the list is searched for. */
interface ReceivableTotals {
  totalOutstanding: number;
  overdueOutstanding: number;
  openCount: number;
}

export interface ReceivableList extends ReceivableTotals {
  receivables: ReceivableRow[];
  /** What the one customer still owes to outlets that aren't looked at; 0 where everybody is listed. */
  owedElsewhere: number;
  /** Whether the user has to tell outlets apart. */
  seesSeveralOutlets: boolean;
  /** How much debtors have sent that waits for a decision. */
  linkRequestCount: number;
}

/** What customers owe, the earliest due first, and then what they no longer do. */
export function listReceivables(context: RequestContext, wanted: ReceivableSearch): ReceivableList {
  const { database } = context;
  const { tab, customerId, branch, limit } = wanted;
  const search = wanted.search.trim();
  // Who searches for somebody looks everywhere, unless an outlet was chosen.
  const isLookingFor = search !== '' || customerId !== undefined;
  const theirs = customerId === undefined ? null : ofCustomer(mergedCustomerIds(database, customerId));
  const scope = allOf(outletCondition(context, branch ?? (isLookingFor ? 'ALL' : null)), theirs);
  const { sql, params } = allOf(
    scope,
    tab === 'ALL' ? null : { sql: 'r.status = ?', params: [tab === 'PAID' ? 'PAID' : 'OPEN'] },
    tab === 'OVERDUE' ? { sql: 'substr(r.due_date, 1, 10) < ?', params: [todayIsoDate()] } : null,
    search === '' ? null : matching(search),
  );
  const totals = receivableTotals(context, scope);
  return {
    // They are found with as few tables as the search needs; what the list shows besides is looked up for them alone.
    receivables: selectReceivables(
      context,
      `r.rowid IN (
         SELECT r.rowid FROM receivables r LEFT JOIN customers c ON c.id = r.customer_id
           LEFT JOIN sales s ON s.id = r.sale_id
         WHERE ${sql} ORDER BY ${byUrgency} LIMIT ?
       ) ORDER BY ${byUrgency}`,
      [...params, limit],
    ),
    seesSeveralOutlets: listBranchChoices(context).length > 0,
    linkRequestCount: pendingDebtLinkRequests(context).length,
    owedElsewhere: theirs ? receivableTotals(context, theirs).totalOutstanding - totals.totalOutstanding : 0,
    ...totals,
  };
}

const byUrgency = "r.status <> 'OPEN', coalesce(r.due_date, '9999'), r.at DESC";

const ofCustomer = (ids: readonly string[]): SqlPart => ({
  sql: 'r.customer_id IN (SELECT value FROM json_each(?))',
  params: [JSON.stringify(ids)],
});

function matching(search: string): SqlPart {
  const text = `%${search}%`;
  const numbers = searchPhoneDigits(search).map((digits) => `%${digits}%`);
  // To take a number apart costs more than all else, so it is done only for who searches by one.
  const byNumber = numbers.map(() => `OR ${searchedPhoneSql} LIKE ?`).join(' ');
  return {
    sql: `(r.number LIKE ? OR c.name LIKE ? OR c.phone LIKE ? ${byNumber})`,
    params: [text, text, text, ...numbers],
  };
}

function outletCondition(context: RequestContext, branch: string | null): SqlPart {
  const { database, session } = context;
  return allOf(
    { sql: '1', params: [] },
    // This device may stand in an outlet that its user has nothing to do with.
    locationFilterSql(outletOfReceivable, liveAllowedLocationIds(database, session.userId)),
    locationFilterSql(outletOfReceivable, branchScopeFor(context, branch)),
  );
}

const receivableTotals = ({ database }: RequestContext, { sql, params }: SqlPart): ReceivableTotals =>
  database.selectOne(
    `SELECT count(*) AS openCount, coalesce(sum(r.amount - r.paid_amount), 0) AS totalOutstanding,
       coalesce(sum(r.amount - r.paid_amount) FILTER (WHERE substr(r.due_date, 1, 10) < ?), 0) AS overdueOutstanding
     FROM receivables r LEFT JOIN sales s ON s.id = r.sale_id WHERE r.status = 'OPEN' AND ${sql}`,
    [todayIsoDate(), ...params],
  ) as ReceivableTotals;
