import { selectInventoryRows } from '../catalog/inventory-list.ts';
import { isLow } from '../catalog/stock-totals.ts';
import { matchingText } from '../catalog/variant-query.ts';
import { type InventoryVariantRow, variantDisplayName } from '../catalog/variant-rows.ts';
import { commissionSums } from '../commissions/commission-lines.ts';
import { hasPermission, locationFilterSql } from '../core/access.ts';
import { costsRight } from '../core/config/roles.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { allOf } from '../core/database/sql-part.ts';
import { underWay } from '../core/files/rows.ts';
import { currentLocationId } from '../core/location.ts';
import type { Steps } from '../core/long-work.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import { monthsOf, type PeriodSelection, type PeriodTimes, periodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import type { PaymentTotal } from '../finance/payment-totals.ts';
import { salesSummary } from '../finance/sales-summary.ts';
import { isDeclinedSql } from '../service_orders/line-approvals.ts';
import { seesSeveralOutlets } from '../staff/outlet-access.ts';
import { countJobs, type JobCounts } from '../workshop/job-counts.ts';
import { countDueServices } from '../workshop/service-reminders.ts';
import { listMechanics, type MechanicWork, type WorkshopReportMechanic, workOfMechanics } from './mechanic-work.ts';
import {
  addUp,
  brandLabel,
  fetchedVehicles,
  groupedBy,
  mostOf,
  ordersPickedUpIn,
  type SoldWork,
  soldOnOrders,
  typeLabel,
  type VehicleGroup,
} from './picked-up-work.ts';
import { type WarrantyReport, warrantyOrderReport } from './warranty-report.ts';

/**
 * What the workshop did in a period. Orders are those of this device's outlet; sales and payments those of all that the
 * user may see.
 */
export interface WorkshopReport extends OrderCounts, PickedUpWork {
  /** A screen shows this report until that of another period is there. */
  period: PeriodSelection;
  /** How it stands now, whatever the period. */
  jobs: JobCounts;
  netAfterRefunds: number;
  /** Whether sales and payments are those of several outlets. */
  isOfAllOutlets: boolean;
  paymentMethods: PaymentTotal[];
  lowStock: LowStockRow[];
  declinedWork: DeclinedWorkRow[];
  /** Vehicles that should come for service, or should have. */
  serviceDue: number;
  warranty: WarrantyReport;
  hasSeveralOutlets: boolean;
}

/** What the vehicles brought that were fetched, without tax and less what came back. */
interface PickedUpWork {
  serviceRevenue: number;
  partRevenue: number;
  /** Null for who may not see what things cost. */
  partCost: number | null;
  topParts: SoldWork[];
  topServices: SoldWork[];
  mechanics: WorkshopReportMechanic[];
  vehicleTypes: VehicleGroup[];
  brands: VehicleGroup[];
}

interface OrderCounts {
  received: number;
  pickedUp: number;
  cancelled: number;
}

interface LowStockRow extends Pick<InventoryVariantRow, 'variantId' | 'onHandMilli' | 'minStockMilli'> {
  name: string;
}

/** What a customer didn't want to have done, this time. */
interface DeclinedWorkRow {
  lineId: string;
  orderNumber: string;
  plate: string;
  description: string;
  value: number;
}

export function* buildWorkshopReport(context: RequestContext, period: PeriodSelection): Steps<WorkshopReport> {
  const { database } = context;
  const times = periodTimes(period);
  const hasSeveralOutlets = hasMultipleStores(database);
  const outletId = hasSeveralOutlets ? currentLocationId(database) : null;
  const work = yield* pickedUpWork(context, times, outletId);
  const { netAfterRefunds, byMethod } = salesSummary(context, times);
  yield underWay;
  const declinedWork = listDeclinedWork(database, times, outletId);
  yield underWay;
  return {
    period,
    jobs: countJobs(database),
    ...orderCounts(database, times, outletId),
    ...work,
    netAfterRefunds,
    isOfAllOutlets: seesSeveralOutlets(context),
    paymentMethods: byMethod,
    lowStock: listLowStock(context),
    declinedWork,
    serviceDue: countDueServices(context.database),
    warranty: warrantyOrderReport(database, times),
    hasSeveralOutlets,
  };
}

const listLength = 20;

