import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, insertRow, updateWhere } from '../core/database/rows.ts';
import { voidEntryId } from '../core/ids.ts';
import { readJson } from '../core/json.ts';
import type { Row } from '../core/schema/contract.ts';
import { isCashierShiftSql } from '../core/shift-kinds.ts';
import { sumOf } from '../core/sum-of.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { daysAfter, isRecent, latestPossible, millisecondsAfter, nowIso } from '../core/time.ts';
import { type StoredSum, sumUpgrade } from '../sync/stored-sums.ts';
import { shiftCountSums } from './late-cash.ts';

// Somebody without a shift of their own, mostly the owner, takes cash out of a cashier's drawer or brings it there. Their
// phone may not have heard who has one open by now. So the entry in the account notes when that was, and each phone finds
// the shift by itself, from the same rows, as soon as it knows of it.

const noteShape = v.object({
  locationId: v.string(),
  at: v.string(),
  /** Where it was as far as that phone knew. */
  shiftId: v.nullable(v.string()),
  reason: v.string(),
});

/** What an entry of an account says of the cashier's drawer behind that. */
export type DrawerNote = v.InferOutput<typeof noteShape>;

type Entry = Row<'account_transactions'>;

export const drawerNoteOf = (entry: Entry | null): DrawerNote | null => readJson(entry?.drawer_json, noteShape);

/** A time, or now, but after each closing that this phone has heard of, also where its clock is behind. */
export function timeAfterClosings(database: AppDatabase, locationId: string, at = nowIso()): string {
  const { last } = database.selectOne(
    `SELECT max(closed_at) AS last FROM shifts WHERE location_id = ? AND closed_at < ? AND ${isCashierShiftSql}`,
    [locationId, latestPossible(at)],
  ) as { last: string | null };
  return last === null || last < at ? at : millisecondsAfter(last, 1);
}

/** Notes with an entry that it moved a cashier's cash. Gives the shift in which it did, by all that is known here. */
export function bookOwnersCash(database: AppDatabase, entryId: string, note: DrawerNote): string | null {
  const drawer_json = JSON.stringify(note);
  updateWhere(database, 'account_transactions', { drawer_json }, 'id = ? AND drawer_json IS NULL', [entryId]);
  bookOnShifts(database, [entryId]);
  const entry = findRow(database, 'account_transactions', entryId);
  return entry && (findRow(database, 'cash_movements', movementIdOf(entry))?.shift_id ?? null);
}

/** A void has had an id of its own in the drawer for long: two phones may take the same back. */
const movementIdOf = ({ id, ref_type: refType, ref_id: refId }: Entry): string =>
  refType === 'expense_void' ? voidEntryId(refId as string, 'drawer') : id;

/** In days: nobody forgets a shift for as long. */
const longestShift = 60;

/** The shift whose cash an entry has moved; null where it lay in none, or where the shift finds it without this. */
function shiftOf(database: AppDatabase, entry: Entry, { locationId, at, shiftId }: DrawerNote): string | null {
  const { ref_type: refType, user_id: userId } = entry;
  if (paidFromNone(database, entry)) return null;
  const openThen = (since = daysAfter(at, -longestShift)) =>
    database.selectOne<{ id: string; isOwn: boolean }>(
      // The plus keeps SQLite from reading all shifts that an outlet ever had.
      `SELECT id, user_id IS ?4 AS isOwn FROM shifts WHERE +location_id = ?1 AND opened_at > ?3 AND opened_at <= ?2
         AND (closed_at IS NULL OR closed_at >= ?2) AND ${isCashierShiftSql}
       ORDER BY isOwn DESC, opened_at, id LIMIT 1`,
      [locationId, at, since, userId],
    );
  // Money for a debt is in the shift of who took it.
  if (refType === 'receivable_payment' && openThen()?.isOwn) return null;
  if (shiftId === null) return openThen()?.id ?? null;
  const shift = findRow(database, 'shifts', shiftId);
  // It is still on its way here.
  if (!shift) return null;
  const { closed_at: closedAt } = shift;
  if (closedAt !== null && closedAt < at) return openThen(closedAt)?.id ?? null;
  // The cash of a voided sale is missing from its own shift anyway.
  return refType === 'sale_void' ? null : shiftId;
}

/** The expense that an entry takes back, if its money came from no drawer: it goes back to none. */
function paidFromNone(database: AppDatabase, { ref_type: refType, ref_id: refId }: Entry): Entry | null {
  const expense = refType === 'expense_void' ? findRow(database, 'account_transactions', refId) : null;
  const paid = drawerNoteOf(expense);
  return expense && paid && shiftOf(database, expense, paid) === null ? expense : null;
}

