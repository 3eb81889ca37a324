import type { AppDatabase } from '../core/database/database.ts';
import { findRow, insertRow } from '../core/database/rows.ts';
import { AppError, fail, notFoundError } from '../core/errors.ts';
import { groupBy } from '../core/group-by.ts';
import { uuidV7 } from '../core/ids.ts';
import type { OrderStatus } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { compareText } from '../core/texts.ts';
import type { OrderKind } from './order-kinds.ts';

export type ServiceOrder = Row<'service_orders'>;
export type OrderLine = Row<'service_order_lines'>;

export const getServiceOrderRow = (database: AppDatabase, orderId: string): ServiceOrder =>
  findRow(database, 'service_orders', orderId) ?? fail(notFoundError('Order layanan'));

/** All of them, of every kind, the newest first. Whoever wants a few chooses among these: no vehicle comes every day. */
export const ordersOfVehicle = (database: AppDatabase, vehicleId: string): ServiceOrder[] =>
  database.selectAll(
    "SELECT * FROM service_orders WHERE json_extract(details_json, '$.vehicleId') = ? ORDER BY received_at DESC, id DESC",
    [vehicleId],
  );

/** In the order in which vehicles were fetched, for cards that count visits. */
export const pickedUpOrders = (orders: readonly ServiceOrder[], kind: OrderKind): ServiceOrder[] =>
  orders
    .filter((order) => order.kind === kind && order.status === 'PICKED_UP' && order.picked_up_at !== null)
    .sort((a, b) => compareText(String(a.picked_up_at), String(b.picked_up_at)) || compareText(a.id, b.id));

export const serviceOrderLines = (database: AppDatabase, orderId: string): OrderLine[] =>
  linesOfOrders(database, [orderId]).get(orderId) ?? [];

/** By order, each order's in the order in which they were added. */
export const linesOfOrders = (database: AppDatabase, orderIds: readonly string[]): Map<string, OrderLine[]> =>
  groupBy(
    database.selectAll<OrderLine>(
      'SELECT * FROM service_order_lines WHERE order_id IN (SELECT value FROM json_each(?)) ORDER BY created_at, id',
      [JSON.stringify(orderIds)],
    ),
    ({ order_id }) => order_id,
  );

/** For whoever still sees a line that a colleague has removed meanwhile. */
export const requireLine = (lines: readonly OrderLine[], id: string): OrderLine =>
  lines.find((line) => line.id === id) ??
  fail(new AppError('NOT_FOUND', 'Item ini sudah dihapus dari order. Tambahkan lagi bila masih perlu.'));

export interface OrderEvent {
  at: string;
  note: string;
  /** Where the order stands from now on, when that has changed. */
  status?: OrderStatus;
  /** How the customer was told, or that nobody could be. */
  channel?: 'WHATSAPP' | 'NONE';
}

/** Every change of an order is told in its history, in the same transaction. */
export function addServiceOrderEvent({ database, session }: RequestContext, orderId: string, event: OrderEvent): void {
  insertRow(database, 'service_order_events', { id: uuidV7(), order_id: orderId, user_id: session.userId, ...event });
}
