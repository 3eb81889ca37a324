import type { AppDatabase } from '../core/database/database.ts';
import type { Row } from '../core/schema/contract.ts';
import { type DrawerChain, drawerCash } from './drawer-chain.ts';
import type { ShiftSummary } from './drawer-figures.ts';

/** Who summarizes several daily drawers of an outlet passes their chain, so that it is added up once. */
export function summarizeShift(database: AppDatabase, shift: Row<'shifts'>, chain?: DrawerChain): ShiftSummary {
  const cash = drawerCash(database, shift, chain);
  const sales = database.selectAll<{ status: string; count: number; total: number; discount: number; due: number }>(
    `SELECT status, count(*) AS count, sum(grand_total) AS total, sum(discount_total) AS discount,
       sum(max(grand_total - paid_total, 0)) AS due FROM sales WHERE shift_id = ? GROUP BY status`,
    [shift.id],
  );
  const completed = sales.find(({ status }) => status === 'COMPLETED');
  const voided = sales.find(({ status }) => status === 'VOIDED');
  const payments = database.selectAll<ShiftSummary['paymentsByMethod'][number]>(
    `SELECT p.method, sum(p.amount) AS amount, count(DISTINCT p.sale_id) AS sales
     FROM sales s JOIN payments p ON p.sale_id = s.id WHERE s.shift_id = ? AND s.status = 'COMPLETED' GROUP BY p.method`,
    [shift.id],
  );
  const refunds = database.selectOne(
    `SELECT count(*) AS refundCount, total(total) AS refundTotal, total(receivable_credit) AS refundedDebt
     FROM refunds WHERE shift_id = ?`,
    [shift.id],
  ) as Pick<ShiftSummary, 'refundCount' | 'refundTotal' | 'refundedDebt'>;
  const refundsByMethod = database.selectAll<ShiftSummary['refundsByMethod'][number]>(
    `SELECT method, count(*) AS count, sum(total - receivable_credit) AS total
     FROM refunds WHERE shift_id = ? AND total <> receivable_credit GROUP BY method ORDER BY total DESC`,
    [shift.id],
  );
  return {
    ...cash,
    paymentsByMethod: payments
      .map((entry) => (entry.method === 'CASH' ? { ...entry, amount: cash.cashSales } : entry))
      .sort((a, b) => b.amount - a.amount),
    completedCount: completed?.count ?? 0,
    completedTotal: completed?.total ?? 0,
    completedDiscount: completed?.discount ?? 0,
    completedDue: completed?.due ?? 0,
    voidedCount: voided?.count ?? 0,
    voidedTotal: voided?.total ?? 0,
    ...refunds,
    refundsByMethod,
  };
}
