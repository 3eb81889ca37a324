import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { type DayKey, daysBetween } from '../core/dates.ts';
import { stableTextId } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { dailyDrawerNote, drawerNoteAfterShift, isAutoDailyDrawerSql } from '../core/shift-kinds.ts';
import { nowIso } from '../core/time.ts';
import { timeOfDayLabel } from './business-day.ts';
import { currentBusinessDate, persistDefaultCashMode } from './cash-settings.ts';
import { type DrawerChain, expectedCashOf } from './drawer-chain.ts';
import { currentDrawerChain } from './drawer-checkpoints.ts';
import { nextDrawerOpening } from './drawer-opening.ts';
import { lastCountOf } from './drawer-summary.ts';
import { drawerDayOf, openAutoDrawers } from './shifts.ts';

/**
 * The outlet's drawer of today, for money that is about to be booked. The first money of a day closes what earlier
 * days left open and opens the new drawer with the cash that should be there; nothing runs at midnight. Where a clock is a
 * little ahead, people go on in the drawer of tomorrow, but in none that is later.
 */
export function ensureDailyDrawer(context: RequestContext): Row<'shifts'> {
  const { database } = context;
  const locationId = currentLocationId(database);
  const today = currentBusinessDate(database);
  const open = openAutoDrawers(database, locationId);
  const last = open.at(-1);
  const current = last && drawerDayOf(database, last) >= today ? last : null;
  if (current && open.length === 1 && !isFarAhead(drawerDayOf(database, current), today)) return current;
  const chain = currentDrawerChain(database, locationId);
  return runInTransaction(database, () => {
    if (bringBackDrawers(context, locationId, today, chain)) return ensureDailyDrawer(context);
    for (const drawer of open) if (drawer !== current) autoCloseDrawer(context, drawer, chain);
    return current ?? openNewDrawer(context, locationId, today, chain);
  });
}

/** After today and tomorrow. */
const isFarAhead = (day: DayKey, today: DayKey): boolean => daysBetween(today, day) > 1;

/**
 * A clock that once stood a year ahead leaves a drawer of next year, and every new one would have to follow it. So it
 * becomes one of today, with all that is in it. Tells whether there was any. Where there are many such days, they are real,
 * and it is this phone's clock that is behind.
 */
function bringBackDrawers(
  { database, session }: RequestContext,
  locationId: string,
  today: DayKey,
  chain: DrawerChain,
): boolean {
  const now = nowIso();
  const ahead = [...chain].filter(([, { day }]) => isFarAhead(day, today));
  const { later } = database.selectOne(
    `SELECT count(*) AS later FROM shifts WHERE location_id = ? AND opened_at > ? AND ${isAutoDailyDrawerSql}`,
    [locationId, now],
  ) as { later: number };
  if (ahead.length === 0 || later > 3) return false;
  const notLater = <Time extends string | null>(at: Time) => (at !== null && at > now ? now : at);
  for (const [id, { openedAt, closedAt }] of ahead) {
    // The first of today has an id that all phones know: one that hasn't heard of this may open it.
    const { number } = freeDrawerName(database, locationId, today, 2);
    const change = { number, opened_at: notLater(openedAt), closed_at: notLater(closedAt) };
    updateWhere(database, 'shifts', change, 'id = ?', [id]);
    writeAuditLog(database, session.userId, 'UPDATE', 'shifts', { entityId: id, after: change });
  }
  return true;
}

