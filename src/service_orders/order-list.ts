import { hasPermission, type LocationScope, locationFilterSql, locationScopeFor } from '../core/access.ts';
import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import { allOf, type SqlPart } from '../core/database/sql-part.ts';
import { rowsWithText } from '../core/database/text-index.ts';
import { currentLocationId } from '../core/location.ts';
import {
  closedStatuses,
  isClosed,
  isNotClosedSql,
  isOverdue,
  isOverdueSql,
  type OrderStatus,
  openStatuses,
  statusesSql,
  unfinishedStatuses,
} from '../core/order-statuses.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { withSingleBlanks } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { customersWithPhone } from '../customers/customer-search.ts';
import { shownPhone } from '../customers/customer-view.ts';
import { totalsOfOrders } from './bill/estimate-bill.ts';
import { isPendingTransferSql } from './order-guards.ts';
import { orderTexts, orderWordsSql } from './order-indexes.ts';
import { workshopKindsSql } from './order-kinds.ts';
import type { OrderListFilter } from './order-list-filters.ts';
import type { ServiceOrder } from './order-records.ts';
import { plateKey } from './vehicles/plates.ts';
import { type WorkshopOrderDetails, workshopDetails } from './workshop-details.ts';

export interface OrderSearch {
  filter: OrderListFilter;
  /**
   * Part of a number, a plate, or a customer's name or phone; the whole number in the queue of what is still here. It also
   * finds the orders of the user's other outlets.
   */
  search?: string;
  /** With what other outlets have sent here: somebody has to take it in. */
  alsoComing?: boolean;
  limit: number;
}

/** An order as lists and boards show it. */
export interface ServiceOrderListItem {
  id: string;
  number: string;
  kind: string;
  status: string;
  receivedAt: string;
  promisedAt: string | null;
  isOverdue: boolean;
  assigneeUserId: string | null;
  customerId: string;
  customerName: string;
  /** Masked for who may not see customers' contacts. */
  customerPhone: string | null;
  locationName: string | null;
  /** The outlet to which it is on its way. */
  movingTo: string | null;
  /** Of a claim, what is wrong stands as its complaint, and a product without a vehicle in the place of the plate. */
  details: WorkshopOrderDetails;
}

type ListedRow = ServiceOrder & {
  customer_name: string;
  customer_phone: string | null;
  location_name: string | null;
  moving_to: string | null;
  problem: string | null;
  product: string;
};

/** The workshop's orders, warranty claims among them. What is promised first comes first, and else what is newest. */
export function listServiceOrders(context: RequestContext, wanted: OrderSearch): ServiceOrderListItem[] {
  const now = nowIso();
  const { sql, params } = matchingOrders(context, wanted, now);
  const order = orderOf[wanted.filter];
  // The first ones are found with as few tables as possible; what the list shows besides is looked up for them alone.
  return selectListItems(
    context,
    `o.rowid IN (SELECT o.rowid FROM service_orders o WHERE ${sql} ORDER BY ${order} LIMIT ?) ORDER BY ${order}`,
    [...params, wanted.limit],
    now,
  );
}

const countedFilters = ['open', 'ready', 'overdue'] as const;

export interface PricedOrder extends ServiceOrderListItem {
  /** As its own page says it; null for those who take no money, and while it can't be priced. */
  total: number | null;
}

interface OrderList {
  orders: PricedOrder[];
  /** How many there are at this outlet, whatever is searched for. */
  counts: Partial<Record<OrderListFilter, number>>;
}

export function loadOrderList(context: RequestContext, wanted: OrderSearch): OrderList {
  const now = nowIso();
  const count = (filter: OrderListFilter) => {
    const { sql, params } = matchingOrders(context, { filter, alsoComing: true }, now);
    return context.database.selectOne<{ count: number }>(
      `SELECT count(*) AS count FROM service_orders o WHERE ${sql}`,
      params,
    )?.count;
  };
  const orders = listServiceOrders(context, { ...wanted, alsoComing: true });
  const mayTakeMoney = hasPermission(context, 'sales.checkout');
  const ids = orders.map(({ id }) => id);
  const totals = mayTakeMoney ? totalsOfOrders(context, ids) : new Map<string, number>();
  return {
    orders: orders.map((order) => ({ ...order, total: totals.get(order.id) ?? null })),
    counts: Object.fromEntries(countedFilters.map((filter) => [filter, count(filter)])),
  };
}

/** Orders "o" that meet a condition, as this user may see them. */
export function selectListItems(
  context: RequestContext,
  where: string,
  params: readonly SqlValue[],
  now = nowIso(),
): ServiceOrderListItem[] {
  return context.database
    .selectAll<ListedRow>(
      `SELECT o.*, c.name AS customer_name, c.phone AS customer_phone, l.name AS location_name,
         (SELECT name FROM locations WHERE id = (
            SELECT to_location_id FROM service_order_transfers WHERE order_id = o.id AND ${isPendingTransferSql})) AS moving_to,
         json_extract(o.details_json, '$.problem') AS problem,
         concat_ws(' · ', o.details_json ->> 'productName', o.details_json ->> 'serial') AS product
       FROM service_orders o JOIN customers c ON c.id = o.customer_id LEFT JOIN locations l ON l.id = o.location_id
       WHERE ${where}`,
      params,
    )
    .map((row) => listItem(context, row, now));
}

