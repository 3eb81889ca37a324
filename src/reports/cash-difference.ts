import type { DrawerSummary } from '../cash/drawer-figures.ts';
import { isCountDifference } from '../cash/drawer-summary.ts';
import { shiftDifferenceSql } from '../cash/late-cash.ts';
import { locationFilterSql } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { allOf } from '../core/database/sql-part.ts';
import type { PeriodTimes } from '../core/periods.ts';

/**
 * What people counted too much in the drawers of an outlet or of all, or too little when it is below 0: at the end of
 * their shifts, and whenever they counted a daily drawer. It belongs to the day of the count.
 */
export function countedCashDiff(database: AppDatabase, times: PeriodTimes, locationId: string | null = null): number {
  const inPeriod = (column: string) =>
    allOf(
      { sql: `${column} >= ? AND ${column} <= ?`, params: [...times] },
      locationFilterSql('shifts.location_id', locationId),
    );
  const [closed, counted] = [inPeriod('closed_at'), inPeriod('m.at')];
  const { difference } = database.selectOne(
    `SELECT (SELECT total(${shiftDifferenceSql}) FROM shifts WHERE ${closed.sql})
       + (SELECT total(iif(m.type = 'IN', m.amount, -m.amount)) FROM cash_movements m JOIN shifts ON shifts.id = m.shift_id
          WHERE ${counted.sql} AND ${isCountDifference}) AS difference`,
    [...closed.params, ...counted.params],
  ) as { difference: number };
  return difference;
}

/** The same of one daily drawer; null while nobody has counted it. */
export const drawerDifference = ({ lastCountAt, countDiffIn, countDiffOut }: DrawerSummary): number | null =>
  lastCountAt === null ? null : countDiffIn - countDiffOut;
