import type { AppDatabase } from '../core/database/database.ts';
import { findRow, hasTable } from '../core/database/rows.ts';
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

/** Of these, what paid for work of that time, also where that was voided since: a period goes on after its payment. */
export const payoutsForWork = (
  database: AppDatabase,
  staffUserId: string,
  from: string,
  to: string,
): CommissionPayout[] =>
  overlappingPayouts(database, staffUserId, from, to).filter(({ work_json, paid_at }) =>
    work_json === null
      ? paid_at >= from
      : database.selectOne(
          `SELECT 1 FROM json_each(?) w CROSS JOIN sale_items l ON l.id = w.value CROSS JOIN sales s ON s.id = l.sale_id
           WHERE s.at >= ? AND s.at <= ?`,
          [work_json, from, to],
        ) !== null,
  );

/** A line of a sale, by who did it and when it was sold. */
interface DoneWork {
  id: string;
  staffUserId: string;
  saleAt: string;
}

/** By the ids of lines: the same work in payments of its order that were voided. */
type SoldBefore = ReadonlyMap<string, readonly DoneWork[]>;

/** A customer may pay an order twice, as when the first payment was noted wrongly: its work was still done once. */
export const workSoldBefore = (database: AppDatabase, from: string, to: string): SoldBefore => {
  if (!hasTable(database, 'service_orders')) return new Map();
  return groupBy(
    database.selectAll<DoneWork & { soldAs: string }>(
      `SELECT l.id AS soldAs, before.id, before.staff_user_id AS staffUserId, v.at AS saleAt
       FROM sales v CROSS JOIN service_orders o ON o.id = v.service_order_id CROSS JOIN sales s ON s.id = o.sale_id
         CROSS JOIN sale_items before ON before.sale_id = v.id
         CROSS JOIN sale_items l ON l.sale_id = s.id AND l.staff_user_id = before.staff_user_id
           AND l.variant_id = before.variant_id AND l.note IS before.note
       WHERE v.status = 'VOIDED' AND v.voided_at > '' AND s.at >= ? AND s.at <= ?`,
      [from, to],
    ),
    ({ soldAs }) => soldAs,
  );
};

/**
 * Tells which lines a payout paid for. It names them, since other phones may still bring work of its period. Payouts of
 * earlier versions don't: they paid for all of their period until that moment.
 */
export function paidWork(
  { work_json, period_from, period_to, paid_at }: CommissionPayout,
  soldBefore: SoldBefore,
): (work: DoneWork) => boolean {
  const ids = work_json === null ? null : new Set(readTexts(work_json));
  const isPaid = ({ id, saleAt }: DoneWork) =>
    ids ? ids.has(id) : saleAt >= period_from && saleAt <= period_to && saleAt <= paid_at;
  return (work) => isPaid(work) || soldBefore.get(work.id)?.some(isPaid) === true;
}

/** Finds the payouts for a line: one at most, unless phones had paid for it before they heard of each other. */
export function payoutsByWork(
  database: AppDatabase,
  staffUserId: string | null,
  from: string,
  to: string,
): (work: DoneWork) => string[] {
  const soldBefore = workSoldBefore(database, from, to);
  const [since = from] = [from, ...[...soldBefore.values()].flat().map(({ saleAt }) => saleAt)].sort();
  const payouts = overlappingPayouts(database, staffUserId, since, to).map((payout) => ({
    ...payout,
    paidFor: paidWork(payout, soldBefore),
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
  if (expenseId) return findRow(database, 'expenses', expenseId);
  const number = note?.split(' — ')[0]?.trim();
  return number ? database.selectOne<Row<'expenses'>>('SELECT * FROM expenses WHERE number = ?', [number]) : null;
}
