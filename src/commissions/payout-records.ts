import type { AppDatabase } from '../core/database/database.ts';
import { groupBy } from '../core/group-by.ts';
import { readTexts } from '../core/json.ts';
import type { Row } from '../core/schema/contract.ts';

export type CommissionPayout = Row<'commission_payouts'>;

/** What somebody was paid for any part of a period, or everybody. */
export const overlappingPayouts = (
  database: AppDatabase,
  staffUserId: string | null,
  from: string,
  to: string,
): CommissionPayout[] =>
  database.selectAll<CommissionPayout>(
    `SELECT * FROM commission_payouts
     WHERE staff_user_id = coalesce(?, staff_user_id) AND period_from <= ? AND period_to >= ? AND voided_at IS NULL
     ORDER BY rowid`,
    [staffUserId, to, from],
  );

/** A line of a sale, by who did it and when it was sold. */
interface DoneWork {
  id: string;
  staffUserId: string;
  saleAt: string;
}

/**
 * Tells which lines a payout paid for. It names them, since other phones may still bring work of its period. Payouts of
 * earlier versions don't: they paid for all of their period until that moment.
 */
export function paidWork({
  work_json,
  period_from,
  period_to,
  paid_at,
}: CommissionPayout): (work: DoneWork) => boolean {
  if (work_json === null) return ({ saleAt }) => saleAt >= period_from && saleAt <= period_to && saleAt <= paid_at;
  const ids = new Set(readTexts(work_json));
  return ({ id }) => ids.has(id);
}

/** Finds the payouts for a line: one at most, unless phones had paid for it before they heard of each other. */
export function payoutsByWork(
  database: AppDatabase,
  staffUserId: string | null,
  from: string,
  to: string,
): (work: DoneWork) => string[] {
  const payouts = overlappingPayouts(database, staffUserId, from, to).map((payout) => ({
    ...payout,
    paidFor: paidWork(payout),
  }));
  const payoutsOf = groupBy(payouts, ({ staff_user_id }) => staff_user_id);
  return (work) =>
    (payoutsOf.get(work.staffUserId) ?? []).filter(({ paidFor }) => paidFor(work)).map(({ number }) => number);
}

/** The expense that paid it. Where a payout doesn't name it, its number stands at the beginning of the note. */
export function findPayoutExpense(
  database: AppDatabase,
  { expense_id: expenseId, note }: CommissionPayout,
): Row<'expenses'> | null {
  if (expenseId) return database.selectOne<Row<'expenses'>>('SELECT * FROM expenses WHERE id = ?', [expenseId]);
  const number = note?.split(' — ')[0]?.trim();
  return number ? database.selectOne<Row<'expenses'>>('SELECT * FROM expenses WHERE number = ?', [number]) : null;
}
