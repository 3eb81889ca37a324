import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawerSql } from '../core/shift-kinds.ts';
import { sumOf } from '../core/sum-of.ts';
import { debtsPaidInShift, debtsPaidIntoDrawers } from './drawer-chain.ts';
import { isCountDifference } from './drawer-summary.ts';

/** After one time, up to another. */
interface TimeSpan {
  since: string;
  until: string;
}

/**
 * What came into an outlet's daily drawers less what left them, by the times at which it did. What counts have found isn't
 * among it.
 */
export function cashMovedInDrawers(database: AppDatabase, locationId: string, span: TimeSpan): number {
  const { since, until } = span;
  const drawers = `location_id = ? AND opened_at <= ? AND coalesce(closed_at, '~') >= ? AND ${isAutoDailyDrawerSql}`;
  const debts = debtsPaidIntoDrawers(database, locationId, since, until).filter(({ at }) => at > since);
  return cashMovedIn(database, drawers, [locationId, until, since], span) + sumOf(debts.map(({ amount }) => amount));
}

/** The same for a cashier's shift that was closed, up to that time. */
export const cashMovedInShift = (database: AppDatabase, shift: Row<'shifts'>): number =>
  cashMovedIn(database, 'id = ?', [shift.id], { since: '', until: shift.closed_at ?? '~' }) +
  debtsPaidInShift(database, shift);

/** A sale that was voided has taken its money back only then. */
function cashMovedIn(
  database: AppDatabase,
  shiftsSql: string,
  params: readonly SqlValue[],
  { since, until }: TimeSpan,
): number {
  const { amount } = database.selectOne(
    `WITH chosen AS MATERIALIZED (SELECT id FROM shifts WHERE ${shiftsSql}),
       sold AS MATERIALIZED (
         SELECT s.status, s.voided_at, coalesce(max(p.at), s.at) AS at,
           coalesce(sum(iif(p.method = 'CASH', p.amount, 0)), 0) - s.change_amount AS amount
         FROM sales s LEFT JOIN payments p ON p.sale_id = s.id
         WHERE s.shift_id IN chosen AND s.status IN ('COMPLETED', 'VOIDED') GROUP BY s.id),
       moved AS (
         SELECT at, amount FROM sold
         UNION ALL SELECT coalesce(voided_at, at), -amount FROM sold WHERE status = 'VOIDED'
         UNION ALL SELECT at, iif(type = 'IN', amount, -amount) FROM cash_movements
           WHERE shift_id IN chosen AND (${isCountDifference}) IS NOT 1
         UNION ALL SELECT at, receivable_credit - total FROM refunds WHERE shift_id IN chosen AND method = 'CASH')
     SELECT coalesce(sum(amount), 0) AS amount FROM moved WHERE at > ? AND at <= ?`,
    [...params, since, until],
  ) as { amount: number };
  return amount;
}
