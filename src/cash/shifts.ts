import type { AppDatabase } from '../core/database/database.ts';
import type { DayKey } from '../core/dates.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawerSql, isCashierShiftSql } from '../core/shift-kinds.ts';
import { compareText } from '../core/texts.ts';
import { businessDateOf } from './business-day.ts';
import { dayStartHour } from './cash-settings.ts';

/** The shift that the signed-in user opened here and has not closed yet. One at another outlet is another drawer. */
export const openShiftOfUser = ({ database, session }: RequestContext): Row<'shifts'> | null =>
  database.selectOne(
    `SELECT * FROM shifts WHERE status = 'OPEN' AND user_id = ? AND location_id = ? AND NOT ${isAutoDailyDrawerSql}
     ORDER BY opened_at, id LIMIT 1`,
    [session.userId, currentLocationId(database)],
  );

/** The shifts that cashiers have open at an outlet. */
export const cashierShiftsAt = (database: AppDatabase, locationId: string): Row<'shifts'>[] =>
  database.selectAll(`SELECT * FROM shifts WHERE status = 'OPEN' AND location_id = ? AND ${isCashierShiftSql}`, [
    locationId,
  ]);

export interface ClosedShift {
  id: string;
  number: string;
  openedAt: string;
  closedAt: string;
  countedCash: number;
}

/** The cashier's shift that an outlet closed last, if not before the given time. */
export const lastClosedShift = (database: AppDatabase, locationId: string, since = ''): ClosedShift | null =>
  database.selectOne(
    `SELECT id, number, opened_at AS openedAt, closed_at AS closedAt, coalesce(counted_cash, 0) AS countedCash FROM shifts
     WHERE location_id = ? AND closed_at >= ? AND ${isCashierShiftSql} ORDER BY closed_at DESC LIMIT 1`,
    [locationId, since],
  );

/** The daily drawers that are still open, of one outlet or of all, in the order in which their cash goes on. */
export function openAutoDrawers(database: AppDatabase, locationId: string | null): Row<'shifts'>[] {
  // Written so that the index on the status serves it: an outlet has thousands of closed drawers and one open.
  const drawers = database.selectAll<Row<'shifts'>>(
    `SELECT * FROM shifts WHERE status = 'OPEN' AND coalesce(?, location_id) = location_id AND ${isAutoDailyDrawerSql} ORDER BY id`,
    [locationId],
  );
  return drawers.sort(
    (a, b) =>
      compareText(drawerDayOf(database, a), drawerDayOf(database, b)) || drawerSequenceOf(a) - drawerSequenceOf(b),
  );
}

/** The outlet's open drawer; yesterday's stays open until today's first money comes. */
export const openDrawerOf = (database: AppDatabase, locationId: string): Row<'shifts'> | null =>
  openAutoDrawers(database, locationId).at(-1) ?? null;

/** The business day of a drawer. Its number tells, also when somebody changed the hour of the day change since. */
export function drawerDayOf(database: AppDatabase, drawer: Pick<Row<'shifts'>, 'number' | 'opened_at'>): DayKey {
  const date = datePattern.exec(drawer.number);
  return date ? `${date[1]}-${date[2]}-${date[3]}` : businessDateOf(drawer.opened_at, dayStartHour(database));
}

/** A second drawer of the same day has "-2" at the end of its number. */
export const drawerSequenceOf = ({ number }: Pick<Row<'shifts'>, 'number'>): number =>
  Number(datePattern.exec(number)?.[4] ?? 1);

const datePattern = /(\d{4})(\d{2})(\d{2})(?:-(\d+))?$/;