/** Reads a month at a time: customers at the till don't wait for a year. */
function* pickedUpWork(context: RequestContext, times: PeriodTimes, outletId: string | null): Steps<PickedUpWork> {
  const { database } = context;
  const sold = new Map<string, SoldWork>();
  const work = new Map<string, MechanicWork>();
  const vehicleTypes = new Map<string, VehicleGroup>();
  const brands = new Map<string, VehicleGroup>();
  for (const month of monthsOf(times)) {
    const orders = ordersPickedUpIn(month, outletId);
    const lines = soldOnOrders(database, orders);
    const revenueOf = new Map<number, number>();
    for (const { orderRow, revenue } of lines) revenueOf.set(orderRow, (revenueOf.get(orderRow) ?? 0) + revenue);
    // Before the lines become sums.
    addUp(work, workOfMechanics(database, orders, lines), [
      'vehicles',
      'serviceRevenue',
      'totalMinutes',
      'timedOrders',
    ]);
    yield underWay;
    addUp(sold, lines, ['qtyMilli', 'revenue', 'cost', 'count']);
    yield underWay;
    const vehicles = fetchedVehicles(database, orders);
    addUp(vehicleTypes, groupedBy(typeLabel, vehicles, revenueOf), ['revenue', 'count']);
    addUp(brands, groupedBy(brandLabel, vehicles, revenueOf), ['revenue', 'count']);
    yield underWay;
  }
  const commissions = yield* commissionSums(context, ...times, outletId);
  const soldInAll = mostOf('qtyMilli', sold);
  const services = soldInAll.filter(({ isLabour }) => isLabour);
  const parts = soldInAll.filter(({ isLabour }) => !isLabour);
  return {
    serviceRevenue: sumOf(services.map(({ revenue }) => revenue)),
    partRevenue: sumOf(parts.map(({ revenue }) => revenue)),
    partCost: hasPermission(context, costsRight) ? sumOf(parts.map(({ cost }) => cost)) : null,
    topParts: parts.slice(0, listLength),
    topServices: services.slice(0, listLength),
    mechanics: listMechanics(database, work, commissions),
    vehicleTypes: mostOf('count', vehicleTypes),
    brands: mostOf('count', brands),
  };
}

/** An order may be written to long after it was cancelled, as when its plate is put right. */
const cancelledAtSql = `coalesce(
  (SELECT min(at) FROM service_order_events WHERE order_id = service_orders.id AND status = 'CANCELLED'), updated_at)`;

function orderCounts(database: AppDatabase, times: PeriodTimes, outletId: string | null): OrderCounts {
  const count = (condition: string): number => {
    const { sql, params } = allOf(
      { sql: condition, params: [...times] },
      { sql: "+kind = 'WORKSHOP'", params: [] },
      locationFilterSql('+location_id', outletId),
    );
    return (
      database.selectOne(`SELECT count(*) AS count FROM service_orders WHERE ${sql}`, params) as { count: number }
    ).count;
  };
  return {
    received: count("received_at >= ? AND received_at <= ? AND +status <> 'CANCELLED'"),
    pickedUp: count("picked_up_at >= ? AND picked_up_at <= ? AND +status = 'PICKED_UP'"),
    cancelled: count(`${cancelledAtSql} BETWEEN ? AND ? AND status = 'CANCELLED'`),
  };
}

/** The same as in the list of goods. */
const listLowStock = (context: RequestContext): LowStockRow[] =>
  selectInventoryRows(context, matchingText(context.database, ''), isLow, -1).map((row) => {
    const { variantId, onHandMilli, minStockMilli } = row;
    return { variantId, name: variantDisplayName(row), onHandMilli, minStockMilli };
  });

/** Of all vehicles that came in, whatever became of them. */
function listDeclinedWork(database: AppDatabase, times: PeriodTimes, outletId: string | null): DeclinedWorkRow[] {
  const { sql, params } = allOf(
    { sql: "o.received_at >= ? AND o.received_at <= ? AND +o.kind = 'WORKSHOP'", params: [...times] },
    locationFilterSql('+o.location_id', outletId),
  );
  return database.selectAll(
    `SELECT l.id AS lineId, o.number AS orderNumber, coalesce(o.details_json ->> 'plate', '') AS plate, l.description,
       round(l.unit_price * l.qty_milli / 1000.0) AS value
     FROM service_orders o JOIN service_order_lines l ON l.order_id = o.id
     WHERE ${sql} AND +o.id IN (SELECT order_id FROM service_order_approvals WHERE decision = 'DECLINED')
       AND ${isDeclinedSql}
     ORDER BY o.received_at, l.created_at, l.id`,
    params,
  );
}
