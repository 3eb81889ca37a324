import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isCashierShiftSql } from '../core/shift-kinds.ts';
import { daysAgo, millisecondsAfter } from '../core/time.ts';
import { closestLoss, countedDrawer, outletOfDrawer } from './drawer-expenses.ts';

export interface TakenCash {
  /** Null for the drawer here. */
  accountId: string | null;
  /** Whose drawer it is, where several cashiers are on duty. */
  drawerId: string | null;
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
 * where it comes from another drawer, which was open at that time already.
 */
export function loadShortCount(context: RequestContext, taken: TakenCash): ShortCount | null {
  const { database } = context;
  const { accountId, amount } = taken;
  const locationId = outletOf(context, accountId);
  if (locationId === null || amount <= 0) return null;
  const counts = database.selectAll<{ openedAt: string; countedAt: string }>(
    `SELECT opened_at AS openedAt, closed_at AS countedAt FROM shifts
     WHERE location_id = ?1 AND closed_at >= ?2 AND ${isCashierShiftSql}
     UNION ALL SELECT '', at FROM audit_logs WHERE action = 'CASH_COUNT' AND location_id = ?1 AND at >= ?2
     ORDER BY countedAt DESC`,
    [locationId, daysAgo(3)],
  );
  const short = counts.flatMap(({ openedAt, countedAt }) => {
    // What was taken in the last minute counts as taken now, and what was taken before a shift isn't missing from it.
    const [, takenAt] = [openedAt, millisecondsAfter(countedAt, -60_000)].sort() as [string, string];
    const counted = countedDrawer(context, locationId, takenAt, taken);
    // A small expense has nothing to do with a large loss.
    if (!counted || counted.countedAt !== countedAt || counted.missing > 2 * amount) return [];
    return [{ at: countedAt, missing: counted.missing, takenAt }];
  });
  return closestLoss(short, amount) ?? null;
}
