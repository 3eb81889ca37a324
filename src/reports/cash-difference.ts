import type { DrawerSummary } from '../cash/drawer-figures.ts';
import { isCountDifference } from '../cash/drawer-summary.ts';
import { shiftDifferenceSql } from '../cash/late-cash.ts';
import { type LocationScope, locationFilterSql } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { allOf } from '../core/database/sql-part.ts';
import type { PeriodTimes } from '../core/periods.ts';
import { isAutoDailyDrawerSql } from '../core/shift-kinds.ts';

export interface CashDifference {
  /** What was too much in some drawers, and too little in others: one doesn't make up for the other. */
  cashOver: number;
  cashShort: number;
  /** Both together: below 0 when money is missing. */
  shiftCashDiff: number;
}

/**
 * What people counted too much or too little in the drawers: at the end of their shifts, and whenever they counted a daily
 * drawer. It belongs to the day of the count. Several counts of one drawer add up, as what the first has missed may lie
 * there at the next.
 */
export function countedCashDiff(database: AppDatabase, times: PeriodTimes, scope: LocationScope): CashDifference {
  const inPeriod = (column: string) =>
    allOf(
      { sql: `${column} >= ? AND ${column} <= ?`, params: [...times] },
      locationFilterSql('shifts.location_id', scope),
    );
  const [closed, counted] = [inPeriod('closed_at'), inPeriod('m.at')];
  const { cashOver, cashShort } = database.selectOne(
    `WITH found AS (
       SELECT id AS drawer, ${shiftDifferenceSql} AS amount FROM shifts WHERE ${closed.sql}
       UNION ALL SELECT iif(${isAutoDailyDrawerSql}, shifts.location_id, shifts.id), iif(m.type = 'IN', m.amount, -m.amount)
         FROM cash_movements m JOIN shifts ON shifts.id = m.shift_id WHERE ${counted.sql} AND ${isCountDifference}),
       drawers AS (SELECT sum(amount) AS amount FROM found GROUP BY drawer)
     SELECT total(amount) FILTER (WHERE amount > 0) AS cashOver, total(-amount) FILTER (WHERE amount < 0) AS cashShort
     FROM drawers`,
    [...closed.params, ...counted.params],
  ) as Pick<CashDifference, 'cashOver' | 'cashShort'>;
  return { cashOver, cashShort, shiftCashDiff: cashOver - cashShort };
}

/** "tidak ada", "kurang 5.000", "lebih 5.000" or "kurang 5.000, lebih 2.000" */
export function cashDiffText(
  { cashOver, cashShort }: Omit<CashDifference, 'shiftCashDiff'>,
  amountText: (amount: number) => string,
): string {
  const found = [cashShort > 0 && `kurang ${amountText(cashShort)}`, cashOver > 0 && `lebih ${amountText(cashOver)}`];
  return found.filter(Boolean).join(', ') || 'tidak ada';
}

/** The same of one daily drawer; null while nobody has counted it. */
export const drawerDifference = ({ lastCountAt, countDiffIn, countDiffOut }: DrawerSummary): number | null =>
  lastCountAt === null ? null : countDiffIn - countDiffOut;
