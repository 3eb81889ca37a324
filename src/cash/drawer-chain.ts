import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import type { DayKey } from '../core/dates.ts';
import type { Row } from '../core/schema/contract.ts';
import { followsShift, isAutoDailyDrawer, isAutoDailyDrawerSql } from '../core/shift-kinds.ts';
import { compareText } from '../core/texts.ts';
import { millisecondsAfter, nowIso } from '../core/time.ts';
import type { MoneyDirection } from './account-transactions.ts';
import { type DrawerCash, expectedCashInDrawer } from './drawer-figures.ts';
import { drawerDayOf, drawerSequenceOf } from './shifts.ts';

interface DrawerLink {
  day: DayKey;
  sequence: number;
  openedAt: string;
  closedAt: string | null;
  /** What the drawer before has left. */
  cashBefore: number;
  cash: DrawerCash;
}

/** Some daily drawers of an outlet by their ids, the oldest first. */
export type DrawerChain = ReadonlyMap<string, DrawerLink>;

/**
 * Each daily drawer begins with what should be in the one before, unless cashiers had shifts in between. The sums are
 * made anew every time, so that a sale which another device sends days later moves on through all drawers after it.
 *
 * The chain goes back to the last checkpoint before the given time, or before now. It always holds today's drawers and
 * those that are open.
 */
export function autoDrawerChain(database: AppDatabase, locationId: string, before = '~'): DrawerChain {
  const checkpoint = database.selectOne<{ at: string; cash: number }>(
    'SELECT at, cash FROM drawer_checkpoints WHERE location_id = ? AND at < ? ORDER BY at DESC LIMIT 1',
    [locationId, before],
  );
  const since = checkpoint?.at ?? '';
  const drawers = selectCashFlows(database, `location_id = ? AND opened_at >= ? AND ${isAutoDailyDrawerSql}`, [
    locationId,
    since,
  ])
    .map((flow) => ({ ...flow, day: drawerDayOf(database, flow), sequence: drawerSequenceOf(flow) }))
    .sort((a, b) => compareText(a.day, b.day) || a.sequence - b.sequence || compareText(a.id, b.id));
  // When a clock was wrong, a later drawer can belong to an earlier day, before the one that began at the checkpoint.
  if (checkpoint && drawers[0]?.opened_at !== since) return autoDrawerChain(database, locationId, since);

  const receivablePayments = receivablePaymentsByDrawer(database, locationId, drawers, since);
  const chain = new Map<string, DrawerLink>();
  let cashBefore = checkpoint?.cash ?? drawers[0]?.opening_cash ?? 0;
  for (const drawer of drawers) {
    const { id, day, sequence, opened_at: openedAt, closed_at: closedAt } = drawer;
    if (followsShift(drawer)) cashBefore = drawer.opening_cash;
    const cash = cashOf(drawer, cashBefore, receivablePayments.get(id) ?? 0);
    chain.set(id, { day, sequence, openedAt, closedAt, cashBefore, cash });
    cashBefore = expectedCashInDrawer(cash);
  }
  return chain;
}

/** What should be in the outlet's drawer after its last day so far; 0 before its first. */
export function cashAtChainEnd(chain: DrawerChain): number {
  const last = [...chain.values()].at(-1);
  return last ? expectedCashInDrawer(last.cash) : 0;
}

/** The cash of a cashier's shift or of a daily drawer. */
export function drawerCash(database: AppDatabase, shift: Row<'shifts'>, chain?: DrawerChain): DrawerCash {
  if (isAutoDailyDrawer(shift)) {
    const links = chain ?? autoDrawerChain(database, shift.location_id, shift.opened_at);
    return links.get(shift.id)?.cash as DrawerCash;
  }
  const [flow] = selectCashFlows(database, 'id = ?', [shift.id]) as [CashFlow];
  return cashOf(flow, shift.opening_cash, debtsPaidInShift(database, shift));
}

/** What customers paid of their debts to a cashier during a shift. */
export function debtsPaidInShift(database: AppDatabase, shift: Row<'shifts'>): number {
  const { amount } = database.selectOne(
    `SELECT coalesce(sum(amount), 0) AS amount FROM receivable_payments WHERE ${isPaidInShift}`,
    [shift.location_id, shift.user_id, shift.opened_at, shift.closed_at, nowIso()],
  ) as { amount: number };
  return amount;
}

/**
 * What a cashier counts at the end of a shift was paid by then, also where the clock was ahead. Or else the next shift would
 * count it again, and each after that, until that day comes.
 */
export const dateCountedDebts = (database: AppDatabase, shift: Row<'shifts'>, now: string): void =>
  database.execute(`UPDATE receivable_payments SET at = ?6 WHERE ${isPaidInShift} AND at > ?5`, [
    ...[shift.location_id, shift.user_id, shift.opened_at, null, now],
    millisecondsAfter(now, -1),
  ]);

/** What should be in that drawer now. */
export const expectedCashOf = (database: AppDatabase, shift: Row<'shifts'>, chain?: DrawerChain): number =>
  expectedCashInDrawer(drawerCash(database, shift, chain));

