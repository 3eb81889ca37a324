import { cashRecordingMode } from '../cash/cash-settings.ts';
import { type LocationScope, locationFilterSql } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { allOf } from '../core/database/sql-part.ts';
import type { PeriodTimes } from '../core/periods.ts';
import { isCashierShiftSql } from '../core/shift-kinds.ts';

export interface CashierShifts {
  /** Whether cashiers answer for shifts, or did in that time. Where they don't, no report speaks of shifts. */
  hasShifts: boolean;
  /** Shifts that wait for their cashier to close them. A daily drawer is none: the app closes it by itself. */
  openShifts: number;
}

/** The shifts of some outlets that a period has touched. */
export function cashierShifts(database: AppDatabase, [start, end]: PeriodTimes, scope: LocationScope): CashierShifts {
  const { sql, params } = allOf(
    { sql: `opened_at <= ? AND (closed_at IS NULL OR closed_at >= ?) AND ${isCashierShiftSql}`, params: [end, start] },
    locationFilterSql('location_id', scope),
  );
  const { count, openShifts } = database.selectOne(
    `SELECT count(*) AS count, count(*) FILTER (WHERE status = 'OPEN') AS openShifts FROM shifts WHERE ${sql}`,
    params,
  ) as { count: number; openShifts: number };
  return { hasShifts: count > 0 || cashRecordingMode(database) === 'SHIFT', openShifts };
}
