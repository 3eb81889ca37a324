import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isCashierShiftSql } from '../core/shift-kinds.ts';
import { daysAgo, isRecent, latestPossible, millisecondsAfter } from '../core/time.ts';
import { hearOthers } from '../sync/catch-up.ts';
import { closestLoss, countedDrawer, isMostOf, openedDrawer, outletOfDrawer } from './drawer-expenses.ts';
import { movesCashiersCash } from './hear-shifts.ts';
import { missingAtOpening, shiftsThatLeftCash } from './left-cash.ts';

export interface TakenCash {
  /** Null for the drawer here. */
  accountId: string | null;
  /** Whose drawer it is, where several cashiers are on duty. */
  drawerId?: string | null;
  amount: number;
}

/** A count at which cash was missing. */
export interface ShortCount {
  at: string;
  missing: number;
  /** Cash that was taken by then explains it. */
  takenAt: string;
}

const outletOf = ({ database }: RequestContext, accountId: string | null): string | null =>
  accountId === null ? currentLocationId(database) : outletOfDrawer(database, accountId);

/**
 * The count of the last days whose loss comes closest to what somebody takes out only now: mostly it had been taken by then. Not
 * where somebody has named another drawer, which was open at that time already.
 */
export async function loadShortCount(context: RequestContext, taken: TakenCash): Promise<ShortCount | null> {
  const { database, services } = context;
  const { accountId, amount } = taken;
  const locationId = outletOf(context, accountId);
  if (locationId === null || amount <= 0) return null;
  // A shift may have ended a moment ago, on another phone.
  if (movesCashiersCash(context)) await hearOthers(services);
  const counts = database.selectAll<{ openedAt: string; countedAt: string }>(
    `SELECT opened_at AS openedAt, closed_at AS countedAt FROM shifts
     WHERE location_id = ?1 AND closed_at >= ?2 AND ${isCashierShiftSql}
     UNION ALL SELECT '', at FROM audit_logs WHERE action = 'CASH_COUNT' AND location_id = ?1 AND at >= ?2
     ORDER BY countedAt DESC`,
    [locationId, daysAgo(3)],
  );
  const short = counts.flatMap(({ openedAt, countedAt }) => {
    // What was taken before a shift isn't missing from it.
    const takenAt = timeBeforeCount(countedAt, openedAt);
    const counted = countedDrawer(context, locationId, takenAt, taken);
    return counted?.countedAt === countedAt ? [{ at: countedAt, missing: counted.missing, takenAt }] : [];
  });
  // A small expense has nothing to do with a large loss, and who is asked each time answers without reading.
  const isLikely = ({ missing }: ShortCount) => 10 * missing >= 9 * amount && missing <= 2 * amount;
  return closestLoss([...short, ...shortOpening(context, locationId, taken)].filter(isLikely), amount) ?? null;
}

/** What was taken in the last minute counts as taken now. */
const timeBeforeCount = (countedAt: string, earliest: string): string =>
  [earliest, millisecondsAfter(countedAt, -60_000)].sort()[1] as string;

/** Who opens a shift counts, too: what had gone by then is missing from what others have left. */
function shortOpening(context: RequestContext, locationId: string, { drawerId }: TakenCash): ShortCount[] {
  const { database } = context;
  const drawer = openedDrawer(context, locationId, drawerId);
  const missing = drawer && missingAtOpening(database, drawer);
  const [last] = missing ? shiftsThatLeftCash(database, locationId, drawer.opened_at) : [];
  if (!missing || !last) return [];
  const { opened_at: at } = drawer;
  // The last one has still counted it.
  return [{ at, missing, takenAt: timeBeforeCount(at, millisecondsAfter(last.closedAt, 1)) }];
}

/**
 * When cash that somebody took has left its drawer: they easily tell a time before a count at which it still lay there, as that
 * hasn't missed it. Decided once, at the booking, as other phones may know of other counts.
 */
export function timeTaken(context: RequestContext, taken: TakenCash, at: string): string {
  const locationId = outletOf(context, taken.accountId);
  if (locationId === null || isRecent(at, 60_000)) return at;
  const counted = countedDrawer(context, locationId, at, taken);
  // Where the cash of a drawer begins only later, its count says nothing of the time before.
  if (counted && (isMostOf(counted.missing, taken.amount) || counted.at !== at)) return at;
  const later = counted
    ? millisecondsAfter(counted.countedAt, 1)
    : openingWithCash(context, locationId, at, taken.amount);
  return later === null || later > latestPossible() ? at : timeTaken(context, taken, later);
}

/**
 * When the next shift was opened after a time between two, if the cash still lay there: who opens one counts, too. Null while
 * that one is open.
 */
function openingWithCash({ database }: RequestContext, locationId: string, at: string, amount: number): string | null {
  const next = database.selectOne<Row<'shifts'>>(
    `SELECT * FROM shifts WHERE location_id = ? AND coalesce(closed_at, '~') > ? AND ${isCashierShiftSql}
     ORDER BY opened_at, id LIMIT 1`,
    [locationId, at],
  );
  if (!next || next.opened_at <= at || next.closed_at === null) return null;
  const missing = missingAtOpening(database, next);
  return missing !== null && !isMostOf(missing, amount) ? next.opened_at : null;
}
