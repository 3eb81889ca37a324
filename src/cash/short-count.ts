import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { daysAgo } from '../core/time.ts';
import { outletOfDrawer } from './drawer-expenses.ts';
import { shiftDifference } from './late-cash.ts';
import { lastClosedShift } from './shifts.ts';

/** A cashier's count at which cash was missing. */
export interface ShortCount {
  at: string;
  missing: number;
}

/**
 * The last count of the drawer of an account, null for the one here, if as much was missing there as somebody takes out only
 * now: mostly it had been taken by then.
 */
export function loadShortCount(
  { database }: RequestContext,
  accountId: string | null,
  taken: number,
): ShortCount | null {
  const locationId = accountId === null ? currentLocationId(database) : outletOfDrawer(database, accountId);
  const last = locationId && lastClosedShift(database, locationId, daysAgo(3));
  if (!last) return null;
  const missing = -(shiftDifference(database, last.id) ?? 0);
  return taken > 0 && missing >= taken ? { at: last.closedAt, missing } : null;
}