function bookOnShifts(database: AppDatabase, entryIds: readonly string[]): void {
  const changed = new Set<string>();
  const entries = database.selectAll<Entry>(
    'SELECT * FROM account_transactions WHERE id IN (SELECT value FROM json_each(?)) AND drawer_json IS NOT NULL',
    [JSON.stringify(entryIds)],
  );
  for (const entry of entries) {
    const note = drawerNoteOf(entry);
    if (!note) continue;
    const shiftId = shiftOf(database, entry, note);
    const id = movementIdOf(entry);
    const booked = findRow(database, 'cash_movements', id);
    if ((booked?.shift_id ?? null) === shiftId && (booked?.at ?? note.at) === note.at) continue;
    const { at, reason } = note;
    const { direction: type, amount, user_id, created_at } = entry;
    if (shiftId === null) database.execute('DELETE FROM cash_movements WHERE id = ?', [id]);
    else if (booked) updateWhere(database, 'cash_movements', { shift_id: shiftId, at, created_at }, 'id = ?', [id]);
    else {
      insertRow(database, 'cash_movements', { id, shift_id: shiftId, at, type, amount, reason, user_id, created_at });
    }
    for (const touched of [booked?.shift_id, shiftId]) if (touched) changed.add(touched);
  }
  if (changed.size > 0) writeSilently(database, () => shiftCountSums.recount(database, [...changed]));
}

const notedSince = (database: AppDatabase, locationId: string, at: string): Entry[] =>
  database.selectAll(
    `SELECT * FROM account_transactions WHERE drawer_json IS NOT NULL
       AND drawer_json ->> '$.locationId' = ? AND drawer_json ->> '$.at' >= ?`,
    [locationId, at],
  );

/** What such entries have brought to a drawer, less what they took, since it was counted and nobody has it open. */
export function movedSinceCount(database: AppDatabase, locationId: string, countedAt: string): number {
  // Cash of an earlier time that is noted only now was missing in that count.
  const isSince = (entry: Entry) =>
    (drawerNoteOf(entry)?.at ?? '') >= countedAt &&
    (entry.at >= countedAt || isRecent(entry.at, 60_000, new Date(entry.created_at)));
  const moved = notedSince(database, locationId, countedAt).filter((entry) =>
    isSince(paidFromNone(database, entry) ?? entry),
  );
  return sumOf(moved.map(({ direction, amount }) => (direction === 'IN' ? amount : -amount)));
}

/** The cash movements of such entries. They stand before the counts, which rest on them. */
export const ownersCash: StoredSum = {
  find(database, rows) {
    const idsIn = (table: string) => JSON.stringify(rows.get(table) ?? []);
    const opened = database.selectAll<{ locationId: string; since: string }>(
      `SELECT location_id AS locationId, min(opened_at) AS since FROM shifts
       WHERE id IN (SELECT value FROM json_each(?1))
         OR id IN (SELECT shift_id FROM cash_movements WHERE id IN (SELECT value FROM json_each(?2)))
       GROUP BY location_id`,
      [idsIn('shifts'), idsIn('cash_movements')],
    );
    // The movement of a void doesn't name its entry, but has the same amount.
    const voided = database.selectAll<{ id: string }>(
      `SELECT id FROM account_transactions WHERE ref_type = 'expense_void' AND drawer_json IS NOT NULL
         AND amount IN (SELECT amount FROM cash_movements WHERE id IN (SELECT value FROM json_each(?)))`,
      [idsIn('cash_movements')],
    );
    return [
      ...(rows.get('account_transactions') ?? []),
      ...(rows.get('cash_movements') ?? []),
      ...voided.map(({ id }) => id),
      ...opened.flatMap(({ locationId, since }) => notedSince(database, locationId, since).map(({ id }) => id)),
    ];
  },
  recount: bookOnShifts,
};

/**
 * Before somebody counts a drawer, to open or to close a shift: what their phone has heard of had happened by then, whatever
 * the clock said that noted it. That is the cash of the given shift, or of none.
 */
export function dateBeforeCount(database: AppDatabase, locationId: string, shiftId: string | null, now: string): void {
  const at = millisecondsAfter(now, -1);
  const counted = notedSince(database, locationId, now).filter(
    (entry) => (findRow(database, 'cash_movements', movementIdOf(entry))?.shift_id ?? null) === shiftId,
  );
  for (const entry of counted) {
    const drawer_json = JSON.stringify({ ...drawerNoteOf(entry), at });
    updateWhere(database, 'account_transactions', { drawer_json, created_at: at }, 'id = ?', [entry.id]);
  }
  const ids = counted.map(({ id }) => id);
  bookOnShifts(database, ids);
}

/** By a clock that is behind, a shift may have been opened before others that run: all phones must find the same. */
export const findAfterOpening = (database: AppDatabase, shiftId: string): void =>
  bookOnShifts(database, ownersCash.find(database, new Map([['shifts', [shiftId]]]), 'after'));

/** Version 0.3.1 has done this under another name, and lost sight of what two phones had both taken back. */
export const ownersCashUpgrade = sumUpgrade(
  'upgrade_owners_cash_and_voids',
  ownersCash,
  'SELECT id FROM account_transactions WHERE drawer_json IS NOT NULL',
);
