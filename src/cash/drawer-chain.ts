import type { AppDatabase } from '../core/database/database.ts';
import type { DayKey } from '../core/dates.ts';
import type { Row } from '../core/schema/contract.ts';
import { type DrawerCash, expectedCashInDrawer } from './drawer-figures.ts';
import { type CashFlow, selectCashFlows } from './drawer-sums.ts';
import { isAutoDailyDrawer, isAutoDailyDrawerSql } from './shift-kinds.ts';
import { compareText, drawerDayOf, drawerSequenceOf } from './shifts.ts';

interface DrawerLink {
  day: DayKey;
  sequence: number;
  cash: DrawerCash;
}

/** An outlet's daily drawers by their ids, the oldest first. */
export type DrawerChain = ReadonlyMap<string, DrawerLink>;

/**
 * Each daily drawer begins with what should be in the one before. The chain is added up anew every time, so that a
 * sale which another device sends days later moves on through all drawers after it.
 */
export function autoDrawerChain(database: AppDatabase, locationId: string): DrawerChain {
  const drawers = selectCashFlows(database, `location_id = ? AND ${isAutoDailyDrawerSql}`, [locationId])
    .map((flow) => ({ ...flow, day: drawerDayOf(database, flow), sequence: drawerSequenceOf(flow) }))
    .sort((a, b) => compareText(a.day, b.day) || a.sequence - b.sequence || compareText(a.id, b.id));
  const receivablePayments = receivablePaymentsByDrawer(database, locationId, drawers);
  const chain = new Map<string, DrawerLink>();
  let openingCash = drawers[0]?.opening_cash ?? 0;
  for (const drawer of drawers) {
    const { id, day, sequence } = drawer;
    const cash = cashOf(drawer, openingCash, receivablePayments.get(id) ?? 0);
    chain.set(id, { day, sequence, cash });
    openingCash = expectedCashInDrawer(cash);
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
    return (chain ?? autoDrawerChain(database, shift.location_id)).get(shift.id)?.cash as DrawerCash;
  }
  const [flow] = selectCashFlows(database, 'id = ?', [shift.id]) as [CashFlow];
  const received = database.selectOne<{ amount: number }>(
    `SELECT coalesce(sum(p.amount), 0) AS amount FROM receivable_payments p JOIN cash_accounts a ON a.id = p.account_id
     WHERE a.type = 'CASH_DRAWER' AND p.user_id = ? AND p.at >= ? AND p.at <= coalesce(?, p.at)`,
    [shift.user_id, shift.opened_at, shift.closed_at],
  );
  return cashOf(flow, shift.opening_cash, received?.amount ?? 0);
}

const cashOf = (
  { cashSales, cashIn, cashOut, cashRefunds }: CashFlow,
  openingCash: number,
  receivablePayments: number,
): DrawerCash => ({ openingCash, cashSales, receivablePayments, cashIn, cashOut, cashRefunds });

/**
 * Debts paid into the outlet's drawer name no shift; their time tells the day. What a cashier takes during an own
 * shift is in that shift and not here.
 */
function receivablePaymentsByDrawer(
  database: AppDatabase,
  locationId: string,
  drawers: readonly CashFlow[],
): Map<string, number> {
  const payments = database.selectAll<{ at: string; amount: number }>(
    `SELECT at, amount FROM receivable_payments
     WHERE account_id IN (SELECT id FROM cash_accounts WHERE type = 'CASH_DRAWER'
         AND coalesce(location_id, (SELECT id FROM locations WHERE is_default = 1)) = ?)
       AND rowid NOT IN (
         SELECT p.rowid FROM (SELECT user_id, opened_at, closed_at FROM shifts WHERE NOT ${isAutoDailyDrawerSql}) own
           JOIN receivable_payments p ON p.user_id = own.user_id AND p.at BETWEEN own.opened_at AND coalesce(own.closed_at, '~'))
     ORDER BY at`,
    [locationId],
  );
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