function openNewDrawer(
  { database, session }: RequestContext,
  locationId: string,
  today: DayKey,
  chain: DrawerChain,
): Row<'shifts'> {
  const { cash: openingCash, shift } = nextDrawerOpening(database, locationId, chain);
  const last = [...chain.values()].at(-1);
  // Never a day before the last drawer's, though the clock or the day change was set back: its cash would count twice.
  const day = last && last.day > today ? last.day : today;
  const { id, number } = freeDrawerName(database, locationId, day, last?.day === day ? last.sequence + 1 : 1);
  const now = nowIso();
  insertRow(database, 'shifts', {
    id,
    number,
    user_id: session.userId,
    location_id: locationId,
    status: 'OPEN',
    opened_at: now,
    opening_cash: openingCash,
    note: shift ? drawerNoteAfterShift(shift.number) : dailyDrawerNote,
    created_at: now,
    updated_at: now,
  });
  writeAuditLog(database, session.userId, 'CASH_DAY_OPEN', 'shifts', {
    entityId: id,
    after: { number, day, openingCash, first: chain.size === 0 },
  });
  persistDefaultCashMode(database, session.userId, 'NO_SHIFT');
  return findRow(database, 'shifts', id) as Row<'shifts'>;
}

/** Closes the open daily drawers of one outlet, or of all, for cashiers who now have shifts of their own. */
export function closeDailyDrawers(context: RequestContext, locationId: string | null): void {
  const drawers = openAutoDrawers(context.database, locationId);
  if (drawers.length === 0) return;
  runInTransaction(context.database, () => {
    for (const drawer of drawers) autoCloseDrawer(context, drawer);
  });
}

/** Nobody counts here, so what should be in the drawer counts as what is. */
function autoCloseDrawer({ database, session }: RequestContext, drawer: Row<'shifts'>, chain?: DrawerChain): void {
  const expectedCash = expectedCashOf(database, drawer, chain);
  const countedAt = lastCountOf(database, drawer.id);
  const now = nowIso();
  const closed = {
    status: 'CLOSED',
    closed_at: now,
    expected_cash: expectedCash,
    counted_cash: expectedCash,
    cash_diff: 0,
    note: `${drawer.note}\n${countedAt ? `Ditutup otomatis, dihitung jam ${timeOfDayLabel(countedAt)}` : 'Ditutup otomatis, uang tidak dihitung'}`,
  };
  updateWhere(database, 'shifts', closed, 'id = ?', [drawer.id]);
  writeAuditLog(database, session.userId, 'CASH_DAY_CLOSE_AUTO', 'shifts', {
    entityId: drawer.id,
    before: { status: 'OPEN' },
    after: closed,
  });
}

/** The next drawer of the day whose id and number are free; an outlet's code may have belonged to another before. */
function freeDrawerName(
  database: AppDatabase,
  locationId: string,
  day: DayKey,
  sequence: number,
): { id: string; number: string } {
  const name = drawerIdAndNumber(locationId, drawerLocationCode(database, locationId), day, sequence);
  const taken = database.selectOne('SELECT 1 FROM shifts WHERE id = ? OR number = ?', [name.id, name.number]);
  return taken ? freeDrawerName(database, locationId, day, sequence + 1) : name;
}

/** Two devices of an outlet that open the same day's drawer make the same row, which then meets in the sync. */
function drawerIdAndNumber(
  locationId: string,
  locationCode: string | null,
  day: DayKey,
  sequence: number,
): { id: string; number: string } {
  const date = day.replaceAll('-', '');
  const again = sequence > 1;
  const key = `cash-day|${locationId}|${date}${again ? `|${sequence}` : ''}`;
  return {
    id: stableTextId(key),
    number: ['LACI', locationCode, date, again ? sequence : null].filter((part) => part !== null).join('-'),
  };
}

/** What tells the drawers of several outlets apart; the main outlet needs no code. */
function drawerLocationCode(database: AppDatabase, locationId: string): string | null {
  const outlet = database.selectOne<{ code: string | null; isBranch: boolean }>(
    `SELECT code, is_default = 0 AND EXISTS (SELECT 1 FROM locations WHERE is_default = 1) AS isBranch
     FROM locations WHERE id = ?`,
    [locationId],
  );
  const code = outlet?.code?.trim() || (outlet?.isBranch ? locationId.replaceAll('-', '').slice(0, 4) : '');
  return code === '' ? null : code.toUpperCase();
}
