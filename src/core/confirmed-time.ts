import type { AppDatabase } from './database/database.ts';
import { daysBetween, localDateOf } from './dates.ts';
import { readMetaList, writeMeta } from './settings.ts';
import { nowIso } from './time.ts';

const seenKey = 'photos.seen_times';

/**
 * The latest time that this device has seen on an earlier day; null on its first. Whatever is deleted for good goes by
 * this one: a clock that once stands a year ahead would take it all.
 */
export function confirmedTime(database: AppDatabase): string | null {
  const now = nowIso();
  const today = localDateOf(now);
  const confirmed = readMetaList(database, seenKey).findLast((time) => localDateOf(time) < today);
  writeMeta(database, seenKey, confirmed === undefined ? now : `${confirmed},${now}`);
  return confirmed ?? null;
}

/**
 * Whether today is more than a month after the last day that this device has seen. What can't be taken back waits until
 * tomorrow then: the clock may be wrong, and after a long holiday a day more does no harm.
 */
export function hasClockLeapt(database: AppDatabase): boolean {
  const confirmed = confirmedTime(database);
  return confirmed !== null && daysBetween(localDateOf(confirmed), localDateOf(nowIso())) > 31;
}
