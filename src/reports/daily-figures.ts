import { firstCashReason } from '../cash/drawer-chain.ts';
import { isCountDifference } from '../cash/drawer-summary.ts';
import { type LocationScope, locationFilterSql, locationScopeFor } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import { allOf, type SqlPart } from '../core/database/sql-part.ts';
import type { DayKey } from '../core/dates.ts';
import { customPeriod, type PeriodTimes, periodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { entriesWithAccounts, outletOfEntry } from '../finance/cash-book.ts';
import { outletOfExpense } from '../finance/expense-list.ts';
import { type MethodTotal, refundsByMethod } from '../finance/payment-totals.ts';
import { type SalesSummary, salesSummary } from '../finance/sales-summary.ts';
import { type CashDifference, countedCashDiff } from './cash-difference.ts';
import { type CashierShifts, cashierShifts } from './cashier-shifts.ts';
import { type ItemSold, itemsSold } from './items-sold.ts';

/** A day of the outlets that the user may see. */
export interface DailyFigures
  extends SalesSummary,
    CashDifference,
    CashierShifts,
    DrawerFigures,
    ReceivedBesides,
    ExpenseFigures,
    OrderFigures {
  day: DayKey;
  cashSales: number;
  refundsByMethod: MethodTotal[];
  /** At most five, the best first. */
  topItems: ItemSold[];
}

/** Without what counts have found, and what lay in a drawer before the app kept it. */
interface DrawerFigures {
  cashIn: number;
  cashOut: number;
  /** The part of the latter that suppliers got. */
  paidToSuppliers: number;
  /** What customers got back out of these drawers, wherever they had bought. */
  cashRefunds: number;
}

/** Money from customers that pays for no sale of the day, in cash or not. */
interface ReceivedBesides {
  /** For sales of earlier days. */
  debtPayments: number;
  debtPaymentCount: number;
  /** What of it came to the drawers, and isn't among their cash in. */
  debtCash: number;
  /** For later ones: into their balance, or for work that isn't done yet. */
  prepayments: number;
  prepaymentCount: number;
}

/** Without what the owner took for private use. */
interface ExpenseFigures {
  expensesTotal: number;
  expensesCount: number;
}

/** Cancelled ones aren't among them. */
interface OrderFigures {
  ordersIn: number;
  ordersPickedUp: number;
}

/** From midnight to midnight, in local time. */
export function timesOfDay(day: DayKey): PeriodTimes {
  const start = new Date(`${day}T00:00`);
  return periodTimes(customPeriod(start, start));
}

export function dailyReportFigures(context: RequestContext, day: DayKey): DailyFigures {
  const { database, session } = context;
  const times = timesOfDay(day);
  const scope = locationScopeFor(database, session.userId, null);
  const sales = salesSummary(context, times);
  return {
    day,
    ...sales,
    cashSales: sales.byMethod.find(({ method }) => method === 'CASH')?.amount ?? 0,
    refundsByMethod: refundsByMethod(context, times),
    ...countedCashDiff(database, times, scope),
    ...cashierShifts(database, times, scope),
    ...drawerFigures(database, times, scope),
    ...receivedBesides(database, times, scope),
    ...expenseFigures(database, times, scope),
    ...orderFigures(database, times, scope),
    topItems: itemsSold(context, times).slice(0, 5),
  };
}

const within = (column: string, times: PeriodTimes, outletColumn: string, scope: LocationScope): SqlPart =>
  allOf({ sql: `${column} >= ? AND ${column} <= ?`, params: [...times] }, locationFilterSql(outletColumn, scope));

/**
 * An expense may name a day before its drawer was opened: the money left when that was. Where a clock stood ahead at the
 * opening, the money was noted before it, and keeps its time.
 */
const movedAtSql = 'iif(m.at < s.opened_at AND s.opened_at <= m.created_at, s.opened_at, m.at)';

function drawerFigures(database: AppDatabase, times: PeriodTimes, scope: LocationScope): DrawerFigures {
  const moved = allOf(
    // For the indexes: a sum over all years would keep the till waiting.
    {
      sql: '(m.at BETWEEN ? AND ? OR m.shift_id IN (SELECT id FROM shifts WHERE opened_at BETWEEN ? AND ?))',
      params: [...times, ...times],
    },
    within(movedAtSql, times, 's.location_id', scope),
  );
  const returned = within('r.at', times, 's.location_id', scope);
  return database.selectOne<DrawerFigures>(
    `SELECT total(m.amount) FILTER (WHERE m.type = 'IN') AS cashIn, total(m.amount) FILTER (WHERE m.type = 'OUT') AS cashOut,
       total(m.amount) FILTER (WHERE m.type = 'OUT' AND EXISTS (
         SELECT 1 FROM account_transactions t WHERE t.id = m.id AND t.category IN ('PURCHASE', 'AP_PAYMENT'))) AS paidToSuppliers,
       (SELECT total(r.total - r.receivable_credit) FROM refunds r JOIN shifts s ON s.id = r.shift_id
        WHERE ${returned.sql} AND r.method = 'CASH') AS cashRefunds
     FROM cash_movements m JOIN shifts s ON s.id = m.shift_id
     WHERE ${moved.sql} AND (${isCountDifference}) IS NOT 1 AND m.reason IS NOT '${firstCashReason}'`,
    [...returned.params, ...moved.params],
  ) as DrawerFigures;
}

function receivedBesides(database: AppDatabase, times: PeriodTimes, scope: LocationScope): ReceivedBesides {
  const { sql, params } = within('t.at', times, outletOfEntry, scope);
  return database.selectOne<ReceivedBesides>(
    `SELECT total(amount) FILTER (WHERE isForDebt) AS debtPayments, count(*) FILTER (WHERE isForDebt) AS debtPaymentCount,
       total(amount) FILTER (WHERE isForDebt AND isInDrawer) AS debtCash,
       total(amount) FILTER (WHERE NOT isForDebt) AS prepayments, count(*) FILTER (WHERE NOT isForDebt) AS prepaymentCount
     FROM (SELECT t.amount, t.ref_type = 'receivable_payment' AS isForDebt,
         a.type = 'CASH_DRAWER' AND NOT EXISTS (SELECT 1 FROM cash_movements m WHERE m.id = t.id) AS isInDrawer
       FROM ${entriesWithAccounts}
       WHERE ${sql} AND t.direction = 'IN' AND t.ref_type IN ('receivable_payment', 'customer_credit', 'service_order'))`,
    params,
  ) as ReceivedBesides;
}

function expenseFigures(database: AppDatabase, times: PeriodTimes, scope: LocationScope): ExpenseFigures {
  const { sql, params } = within('e.at', times, outletOfExpense, scope);
  return database.selectOne<ExpenseFigures>(
    `SELECT total(e.amount) AS expensesTotal, count(*) AS expensesCount
     FROM expenses e WHERE ${sql} AND e.voided_at IS NULL AND e.prive = 0`,
    params,
  ) as ExpenseFigures;
}

function orderFigures(database: AppDatabase, times: PeriodTimes, scope: LocationScope): OrderFigures {
  if (!hasTable(database, 'service_orders')) return { ordersIn: 0, ordersPickedUp: 0 };
  const count = (column: string): number => {
    const { sql, params } = within(column, times, '+location_id', scope);
    const counted = `SELECT count(*) AS count FROM service_orders WHERE ${sql} AND +status <> 'CANCELLED'`;
    return (database.selectOne(counted, params) as { count: number }).count;
  };
  return { ordersIn: count('received_at'), ordersPickedUp: count('picked_up_at') };
}
