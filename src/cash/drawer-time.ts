import type { AppDatabase } from '../core/database/database.ts';
import { findRow } from '../core/database/rows.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';
import { latestPossible, millisecondsAfter, nowIso } from '../core/time.ts';
import { lastCountOf } from './drawer-summary.ts';

/**
 * The time of cash that comes to a drawer now, or leaves it. What was there before is known to be earlier, also where this
 * phone's clock is behind: a drawer finds its money by the time, and counts go by it.
 */
export function timeInDrawer(database: AppDatabase, drawerId: string | null): string {
  const now = nowIso();
  const drawer = findRow(database, 'shifts', drawerId);
  if (!drawer) return now;
  // Daily drawers that stand far ahead are brought back.
  const isPossible = (time: string, from: string) => time > from && time <= latestPossible(from);
  const { opened_at: openedAt } = drawer;
  const start = openedAt > now && (isAutoDailyDrawer(drawer) || isPossible(openedAt, now)) ? openedAt : now;
  const counted = lastCountOf(database, drawer.id);
  const afterCount = counted === null ? start : millisecondsAfter(counted, 1);
  return isPossible(afterCount, start) ? afterCount : start;
}
