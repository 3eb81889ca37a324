import type { AppDatabase } from '../core/database/database.ts';
import { currentLocationId } from '../core/location.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawerSql } from '../core/shift-kinds.ts';
import { sumOf } from '../core/sum-of.ts';
import { currentBusinessDate } from './cash-settings.ts';
import { autoDrawerChain, type DrawerChain } from './drawer-chain.ts';
import type { DrawerSummary } from './drawer-figures.ts';
import { summarizeShift } from './shift-summary.ts';
import { drawerDayOf, openDrawerOf } from './shifts.ts';

/** The reason of the movement that books a count's difference begins with this. */
export const countDifferenceReason = 'Selisih hitung laci';
/** SQL about a row of `cash_movements`. */
export const isCountDifference = `reason GLOB '${countDifferenceReason}*'`;

export function drawerSummary(database: AppDatabase, drawer: Row<'shifts'>, chain?: DrawerChain): DrawerSummary {
  const differences = countDifferences(database, drawer.id);
  const found = (type: string) =>
    sumOf(differences.map((difference) => (difference.type === type ? difference.amount : 0)));
  return {
    shift: drawer,
    summary: summarizeShift(database, drawer, chain),
    drawerDay: drawerDayOf(database, drawer),
    countDiffIn: found('IN'),
    countDiffOut: found('OUT'),
    lastCountAt: lastCountOf(database, drawer.id),
  };
}

/** What counts of a drawer have found too much or too little. */
export const countDifferences = (database: AppDatabase, drawerId: string): Row<'cash_movements'>[] =>
  database.selectAll(`SELECT * FROM cash_movements WHERE shift_id = ? AND ${isCountDifference}`, [drawerId]);

export function lastCountOf(database: AppDatabase, drawerId: string): string | null {
  const count = database.selectOne<{ at: string }>(
    "SELECT at FROM audit_logs WHERE action = 'CASH_COUNT' AND entity = 'shifts' AND entity_id = ? ORDER BY at DESC LIMIT 1",
    [drawerId],
  );
  return count?.at ?? null;
}

/** The outlet's drawer of today. Null until today's first money opens it, also while yesterday's is still open. */
export function drawerOfToday(database: AppDatabase): Row<'shifts'> | null {
  const drawer = openDrawerOf(database, currentLocationId(database));
  return drawer && drawerDayOf(database, drawer) >= currentBusinessDate(database) ? drawer : null;
}

export function currentDrawerSummary(database: AppDatabase, chain?: DrawerChain): DrawerSummary | null {
  const drawer = drawerOfToday(database);
  return drawer && drawerSummary(database, drawer, chain);
}

/** The outlet's drawers before today's, newest first. */
export function recentDailyDrawers(database: AppDatabase, count: number): DrawerSummary[] {
  const today = currentBusinessDate(database);
  const locationId = currentLocationId(database);
  const drawers = database.selectAll<Row<'shifts'>>(
    `SELECT * FROM shifts WHERE location_id = ? AND ${isAutoDailyDrawerSql} ORDER BY opened_at DESC, id DESC LIMIT ?`,
    [locationId, count + 2],
  );
  const chain = autoDrawerChain(database, locationId, drawers.at(-1)?.opened_at);
  return drawers
    .filter((drawer) => drawer.status !== 'OPEN' || drawerDayOf(database, drawer) < today)
    .slice(0, count)
    .map((drawer) => drawerSummary(database, drawer, chain));
}