const cashOf = (
  { firstCash, cashSales, cashIn, cashOut, cashRefunds }: CashFlow,
  cashBefore: number,
  receivablePayments: number,
): DrawerCash => ({
  openingCash: cashBefore + firstCash,
  cashSales,
  receivablePayments,
  cashIn,
  cashOut,
  cashRefunds,
});

type CashFlow = Pick<Row<'shifts'>, 'id' | 'number' | 'opened_at' | 'closed_at' | 'opening_cash' | 'note'> &
  Pick<DrawerCash, 'cashSales' | 'cashIn' | 'cashOut' | 'cashRefunds'> & { firstCash: number };

/** The reason of the movement by which somebody says what lay in a drawer before the app kept it. */
export const firstCashReason = 'Uang awal laci';

const movedSql = (type: MoneyDirection): string =>
  `(SELECT coalesce(sum(amount), 0) FROM cash_movements
    WHERE shift_id = shifts.id AND type = '${type}' AND reason IS NOT '${firstCashReason}')`;

/** What was booked on each of the shifts that meet the condition. */
const selectCashFlows = (database: AppDatabase, condition: string, values: readonly SqlValue[]): CashFlow[] =>
  database.selectAll(
    `SELECT id, number, opened_at, closed_at, opening_cash, note,
       coalesce(
         (SELECT sum(p.amount) FROM sales s JOIN payments p ON p.sale_id = s.id
          WHERE s.shift_id = shifts.id AND s.status = 'COMPLETED' AND p.method = 'CASH')
         - (SELECT sum(change_amount) FROM sales WHERE shift_id = shifts.id AND status = 'COMPLETED'), 0) AS cashSales,
       (SELECT coalesce(sum(iif(type = 'IN', amount, -amount)), 0) FROM cash_movements
        WHERE shift_id = shifts.id AND reason = '${firstCashReason}') AS firstCash,
       ${movedSql('IN')} AS cashIn, ${movedSql('OUT')} AS cashOut,
       (SELECT coalesce(sum(total - receivable_credit), 0) FROM refunds
        WHERE shift_id = shifts.id AND method = 'CASH') AS cashRefunds
     FROM shifts WHERE ${condition}`,
    values,
  );

const drawerAccountsSql = (locationId: string): string =>
  `SELECT id FROM cash_accounts WHERE type = 'CASH_DRAWER'
   AND coalesce(location_id, (SELECT id FROM locations WHERE is_default = 1)) = ${locationId}`;

/**
 * Such a payment names no shift: who took it, when and where tells. One that is still to come, as the clock was ahead, isn't
 * in an open shift when another was opened later by that clock, or closed.
 */
const isPaidInShift = `account_id IN (${drawerAccountsSql('?1')}) AND user_id = ?2 AND at BETWEEN ?3 AND coalesce(?4, '~')
  AND NOT (?4 IS NULL AND at > ?5 AND EXISTS (
    SELECT 1 FROM shifts other WHERE other.user_id = ?2 AND other.location_id = ?1 AND NOT ${isAutoDailyDrawerSql}
      AND other.opened_at <= receivable_payments.at
      AND (other.opened_at > ?3 OR other.closed_at >= receivable_payments.at)))`;

/**
 * Debts that were paid into an outlet's daily drawers, the oldest first. They name no shift: their time tells the day. What a
 * cashier takes during an own shift is in that shift and not here.
 */
export const debtsPaidIntoDrawers = (
  database: AppDatabase,
  locationId: string,
  since: string,
  until = '~',
): { at: string; amount: number }[] =>
  database.selectAll(
    `WITH own_shifts AS MATERIALIZED (
       SELECT user_id, opened_at, coalesce(closed_at, '~') AS closed_at FROM shifts
       WHERE coalesce(closed_at, '~') >= ?1 AND location_id = ?2 AND NOT ${isAutoDailyDrawerSql})
     SELECT at, amount FROM receivable_payments p
     WHERE at BETWEEN ?1 AND ?3 AND account_id IN (${drawerAccountsSql('?2')})
       AND NOT EXISTS (SELECT 1 FROM own_shifts own
         WHERE own.user_id = p.user_id AND p.at BETWEEN own.opened_at AND own.closed_at)
     ORDER BY at`,
    [since, locationId, until],
  );

function receivablePaymentsByDrawer(
  database: AppDatabase,
  locationId: string,
  drawers: readonly CashFlow[],
  since: string,
): Map<string, number> {
  const payments = debtsPaidIntoDrawers(database, locationId, since);
  const windows = drawers.map(({ id, opened_at, closed_at }, index) => ({
    id,
    start: opened_at,
    hasEndedBy: (at: string) => at > (closed_at ?? at) || at >= (drawers[index + 1]?.opened_at ?? '~'),
  }));
  const amounts = new Map<string, number>();
  for (const { at, amount } of payments) {
    // What has ended by now has also ended for all payments that follow.
    while (windows[0]?.hasEndedBy(at)) windows.shift();
    const drawer = windows.find(({ start, hasEndedBy }) => at >= start && !hasEndedBy(at));
    if (drawer) amounts.set(drawer.id, (amounts.get(drawer.id) ?? 0) + amount);
  }
  return amounts;
}
