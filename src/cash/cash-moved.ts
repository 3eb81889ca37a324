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
  const ofOutlet = (row: string) =>
    `EXISTS (SELECT 1 FROM shifts WHERE id = ${row}.shift_id AND location_id = ?1 AND ${isAutoDailyDrawerSql})`;
  const debts = debtsPaidIntoDrawers(database, locationId, since, until).filter(({ at }) => at > since);
  return cashMovedIn(database, ofOutlet, [locationId, since, until]) + sumOf(debts.map(({ amount }) => amount));
}

/** The same for a cashier's shift that was closed, up to that time. */
export const cashMovedInShift = (database: AppDatabase, shift: Row<'shifts'>): number =>
  cashMovedIn(database, (row) => `${row}.shift_id = ?1`, [shift.id, '', shift.closed_at ?? '~']) +
  debtsPaidInShift(database, shift);

/** A sale that was voided has taken its money back only then. */
function cashMovedIn(
  database: AppDatabase,
  isIn: (row: string) => string,
  [drawer, since, until]: readonly [string, string, string],
): number {
  const soldFor = (sale: string) =>
    `coalesce((SELECT sum(amount) FROM payments WHERE sale_id = ${sale}.id AND method = 'CASH'), 0) - ${sale}.change_amount`;
  const { amount } = database.selectOne(
    `SELECT coalesce(sum(amount), 0) AS amount FROM (
       SELECT ${soldFor('s')} AS amount FROM sales s
         WHERE s.at > ?2 AND s.at <= ?3 AND s.status IN ('COMPLETED', 'VOIDED') AND ${isIn('s')}
       UNION ALL SELECT -(${soldFor('s')}) FROM sales s
         WHERE s.status = 'VOIDED' AND s.voided_at > ?2 AND s.voided_at <= ?3 AND ${isIn('s')}
       UNION ALL SELECT iif(type = 'IN', amount, -amount) FROM cash_movements m
         WHERE m.at > ?2 AND m.at <= ?3 AND (${isCountDifference}) IS NOT 1 AND ${isIn('m')}
       UNION ALL SELECT receivable_credit - total FROM refunds r
         WHERE r.at > ?2 AND r.at <= ?3 AND method = 'CASH' AND ${isIn('r')})`,
    [drawer, since, until],
  ) as { amount: number };
  return amount;
}
