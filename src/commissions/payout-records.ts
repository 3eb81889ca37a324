import type { AppDatabase } from '../core/database/database.ts';
import type { Row } from '../core/schema/contract.ts';

export type CommissionPayout = Row<'commission_payouts'>;

/** What somebody was paid for any part of a period. */
export const overlappingPayouts = (
  database: AppDatabase,
  staffUserId: string,
  from: string,
  to: string,
): CommissionPayout[] =>
  database.selectAll<CommissionPayout>(
    `SELECT * FROM commission_payouts
     WHERE staff_user_id = ? AND period_from <= ? AND period_to >= ? AND voided_at IS NULL ORDER BY rowid`,
    [staffUserId, to, from],
  );

/** The expense that paid it. Where a payout doesn't name it, its number stands at the beginning of the note. */
export function findPayoutExpense(
  database: AppDatabase,
  { expense_id: expenseId, note }: CommissionPayout,
): Row<'expenses'> | null {
  if (expenseId) return database.selectOne<Row<'expenses'>>('SELECT * FROM expenses WHERE id = ?', [expenseId]);
  const number = note?.split(' — ')[0]?.trim();
  return number ? database.selectOne<Row<'expenses'>>('SELECT * FROM expenses WHERE number = ?', [number]) : null;
}