const byPromise = 'o.promised_at IS NULL, o.promised_at, o.number DESC';
const byReceipt = 'o.received_at DESC, o.number DESC';

const orderOf: Record<OrderListFilter, string> = {
  open: byPromise,
  ready: byPromise,
  overdue: `+${byReceipt}`,
  done: byReceipt,
  all: byReceipt,
};

/** A plus keeps SQLite from an index: open orders are few, and found by their status; all others are read in their order. */
const conditionOf: Record<OrderListFilter, string> = {
  open: `o.kind IN ${workshopKindsSql} AND o.status IN ${statusesSql(unfinishedStatuses)}`,
  ready: `o.kind IN ${workshopKindsSql} AND o.status = 'READY'`,
  overdue: `o.kind IN ${workshopKindsSql} AND ${isOverdueSql}`,
  done: `+o.kind IN ${workshopKindsSql} AND +o.status IN ${statusesSql(closedStatuses)}`,
  all: `+o.kind IN ${workshopKindsSql}`,
};

/** The orders "o" of this outlet that have one of these statuses. */
export const ordersHere = (database: AppDatabase, statuses: readonly OrderStatus[]): SqlPart =>
  allOf(
    { sql: `o.kind IN ${workshopKindsSql} AND o.status IN ${statusesSql(statuses)}`, params: [] },
    ofOutlets(thisOutlet(database)),
  );

/** The condition on the orders "o". */
function matchingOrders(
  context: RequestContext,
  { filter, search = '', alsoComing = false }: Omit<OrderSearch, 'limit'>,
  now: string,
): SqlPart {
  const { database } = context;
  const typed = withSingleBlanks(search.trim());
  const outlets = typed === '' ? thisOutlet(database) : outletsOfUser(context);
  return allOf(
    { sql: conditionOf[filter], params: filter === 'overdue' ? [now] : [] },
    alsoComing ? ofOutletsAndComing(outlets) : ofOutlets(outlets),
    typed === '' ? null : withWords(database, typed),
  );
}

function withWords(database: AppDatabase, typed: string): SqlPart {
  const plain = typed.replace(/\s/g, '');
  const plate = plateKey(typed);
  // "B-1234-XYZ" is a plate; "1-2" without its hyphen would be part of many a number.
  const texts = plate.length < plain.length && /[A-Z][0-9]/.test(plate) ? [typed, plain, plate] : [typed, plain];
  const rows = rowsWithText(database, orderTexts, texts);
  const customers = customersWithPhone(database, typed);
  const isTheirs = 'o.customer_id IN (SELECT value FROM json_each(?))';
  // The queue begins anew each day: of the vehicles that are gone, many had the same number.
  const isCalled = `o.status IN ${statusesSql(openStatuses)} AND o.details_json ->> 'queueNo' = ? COLLATE NOCASE`;
  const [theirs, called] = [isTheirs, isCalled].map((sql) => `SELECT o.rowid FROM service_orders o WHERE ${sql}`);
  const among = `o.rowid IN (SELECT value FROM json_each(?) UNION ALL ${theirs} UNION ALL ${called})`;
  return allOf(rows === null ? null : { sql: among, params: [rows, customers, typed] }, {
    // With its LIMIT the inner query makes the words of an order once, and not for each comparison.
    sql: `(${isTheirs} OR ${isCalled} OR (SELECT ${texts.map(() => 'words LIKE ?').join(' OR ')} FROM (
         SELECT ${orderWordsSql} AS words FROM customers c WHERE c.id = o.customer_id LIMIT 1)))`,
    params: [customers, typed, ...texts.map((text) => `%${text}%`)],
  });
}

/** The orders of an outlet, or of those that the user may see. */
const ofOutlets = (outlets: LocationScope): SqlPart | null => locationFilterSql('o.location_id', outlets);

/** What is on its way there counts too: somebody has to find it to take it in. */
function ofOutletsAndComing(outlets: LocationScope): SqlPart | null {
  const there = ofOutlets(outlets);
  const coming = locationFilterSql('to_location_id', outlets);
  if (!there || !coming) return null;
  const sent = `SELECT order_id FROM service_order_transfers WHERE ${isPendingTransferSql} AND ${coming.sql}`;
  const params = [...there.params, ...coming.params];
  return { sql: `(${there.sql} OR ${isNotClosedSql} AND o.id IN (${sent}))`, params };
}

const thisOutlet = (database: AppDatabase): LocationScope =>
  hasMultipleStores(database) ? currentLocationId(database) : null;

const outletsOfUser = ({ database, session }: RequestContext): LocationScope =>
  hasMultipleStores(database) ? locationScopeFor(database, session.userId, null) : null;

function listItem(context: RequestContext, row: ListedRow, now: string): ServiceOrderListItem {
  const details = workshopDetails(row);
  return {
    id: row.id,
    number: row.number,
    kind: row.kind,
    status: row.status,
    receivedAt: row.received_at,
    promisedAt: row.promised_at,
    isOverdue: isOverdue(row, now),
    assigneeUserId: row.assignee_user_id,
    customerId: row.customer_id,
    customerName: row.customer_name,
    customerPhone: shownPhone(context, row.customer_phone),
    locationName: row.location_name,
    movingTo: isClosed(row.status) ? null : row.moving_to,
    details: {
      ...details,
      plate: details.plate || row.product,
      complaint: details.complaint || (row.problem ?? ''),
    },
  };
}
