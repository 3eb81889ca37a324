import { autoDrawerChain, type DrawerChain } from '../cash/drawer-chain.ts';
import { type DrawerSummary, expectedAtClose } from '../cash/drawer-figures.ts';
import { drawerSummary } from '../cash/drawer-summary.ts';
import { shiftDifference } from '../cash/late-cash.ts';
import { summarizeShift } from '../cash/shift-summary.ts';
import { hasPermission, type LocationScope, locationFilterSql } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { allOf } from '../core/database/sql-part.ts';
import { AppError } from '../core/errors.ts';
import { groupBy } from '../core/group-by.ts';
import type { Steps } from '../core/long-work.ts';
import type { PeriodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';
import { sumOf } from '../core/sum-of.ts';
import { compareText } from '../core/texts.ts';
import { type CountedCash, countedCashOf, drawerDifference } from './cash-difference.ts';

/** A cashier's shift or a day of the drawer, in figures. */
export interface ShiftReportRow {
  id: string;
  number: string;
  userId: string;
  userName: string;
  locationId: string;
  locationName: string;
  status: string;
  openedAt: string;
  closedAt: string | null;
  openingCash: number;
  transactions: number;
  salesTotal: number;
  cashSales: number;
  cashIn: number;
  cashOut: number;
  refunds: number;
  voids: number;
  expectedCash: number;
  countedCash: number | null;
  cashDiff: number | null;
  /** What was noted on a cashier's shift. */
  note: string | null;
  /** Null for a cashier's shift. */
  dailyDrawer: DrawerSummary | null;
}

export const isCashierShift = ({ dailyDrawer }: ShiftReportRow): boolean => dailyDrawer === null;

/** What a cashier did at an outlet, over several shifts. */
export interface ShiftUserTotals
  extends Pick<ShiftReportRow, 'userId' | 'userName' | 'locationId' | 'locationName'>,
    CountedCash {
  shifts: number;
  transactions: number;
  salesTotal: number;
  refunds: number;
  voids: number;
  cashDiff: number;
}

type OpenedShift = Row<'shifts'> & { userName: string | null; locationName: string | null };

/** All shifts and drawers that were opened in a period, the oldest first. A year has hundreds: each is a step. */
export function* shiftReport(
  context: RequestContext,
  times: PeriodTimes,
  scope: LocationScope,
): Steps<ShiftReportRow[]> {
  if (!hasPermission(context, 'reports.view') && !hasPermission(context, 'services.manage')) {
    throw new AppError('FORBIDDEN', 'Anda tidak memiliki akses laporan');
  }
  const { database } = context;
  const shifts = shiftsOpenedIn(database, times, scope);
  const chains = new Map<string, DrawerChain>();
  const rows: ShiftReportRow[] = [];
  for (const shift of shifts) {
    const { location_id, opened_at } = shift;
    if (isAutoDailyDrawer(shift) && !chains.has(location_id)) {
      chains.set(location_id, autoDrawerChain(database, location_id, opened_at));
    }
    rows.push(reportRow(database, shift, chains.get(location_id)));
    yield { done: rows.length, total: shifts.length };
  }
  return rows;
}

function shiftsOpenedIn(database: AppDatabase, times: PeriodTimes, scope: LocationScope): OpenedShift[] {
  const { sql, params } = allOf(
    { sql: 's.opened_at >= ? AND s.opened_at <= ?', params: [...times] },
    locationFilterSql('s.location_id', scope),
  );
  return database.selectAll(
    `SELECT s.*, u.name AS userName, l.name AS locationName
     FROM shifts s LEFT JOIN users u ON u.id = s.user_id LEFT JOIN locations l ON l.id = s.location_id
     WHERE ${sql} ORDER BY s.opened_at`,
    params,
  );
}

function reportRow(database: AppDatabase, opened: OpenedShift, chain: DrawerChain | undefined): ShiftReportRow {
  const { userName, locationName, ...shift } = opened;
  const dailyDrawer = isAutoDailyDrawer(shift) ? drawerSummary(database, shift, chain) : null;
  const summary = dailyDrawer?.summary ?? summarizeShift(database, shift);
  const { counted_cash: countedCash } = shift;
  const cashDiff = dailyDrawer ? drawerDifference(dailyDrawer) : shiftDifference(database, shift.id);
  const isCounted = !dailyDrawer && countedCash !== null && cashDiff !== null;
  const expectedCash = isCounted ? countedCash - cashDiff : expectedAtClose(shift, summary);
  return {
    id: shift.id,
    number: shift.number,
    userId: shift.user_id,
    userName: userName ?? '-',
    locationId: shift.location_id,
    locationName: locationName ?? '-',
    status: shift.status,
    openedAt: shift.opened_at,
    closedAt: shift.closed_at,
    openingCash: summary.openingCash,
    transactions: summary.completedCount,
    salesTotal: summary.completedTotal,
    cashSales: summary.cashSales,
    cashIn: summary.cashIn,
    cashOut: summary.cashOut,
    refunds: summary.refundTotal,
    voids: summary.voidedCount,
    expectedCash,
    // Nobody counts a daily drawer to close it: what should be there goes on to the next day.
    countedCash: dailyDrawer && shift.status === 'CLOSED' ? expectedCash : countedCash,
    cashDiff,
    note: dailyDrawer ? null : shift.note,
    dailyDrawer,
  };
}

/** Sorted by outlet. Who works at two has a total at each. */
export function shiftTotalsByOutletAndUser(rows: readonly ShiftReportRow[]): ShiftUserTotals[] {
  return [...groupBy(rows, ({ locationId, userId }) => `${locationId}|${userId}`).values()]
    .map((worked) => {
      const { userId, userName, locationId, locationName } = worked[0] as ShiftReportRow;
      const totalOf = (figure: 'transactions' | 'salesTotal' | 'refunds' | 'voids' | 'cashDiff') =>
        sumOf(worked.map((row) => row[figure] ?? 0));
      return {
        userId,
        userName,
        locationId,
        locationName,
        shifts: worked.length,
        transactions: totalOf('transactions'),
        salesTotal: totalOf('salesTotal'),
        refunds: totalOf('refunds'),
        voids: totalOf('voids'),
        cashDiff: totalOf('cashDiff'),
        ...countedCashOf(worked.map(({ cashDiff }) => cashDiff)),
      };
    })
    .sort((a, b) => compareText(a.locationName, b.locationName));
}
