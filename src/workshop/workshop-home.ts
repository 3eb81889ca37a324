import { hasPermission, locationFilterSql } from '../core/access.ts';
import { hasWorkedElsewhere } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { allOf } from '../core/database/sql-part.ts';
import { currentLocationId } from '../core/location.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import { periodTimes, selectPeriodPreset } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { UserSession } from '../core/session.ts';
import { hasHeardLately, loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { daysAfter } from '../core/time.ts';
import { salesSummary } from '../finance/sales-summary.ts';
import { type SalesThatWait, salesThatWait } from '../sales/sales-that-wait.ts';
import { isDeclinedSql } from '../service_orders/line-approvals.ts';
import { workshopKindsSql } from '../service_orders/order-kinds.ts';
import { ordersHere } from '../service_orders/order-list.ts';
import { ordersPaidTwice, type PaidTwice } from '../service_orders/pickup/paid-once.ts';
import { type UnbilledOrder, unbilledOrders } from '../service_orders/pickup/unbilled-orders.ts';
import { seesSeveralOutlets } from '../staff/outlet-access.ts';
import { countJobs, type JobCounts } from './job-counts.ts';
import { untoldParts } from './parts/waiting-parts.ts';
import { countDueServices } from './service-reminders.ts';

/** What the home menu tells of the workshop before anything is opened. */
export interface WorkshopHome {
  /** Null for those who don't lead the shop. */
  today: TodayFigures | null;
  /** Null for those who have nothing to do with orders. */
  jobs: JobCounts | null;
  arrivedParts: ArrivedParts[];
  unbilled: UnbilledOrder[];
  sales: SalesThatWait;
  paidTwice: PaidTwice[];
}

interface TodayFigures {
  revenue: number;
  /** The revenue is that of all outlets which the user may see; the vehicles are always those of this one. */
  isOfAllOutlets: boolean;
  receivedToday: number;
  /** When this device last heard of the others, where that was a while ago: what they have sold since is missing. */
  othersHeardAt: string | null;
}

/** All that was ordered for it is here: its work can go on, or its customer, who has gone without a part, can come again. */
interface ArrivedParts {
  id: string;
  number: string;
  plate: string;
  /** It is on no board any more. */
  isFetched: boolean;
}

export function loadWorkshopHome(context: RequestContext): WorkshopHome {
  const seesOrders = hasPermission(context, 'services.operate');
  return {
    today: canSeeTodayFigures(context.session) ? todayFigures(context) : null,
    jobs: seesOrders ? countJobs(context.database) : null,
    arrivedParts: seesOrders ? arrivedPartsOrders(context) : [],
    unbilled: seesOrders ? unbilledOrders(context) : [],
    sales: salesThatWait(context),
    paidTwice: ordersPaidTwice(context),
  };
}

const canSeeTodayFigures = ({ systemRole, permissions }: UserSession): boolean =>
  (systemRole === 'OWNER' || systemRole === 'ADMIN') && permissions.includes('reports.view');

/** Also for those who have nothing to do with orders: for them there are none. */
export const countDueVehicles = (context: RequestContext): number =>
  hasPermission(context, 'services.operate') ? countDueServices(context.database) : 0;

function todayFigures(context: RequestContext): TodayFigures {
  const { database } = context;
  const today = periodTimes(selectPeriodPreset('today'));
  const outlet = hasMultipleStores(database) ? currentLocationId(database) : null;
  const { sql, params } = allOf(
    { sql: 'received_at >= ? AND received_at <= ?', params: today },
    { sql: `+kind IN ${workshopKindsSql} AND +status <> 'CANCELLED'`, params: [] },
    locationFilterSql('+location_id', outlet),
  );
  const { receivedToday } = database.selectOne(
    `SELECT count(*) AS receivedToday FROM service_orders WHERE ${sql}`,
    params,
  ) as { receivedToday: number };
  return {
    revenue: salesSummary(context, today).netAfterRefunds,
    isOfAllOutlets: seesSeveralOutlets(context),
    receivedToday,
    othersHeardAt: othersHeardAt(database),
  };
}

function othersHeardAt(database: AppDatabase): string | null {
  const sync = loadSyncSettings(database);
  const { lastPullAt } = sync;
  if (!syncEnabled(sync) || lastPullAt === null || hasHeardLately(sync)) return null;
  return hasWorkedElsewhere(database, daysAfter(lastPullAt, -30), lastPullAt) ? lastPullAt : null;
}

function arrivedPartsOrders(context: RequestContext): ArrivedParts[] {
  const { database } = context;
  const { sql, params } = ordersHere(database, ['WAITING_PARTS']);
  const waiting = database.selectAll<ArrivedParts>(
    `SELECT o.id, o.number, coalesce(o.details_json ->> 'plate', '') AS plate, false AS isFetched
     FROM service_orders o JOIN service_order_lines l ON l.order_id = o.id AND l.special_order = 1
     WHERE ${sql} AND NOT ${isDeclinedSql}
     GROUP BY o.id HAVING count(l.part_arrived_at) = count(*) ORDER BY o.received_at, o.id`,
    params,
  );
  return hasPermission(context, 'sales.checkout') ? [...waiting, ...fetchedWithoutParts(database)] : waiting;
}

function fetchedWithoutParts(database: AppDatabase): ArrivedParts[] {
  const here = locationFilterSql('+o.location_id', hasMultipleStores(database) ? currentLocationId(database) : null);
  const parts = untoldParts(database, here?.sql, here?.params);
  const orders = new Map(
    parts.map(({ order_id: id, orderNumber: number, plate }) => [
      id,
      { id, number, plate: plate ?? '', isFetched: true },
    ]),
  );
  return [...orders.values()];
}
