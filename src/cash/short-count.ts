import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { daysAgo, millisecondsAfter } from '../core/time.ts';
import { countedDrawer, outletOfDrawer } from './drawer-expenses.ts';
import { shiftDifference } from './late-cash.ts';
import { lastClosedShift } from './shifts.ts';

export interface TakenCash {
  /** Null for the drawer here. */
  accountId: string | null;
  /** Whose drawer it is, where several cashiers are on duty. */
  drawerId: string | null;
  amount: number;
}

/** A cashier's count at which cash was missing. */
export interface ShortCount {
  at: string;
  missing: number;
  /** Cash that was taken by then explains it. */
  takenAt: string;
}

/**
 * The last count of an outlet's drawer, if as much was missing there as somebody takes out only now: mostly it had been taken
 * by then. Not where it comes from another drawer, which was open at that time already.
 */
export function loadShortCount(context: RequestContext, taken: TakenCash): ShortCount | null {
  const { database } = context;
  const { accountId, amount } = taken;
  const locationId = accountId === null ? currentLocationId(database) : outletOfDrawer(database, accountId);
  const last = locationId && lastClosedShift(database, locationId, daysAgo(3));
  if (!last) return null;
  const missing = -(shiftDifference(database, last.id) ?? 0);
  // A small expense has nothing to do with a large loss.
  if (amount <= 0 || missing < amount || missing > 2 * amount) return null;
  // What was taken in the last minute counts as taken now, and what was taken before a shift isn't missing from it.
  const [, takenAt] = [last.openedAt, millisecondsAfter(last.closedAt, -60_000)].sort() as [string, string];
  const isExplained = countedDrawer(context, locationId, takenAt, taken)?.drawer.id === last.id;
  return isExplained ? { at: last.closedAt, missing, takenAt } : null;
}
