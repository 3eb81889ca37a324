import type { AppDatabase } from '../core/database/database.ts';
import { findRow } from '../core/database/rows.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawer, isCashierShiftSql } from '../core/shift-kinds.ts';
import { sumOf } from '../core/sum-of.ts';
import { latestPossible } from '../core/time.ts';
import { ensureOutletDrawerAccount } from './cash-accounts.ts';
import { cashMovedInShift } from './cash-moved.ts';

interface LeftShift {
  id: string;
  userId: string;
  openedAt: string;
  closedAt: string;
  counted: number;
  expected: number;
}

/**
 * What all of these have left, beside the cash that shifts which are open have in the same drawer. Who was over by at least half
 * of what belonged to somebody else by then has counted that, too.
 */
export function cashLeftBy(database: AppDatabase, shifts: readonly LeftShift[], open: readonly string[] = []): number {
  const all = [...open, ...shifts.map(({ id }) => id)];
  const cash = shifts.map(({ id, closedAt, counted, expected }) => {
    const besides = all.filter((other) => other !== id).map((other) => cashAt(database, other, closedAt));
    return besides.some((other) => other > 0 && 2 * (counted - expected) >= other) ? expected : counted;
  });
  return sumOf(cash);
}

/** What belonged to a shift at that time. */
function cashAt(database: AppDatabase, shiftId: string, at: string): number {
  const shift = findRow(database, 'shifts', shiftId);
  return shift ? shift.opening_cash + cashMovedInShift(database, { ...shift, closed_at: at }) : 0;
}

/**
 * The cashiers' shifts whose cash still lies in an outlet's drawer, the last one first. Whoever opens a shift begins with
 * what all have left who had closed theirs by then.
 */
export function shiftsThatLeftCash(database: AppDatabase, locationId: string, before = latestPossible()): LeftShift[] {
  const found = database.selectAll<LeftShift>(
    `SELECT id, user_id AS userId, opened_at AS openedAt, closed_at AS closedAt, coalesce(counted_cash, 0) AS counted,
       coalesce(expected_cash, 0) AS expected
     FROM shifts WHERE location_id = ?1 AND closed_at < ?2 AND ${isCashierShiftSql} AND closed_at >= (
       SELECT opened_at FROM shifts WHERE +location_id = ?1 AND opened_at < ?2 AND ${isCashierShiftSql}
       ORDER BY opened_at DESC LIMIT 1)
     ORDER BY closed_at DESC`,
    [locationId, before],
  );
  // Who worked on two phones without a connection has counted the same money twice.
  return found.filter(({ userId }, index) => found.findIndex((other) => other.userId === userId) === index);
}

/**
 * What was taken of that while others had a shift open: whoever did so has said that it was in none of theirs. What a count
 * has missed is in the shift that was counted.
 */
export function takenBeside(
  database: AppDatabase,
  locationId: string,
  shifts: readonly LeftShift[],
  until = '~',
): number {
  const first = shifts.at(-1);
  if (!first) return 0;
  const { taken } = database.selectOne(
    `SELECT coalesce(sum(amount), 0) AS taken FROM account_transactions t
     WHERE account_id = ? AND at >= ? AND created_at >= ? AND created_at < ? AND direction = 'OUT'
       AND ref_type IN ('expense', 'goods_receipt', 'outlet_deposit', 'payable_payment', 'tip_payout', 'transfer')
       AND NOT EXISTS (SELECT 1 FROM cash_movements WHERE id = t.id)
       AND NOT EXISTS (SELECT 1 FROM account_transactions WHERE ref_type = 'expense_void' AND ref_id = t.id)`,
    [ensureOutletDrawerAccount(database, locationId), first.openedAt, first.closedAt, until],
  ) as { taken: number };
  return taken;
}

/** What somebody has brought there while nobody had a shift; not what was taken beside, and came back. */
function broughtBetween(database: AppDatabase, locationId: string, since: string, until: string): number {
  const { brought } = database.selectOne(
    `SELECT coalesce(sum(amount), 0) AS brought FROM account_transactions t
     WHERE drawer_json IS NOT NULL AND drawer_json ->> '$.locationId' = ? AND drawer_json ->> '$.at' >= ?
       AND drawer_json ->> '$.at' < ? AND direction = 'IN' AND NOT EXISTS (SELECT 1 FROM cash_movements WHERE id = t.id)
       AND (ref_type IS NOT 'expense_void' OR EXISTS (SELECT 1 FROM cash_movements WHERE id = t.ref_id))`,
    [locationId, since, until],
  ) as { brought: number };
  return brought;
}

/**
 * What shifts had left before this one, with what was brought since, less what was noted as taken and what its cashier found.
 * Null where no count tells: the drawer had no shift before, or went on without them.
 */
export function missingAtOpening(database: AppDatabase, shift: Row<'shifts'>): number | null {
  const { location_id: locationId, opened_at: openedAt, opening_cash: openingCash } = shift;
  const last = database.selectOne<Row<'shifts'>>(
    'SELECT * FROM shifts WHERE location_id = ? AND opened_at < ? ORDER BY opened_at DESC LIMIT 1',
    [locationId, openedAt],
  );
  const shifts = last && !isAutoDailyDrawer(last) ? shiftsThatLeftCash(database, locationId, openedAt) : [];
  const [latest] = shifts;
  if (!latest) return null;
  const brought = broughtBetween(database, locationId, latest.closedAt, openedAt);
  return cashLeftBy(database, shifts) + brought - takenBeside(database, locationId, shifts) - openingCash;
}
