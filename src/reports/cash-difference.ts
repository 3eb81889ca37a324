import type { DrawerSummary } from '../cash/drawer-figures.ts';
import { isCountDifference } from '../cash/drawer-summary.ts';
import { shiftDifferenceSql } from '../cash/late-cash.ts';
import { type LocationScope, locationFilterSql } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { allOf } from '../core/database/sql-part.ts';
import type { PeriodTimes } from '../core/periods.ts';
import { isAutoDailyDrawerSql, isCashierShiftSql } from '../core/shift-kinds.ts';
import { sumOf } from '../core/sum-of.ts';

export interface CountedCash {
  /** What was too much in some drawers, and too little in others: one doesn't make up for the other. */
  cashOver: number;
  cashShort: number;
  /** Whether anybody has counted at all, and not only the change before the first sale. */
  isCounted: boolean;
}

export interface CashDifference extends CountedCash {
  /** What was too much less what was too little: below 0 when money is missing. */
  shiftCashDiff: number;
}

/**
 * What people counted too much or too little in the drawers: at the end of their shifts, and whenever they counted a daily
 * drawer. It belongs to the day of the count. Several counts of one drawer add up, as what the first has missed may lie
 * there at the next.
 */
export function countedCashDiff(database: AppDatabase, times: PeriodTimes, scope: LocationScope): CashDifference {
  const inPeriod = (column: string, outletColumn = 'shifts.location_id') =>
    allOf({ sql: `${column} >= ? AND ${column} <= ?`, params: [...times] }, locationFilterSql(outletColumn, scope));
  const [closed, found, counted] = [inPeriod('closed_at'), inPeriod('m.at'), inPeriod('at', 'location_id')];
  const sold = inPeriod('s.at', 's.location_id');
  const difference = database.selectOne(
    `WITH found AS (
       SELECT id AS drawer, ${shiftDifferenceSql} AS amount FROM shifts WHERE ${closed.sql}
       UNION ALL SELECT iif(${isAutoDailyDrawerSql}, shifts.location_id, shifts.id), iif(m.type = 'IN', m.amount, -m.amount)
         FROM cash_movements m JOIN shifts ON shifts.id = m.shift_id WHERE ${found.sql} AND ${isCountDifference}),
       drawers AS (SELECT sum(amount) AS amount FROM found GROUP BY drawer)
     SELECT total(amount) FILTER (WHERE amount > 0) AS cashOver, total(-amount) FILTER (WHERE amount < 0) AS cashShort,
       EXISTS (SELECT 1 FROM shifts WHERE ${closed.sql} AND ${isCashierShiftSql})
       OR EXISTS (SELECT 1 FROM audit_logs WHERE ${counted.sql} AND action = 'CASH_COUNT' AND at > coalesce(
         (SELECT s.at FROM sales s JOIN payments p ON p.sale_id = s.id
          WHERE ${sold.sql} AND p.method = 'CASH' ORDER BY s.at LIMIT 1), '')) AS isCounted
     FROM drawers`,
    [...closed.params, ...found.params, ...closed.params, ...counted.params, ...sold.params],
  ) as CountedCash;
  return { ...difference, shiftCashDiff: difference.cashOver - difference.cashShort };
}

/** "tidak ada", "kurang 5.000", "lebih 5.000", "kurang 5.000, lebih 2.000" or "belum dihitung" */
export function cashDiffText(
  { cashOver, cashShort, isCounted }: CountedCash,
  amountText: (amount: number) => string,
  rightText = 'tidak ada',
): string {
  const found = [cashShort > 0 && `kurang ${amountText(cashShort)}`, cashOver > 0 && `lebih ${amountText(cashOver)}`];
  return found.filter(Boolean).join(', ') || (isCounted ? rightText : 'belum dihitung');
}

/** Of shifts by how much each was wrong; null where nobody has counted. */
export function countedCashOf(differences: readonly (number | null)[]): CountedCash {
  const counted = differences.filter((difference) => difference !== null);
  return {
    cashOver: sumOf(counted.map((difference) => Math.max(difference, 0))),
    cashShort: sumOf(counted.map((difference) => Math.max(-difference, 0))),
    isCounted: counted.length > 0,
  };
}

/** What counts of one daily drawer have found; null while nobody has counted it. */
export const drawerDifference = ({ lastCountAt, countDiffIn, countDiffOut }: DrawerSummary): number | null =>
  lastCountAt === null ? null : countDiffIn - countDiffOut;
