import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import type { DebtTab } from '../core/debts.ts';
import { daysOverdue, todayIsoDate } from '../core/due-dates.ts';
import type { RequestContext } from '../core/request-context.ts';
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
  const { tab, search, supplierId, limit } = wanted;
  const conditions = ['1'];
  const params: SqlValue[] = [];
  const restrict = (condition: string, ...values: SqlValue[]) => {
    conditions.push(condition);
    params.push(...values);
  };
  if (tab !== 'ALL') restrict('p.status = ?', tab === 'PAID' ? 'PAID' : 'OPEN');
  if (tab === 'OVERDUE') restrict('substr(p.due_date, 1, 10) < ?', todayIsoDate());
  if (supplierId !== null) restrict('p.supplier_id = ?', supplierId);
  const text = `%${search.trim()}%`;
  if (text !== '%%') {
    restrict(
      '(p.number LIKE ? OR su.name LIKE ? OR g.number LIKE ? OR g.supplier_invoice_no LIKE ?)',
      text,
      text,
      text,
      text,
    );
  }
  const payables = selectPayables(
    context,
    `${conditions.join(' AND ')} ORDER BY p.status <> 'OPEN', coalesce(p.due_date, '9999'), p.at DESC LIMIT ?`,
    [...params, limit],
  );
  return { payables, ...payableTotals(context.database, supplierId) };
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
  const totalOutstanding = agingKeys.reduce((sum, key) => sum + aging[key].amount, 0);
  return {
    totalOutstanding,
    overdueOutstanding: totalOutstanding - aging.CURRENT.amount,
    openCount: open.length,
    aging,
  };
}
