import type { AppDatabase } from '../core/database/database.ts';
import { findRow } from '../core/database/rows.ts';
import { daysAfter, isoUtc, nowIso } from '../core/time.ts';
import { lastCountOf } from './drawer-summary.ts';

/**
 * The time of cash that comes to a drawer now, or leaves it. What was there before is known to be earlier, also where this
 * phone's clock is behind: a drawer finds its money by the time, and counts go by it.
 */
export function timeInDrawer(database: AppDatabase, drawerId: string | null, now = nowIso()): string {
  if (drawerId === null) return now;
  const opened = findRow(database, 'shifts', drawerId)?.opened_at ?? '';
  const counted = lastCountOf(database, drawerId);
  const afterCount = counted === null ? '' : isoUtc(new Date(Date.parse(counted) + 1));
  const [earliest = now] = [opened, afterCount].sort().reverse();
  // A clock that once stood far ahead is no reason to follow it.
  return earliest <= now || earliest > daysAfter(now, 1) ? now : earliest;
}
