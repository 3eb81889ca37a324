import type { AppDatabase } from '../core/database/database.ts';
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
export function cashMovedInDrawers(database: AppDatabase, locationId: string, { since, until }: TimeSpan): number {
  const ofOutlet = `SELECT id FROM shifts WHERE location_id = ?1 AND ${isAutoDailyDrawerSql}`;
  const debts = debtsPaidIntoDrawers(database, locationId, since, until).filter(({ at }) => at > since);
  const moved = cashMovedIn(
    database,
    {
      drawers: `${ofOutlet} AND opened_at <= ?3 AND coalesce(closed_at, '~') >= ?2`,
      // Who notes on Tuesday what was paid on Monday books it on the drawer of Tuesday.
      movements: `cash_movements INDEXED BY cash_movements_at_idx WHERE at > ?2 AND at <= ?3 AND shift_id IN (${ofOutlet})`,
    },
    [locationId, since, until],
  );
  return moved + sumOf(debts.map(({ amount }) => amount));
}

/** The same for a cashier's shift that was closed, up to that time. */
export const cashMovedInShift = (database: AppDatabase, shift: Row<'shifts'>): number =>
  cashMovedIn(database, { drawers: 'SELECT ?1', movements: 'cash_movements WHERE shift_id = ?1' }, [
    shift.id,
    '',
    shift.closed_at ?? '~',
  ]) + debtsPaidInShift(database, shift);

/** A sale that was voided has taken its money back only then. */
function cashMovedIn(
  database: AppDatabase,
  { drawers, movements }: { drawers: string; movements: string },
  [drawer, since, until]: readonly [string, string, string],
): number {
  const { amount } = database.selectOne(
    `WITH chosen AS MATERIALIZED (${drawers}),
       sold AS MATERIALIZED (
         SELECT s.status, s.voided_at, coalesce(max(p.at), s.at) AS at,
           coalesce(sum(iif(p.method = 'CASH', p.amount, 0)), 0) - s.change_amount AS amount
         FROM sales s LEFT JOIN payments p ON p.sale_id = s.id
         WHERE s.shift_id IN chosen AND s.status IN ('COMPLETED', 'VOIDED') GROUP BY s.id),
       moved AS (
         SELECT at, amount FROM sold
         UNION ALL SELECT coalesce(voided_at, at), -amount FROM sold WHERE status = 'VOIDED'
         UNION ALL SELECT at, iif(type = 'IN', amount, -amount) FROM ${movements} AND (${isCountDifference}) IS NOT 1
         UNION ALL SELECT at, receivable_credit - total FROM refunds WHERE shift_id IN chosen AND method = 'CASH')
     SELECT coalesce(sum(amount), 0) AS amount FROM moved WHERE at > ?2 AND at <= ?3`,
    [drawer, since, until],
  ) as { amount: number };
  return amount;
}
