import { isCountDifference } from '../cash/drawer-summary.ts';
import { scopedSalesSource } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import type { DayKey } from '../core/dates.ts';
import { customPeriod, type PeriodTimes, periodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isCashierShiftSql } from '../core/shift-kinds.ts';
import { giftCardSku } from '../customers/loyalty/member-tier.ts';
import { type SalesSummary, salesSummary } from '../finance/sales-summary.ts';
import { countedCashDiff } from './cash-difference.ts';

/**
 * A day of the store. Sales and payments are those of the outlets that the user may see; the rest is always the whole
 * store's.
 */
export interface DailyFigures extends SalesSummary, DrawerFigures, ReceivedBesides, ExpenseFigures, OrderFigures {
  day: DayKey;
  cashSales: number;
  /** What was counted too much in the drawers that day, or too little when it is below 0. */
  shiftCashDiff: number;
  /** At most five, the best first. */
  topItems: TopItem[];
}

interface DrawerFigures {
  /** Without what counts have found. */
  cashIn: number;
  cashOut: number;
  /** Shifts that wait for their cashier to close them. A daily drawer is none: the app closes it by itself. */
  openShifts: number;
}

/** Money from customers that pays for no sale of the day, in cash or not. */
interface ReceivedBesides {
  /** For sales of earlier days. */
  debtPayments: number;
  debtPaymentCount: number;
  /** For later ones: into their balance, or for work that isn't done yet. */
  prepayments: number;
  prepaymentCount: number;
}

/** Without what the owner took for private use. */
interface ExpenseFigures {
  expensesTotal: number;
  expensesCount: number;
}

interface OrderFigures {
  ordersIn: number;
  ordersPickedUp: number;
}

interface TopItem {
  variantId: string;
  name: string;
  qtyMilli: number;
}

/** From midnight to midnight, in local time. */
export function timesOfDay(day: DayKey): PeriodTimes {
  const start = new Date(`${day}T00:00`);
  return periodTimes(customPeriod(start, start));
}

export function dailyReportFigures(context: RequestContext, day: DayKey): DailyFigures {
  const { database } = context;
  const times = timesOfDay(day);
  const sales = salesSummary(context, times);
  return {
    day,
    ...sales,
    cashSales: sales.byMethod.find(({ method }) => method === 'CASH')?.amount ?? 0,
    shiftCashDiff: countedCashDiff(database, times),
    ...drawerFigures(database, times),
    ...receivedBesides(database, times),
    ...expenseFigures(database, times),
    ...orderFigures(database, times),
    topItems: topItems(context, times),
  };
}

const drawerFigures = (database: AppDatabase, times: PeriodTimes): DrawerFigures =>
  database.selectOne<DrawerFigures>(
    `WITH moved AS (SELECT type, amount FROM cash_movements
         WHERE at >= ?1 AND at <= ?2 AND (${isCountDifference}) IS NOT 1),
       worked AS (SELECT * FROM shifts WHERE opened_at <= ?2 AND (closed_at IS NULL OR closed_at >= ?1))
     SELECT (SELECT total(amount) FROM moved WHERE type = 'IN') AS cashIn,
       (SELECT total(amount) FROM moved WHERE type = 'OUT') AS cashOut,
       (SELECT count(*) FROM worked WHERE status = 'OPEN' AND ${isCashierShiftSql}) AS openShifts`,
    [...times],
  ) as DrawerFigures;

const receivedBesides = (database: AppDatabase, times: PeriodTimes): ReceivedBesides =>
  database.selectOne<ReceivedBesides>(
    `SELECT total(amount) FILTER (WHERE isForDebt) AS debtPayments, count(*) FILTER (WHERE isForDebt) AS debtPaymentCount,
       total(amount) FILTER (WHERE NOT isForDebt) AS prepayments, count(*) FILTER (WHERE NOT isForDebt) AS prepaymentCount
     FROM (SELECT amount, ref_type = 'receivable_payment' AS isForDebt FROM account_transactions
       WHERE at >= ? AND at <= ? AND direction = 'IN'
         AND ref_type IN ('receivable_payment', 'customer_credit', 'service_order'))`,
    [...times],
  ) as ReceivedBesides;

const expenseFigures = (database: AppDatabase, times: PeriodTimes): ExpenseFigures =>
  database.selectOne<ExpenseFigures>(
    `SELECT total(amount) AS expensesTotal, count(*) AS expensesCount
     FROM expenses WHERE at >= ? AND at <= ? AND voided_at IS NULL AND prive = 0`,
    [...times],
  ) as ExpenseFigures;

const orderFigures = (database: AppDatabase, times: PeriodTimes): OrderFigures =>
  database.selectOne<OrderFigures>(
    `SELECT (SELECT count(*) FROM service_orders WHERE received_at >= ?1 AND received_at <= ?2) AS ordersIn,
       (SELECT count(*) FROM service_orders WHERE picked_up_at >= ?1 AND picked_up_at <= ?2) AS ordersPickedUp`,
    [...times],
  ) as OrderFigures;

function topItems(context: RequestContext, times: PeriodTimes): TopItem[] {
  const { sql, params } = scopedSalesSource(context, null);
  return context.database.selectAll(
    `SELECT i.variant_id AS variantId, i.name_snapshot AS name, min(i.rowid) AS first,
       sum(i.qty_milli - i.refunded_qty_milli) AS qtyMilli
     FROM ${sql} AS s JOIN sale_items i ON i.sale_id = s.id
     WHERE s.at >= ? AND s.at <= ? AND s.status = 'COMPLETED' AND i.sku IS NOT '${giftCardSku}'
     GROUP BY i.variant_id ORDER BY qtyMilli DESC, first LIMIT 5`,
    [...params, ...times],
  );
}
