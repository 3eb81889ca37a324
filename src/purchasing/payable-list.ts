import type { AppDatabase } from '../core/database/database.ts';
import { allOf, type SqlPart } from '../core/database/sql-part.ts';
import type { DebtTab } from '../core/debts.ts';
import { daysOverdue, todayIsoDate } from '../core/due-dates.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import { type AgingKey, agingKeyOf, agingKeys } from './payable-aging.ts';
import { type PayableRow, selectPayables } from './payable-rows.ts';

export interface PayableSearch {
  tab: DebtTab;
  /** Part of the number of a payable, receipt or invoice, or of a supplier's name. */
  search: string;
  supplierId: string | null;
  /** How many payables the screen wants by now. */
  limit: number;
}

/** Of all that is owed, or that is owed to the chosen supplier, whatever else the list is searched for. */
interface PayableTotals {
  totalOutstanding: number;
  overdueOutstanding: number;
  openCount: number;
  aging: Record<AgingKey, { count: number; amount: number }>;
}

export interface PayableList extends PayableTotals {
  payables: PayableRow[];
}

/** What is owed, the earliest due first, and then what no longer is. */
export function listPayables(context: RequestContext, wanted: PayableSearch): PayableList {
  const { sql, params } = matchingPayables(wanted);
  const payables = selectPayables(
    context,
    `${sql} ORDER BY p.status <> 'OPEN', coalesce(p.due_date, '9999'), p.at DESC LIMIT ?`,
    [...params, wanted.limit],
  );
  return { payables, ...payableTotals(context.database, wanted.supplierId) };
}

function matchingPayables({ tab, search, supplierId }: PayableSearch): SqlPart {
  const text = `%${search.trim()}%`;
  const isFound = '(p.number LIKE ? OR su.name LIKE ? OR g.number LIKE ? OR g.supplier_invoice_no LIKE ?)';
  return allOf(
    { sql: '1', params: [] },
    tab === 'ALL' ? null : { sql: 'p.status = ?', params: [tab === 'PAID' ? 'PAID' : 'OPEN'] },
    tab === 'OVERDUE' ? { sql: 'substr(p.due_date, 1, 10) < ?', params: [todayIsoDate()] } : null,
    supplierId === null ? null : { sql: 'p.supplier_id = ?', params: [supplierId] },
    text === '%%' ? null : { sql: isFound, params: [text, text, text, text] },
  );
}

function payableTotals(database: AppDatabase, supplierId: string | null): PayableTotals {
  const open = database.selectAll<{ rest: number; dueDate: string | null }>(
    `SELECT amount - paid_amount AS rest, due_date AS dueDate FROM payables
     WHERE status = 'OPEN' AND coalesce(?, supplier_id) = supplier_id`,
    [supplierId],
  );
  const aging = Object.fromEntries(agingKeys.map((key) => [key, { count: 0, amount: 0 }])) as PayableTotals['aging'];
  for (const { rest, dueDate } of open) {
    const bucket = aging[agingKeyOf(daysOverdue(dueDate))];
    bucket.count += 1;
    bucket.amount += rest;
  }
  const totalOutstanding = sumOf(agingKeys.map((key) => aging[key].amount));
  return {
    totalOutstanding,
    overdueOutstanding: totalOutstanding - aging.CURRENT.amount,
    openCount: open.length,
    aging,
  };
}
