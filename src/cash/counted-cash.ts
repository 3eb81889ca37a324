import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { readJson, wholeNumber } from '../core/json.ts';
import type { Row } from '../core/schema/contract.ts';
import { followsShiftSql } from '../core/shift-kinds.ts';
import { daysAfter, millisecondsAfter } from '../core/time.ts';
import { cashMovedInDrawers } from './cash-moved.ts';

/** What is kept of a count of a daily drawer, in its entry of the log. */
const countShape = v.object({
  expected: wholeNumber,
  counted: wholeNumber,
  /** Missing in counts of earlier versions: those stay as they were. */
  known: v.optional(v.object({ since: v.string(), cash: wholeNumber, ahead: wholeNumber })),
});

/** What a count knew: the cash at an earlier moment, since when all that was moved is added up. */
export interface KnownCash {
  since: string;
  cash: number;
  /** Of phones whose clocks are ahead: known by then, but of a later time. */
  ahead: number;
}

export type DrawerCount = v.InferOutput<typeof countShape> & {
  id: string;
  at: string;
  drawerId: string;
  locationId: string;
  userId: string | null;
};

export function selectCounts(database: AppDatabase, condition: string, values: readonly string[]): DrawerCount[] {
  const entries = database.selectAll<Omit<DrawerCount, keyof v.InferOutput<typeof countShape>> & { json: string }>(
    `SELECT id, at, entity_id AS drawerId, location_id AS locationId, user_id AS userId, after_json AS json
     FROM audit_logs WHERE action = 'CASH_COUNT' AND ${condition}`,
    values,
  );
  return entries.flatMap(({ json, ...entry }) => {
    const count = readJson(json, countShape);
    return count ? { ...entry, ...count } : [];
  });
}

/** The last count of an outlet's daily drawers between two moments. */
const lastCountBetween = (database: AppDatabase, locationId: string, since: string, until: string) =>
  selectCounts(database, 'location_id = ? AND at > ? AND at < ? ORDER BY at DESC, id DESC LIMIT 1', [
    locationId,
    since,
    until,
  ])[0];

/** Longer than a phone that still sells is without a connection. */
const daysToLookBack = 60;

/** Since when a count at that moment adds up what was moved: since the last one, if there was any. */
function startOfCount(database: AppDatabase, locationId: string, at: string): string {
  const longAgo = daysAfter(at, -daysToLookBack);
  // The first drawer after cashiers' shifts begins anew, with all that is dated at its opening.
  const afterShifts = database.selectOne<{ at: string }>(
    `SELECT opened_at AS at FROM shifts WHERE location_id = ? AND opened_at BETWEEN ? AND ? AND ${followsShiftSql}
     ORDER BY opened_at DESC LIMIT 1`,
    [locationId, longAgo, at],
  );
  const start = afterShifts ? millisecondsAfter(afterShifts.at, -1) : longAgo;
  return lastCountBetween(database, locationId, start, at)?.at ?? start;
}

/** What somebody who counts a drawer at that moment knows. */
export function knownCash(database: AppDatabase, drawer: Row<'shifts'>, expected: number, at: string): KnownCash {
  const { location_id: locationId } = drawer;
  const since = startOfCount(database, locationId, at);
  const ahead = cashMovedInDrawers(database, locationId, { since: at, until: '~' });
  return { since, cash: expected - ahead - cashMovedInDrawers(database, locationId, { since, until: at }), ahead };
}

/** What should have been in the drawer when it was counted, by all that is known today. */
export function expectedByToday(database: AppDatabase, count: DrawerCount): number {
  const { at, locationId, expected, known = knownToOthers(database, count) } = count;
  if (!known) return expected;
  // Somebody may have counted on another phone in between.
  const before = lastCountBetween(database, locationId, known.since, at);
  const { since, cash } = before ? { since: before.at, cash: before.counted - (before.known?.ahead ?? 0) } : known;
  return cash + known.ahead + cashMovedInDrawers(database, locationId, { since, until: at });
}

/**
 * A phone with an earlier version doesn't hear of corrections, and takes what they were about for missing once more. So after a
 * count that was corrected its own are, too.
 */
function knownToOthers(database: AppDatabase, { at, locationId }: DrawerCount): KnownCash | undefined {
  const since = startOfCount(database, locationId, at);
  const counts = selectCounts(database, 'location_id = ? AND at > ? AND at < ? ORDER BY at DESC, id DESC', [
    locationId,
    daysAfter(at, -daysToLookBack),
    at,
  ]);
  const [last] = counts;
  if (last?.at !== since || !counts.some(({ known }) => known)) return undefined;
  return { since, cash: last.counted - (last.known?.ahead ?? 0), ahead: 0 };
}

/** The first count that found an outlet's daily drawer without what had left it by then. */
export function drawerCountedSince(
  database: AppDatabase,
  locationId: string,
  at: string,
): (DrawerCount & { known: KnownCash }) | null {
  const [count] = selectCounts(database, 'location_id = ? AND at >= ? ORDER BY at, id LIMIT 1', [locationId, at]);
  const known = count && (count.known ?? knownToOthers(database, count));
  return known ? { ...count, known } : null;
}

/**
 * The shifts in which cash may have left a drawer by the time it was counted: first those of the person who is asked for, then
 * the one that missed most.
 */
export const shiftsCountedSince = (
  database: AppDatabase,
  locationId: string,
  at: string,
  userId: string,
): Row<'shifts'>[] =>
  database.selectAll(
    `SELECT * FROM shifts WHERE location_id = ?1 AND closed_at >= ?2 AND opened_at <= ?2 AND known_cash IS NOT NULL
     ORDER BY user_id = ?3 DESC, cash_diff, id`,
    [locationId, at, userId],
  );
