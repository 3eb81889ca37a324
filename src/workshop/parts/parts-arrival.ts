import { hasPermission } from '../../core/access.ts';
import { businessInfoFor } from '../../core/business-info.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { GoodsArrival, PartsArrivedNotice } from '../../purchasing/goods-arrival.ts';
import { orderCustomer } from '../../service_orders/order-customer.ts';
import { addServiceOrderEvent, getServiceOrderRow, type OrderLine } from '../../service_orders/order-records.ts';
import { beginWarranties } from '../../service_orders/pickup/line-warranties.ts';
import { markUntold } from '../../service_orders/ready-notice.ts';
import { workshopDetails } from '../../service_orders/workshop-details.ts';
import { untoldParts, waitingParts } from './waiting-parts.ts';

/**
 * Hands the parts of a delivery to the customers who wait for them, the oldest order first. Who is next in line and needs
 * more than is left goes on waiting, and so do all behind.
 */
export function markSpecialOrderPartsArrived(context: RequestContext, arrival: GoodsArrival): PartsArrivedNotice[] {
  const { database } = context;
  const { at, receiptId, receiptNumber, locationId } = arrival;
  const arrived = new Map<string, OrderLine[]>();
  for (const { variantId, qtyMilli } of arrival.goods) {
    let left = qtyMilli;
    const here = 'l.variant_id = ? AND (o.location_id = ? OR o.location_id IS NULL)';
    for (const line of waitingParts(database, here, [variantId, locationId])) {
      const { id, order_id, qty_milli } = line;
      if (left < qty_milli) break;
      left -= qty_milli;
      const change = { part_arrived_at: at, part_receipt_id: receiptId };
      updateWhere(database, 'service_order_lines', change, 'id = ?', [id]);
      arrived.set(order_id, [...(arrived.get(order_id) ?? []), line]);
    }
  }
  return [...arrived].map(([orderId, lines]) => {
    const parts = lines.map(({ description }) => description);
    addServiceOrderEvent(context, orderId, { at, note: `Part sudah datang (${receiptNumber}): ${parts.join(', ')}` });
    markArrivalUntold(database, orderId, lines);
    beginWarranties(database, getServiceOrderRow(database, orderId), lines, at);
    const { text, phone } = messageToPassOn(context, orderId, parts);
    const { number, status } = getServiceOrderRow(database, orderId);
    const notice = { orderNumber: number, parts, customerPhone: phone, message: text };
    const mayNote = speaksWithCustomers(context) && hasPermission(context, 'services.operate');
    return status === 'PICKED_UP' && mayNote ? { ...notice, untoldOrderId: orderId } : notice;
  });
}

/**
 * Until somebody has told the customer, the home menu names an order that was fetched without these: also where another phone
 * is just handing it over.
 */
export function markArrivalUntold(database: AppDatabase, orderId: string, lines: readonly OrderLine[]): void {
  for (const { id } of lines) updateWhere(database, 'service_order_lines', { part_untold: true }, 'id = ?', [id]);
  const order = getServiceOrderRow(database, orderId);
  if (order.status === 'PICKED_UP') markUntold(database, order, true);
}

const speaksWithCustomers = (context: RequestContext): boolean => hasPermission(context, 'sales.checkout');

/** What somebody still has to tell a customer who has gone without it. */
export interface UntoldArrival extends ArrivalMessage {
  /** One of the lines. */
  lineId: string;
  parts: string[];
}

export function untoldArrival(context: RequestContext, orderId: string): UntoldArrival | null {
  const lines = untoldParts(context.database, 'l.order_id = ?', [orderId]);
  const [first] = lines;
  if (!first || !speaksWithCustomers(context)) return null;
  const parts = lines.map(({ description }) => description);
  return { lineId: first.id, parts, ...messageToPassOn(context, orderId, parts) };
}

export interface ArrivalMessage {
  text: string;
  phone: string | null;
}

/** For the user to send: without the number for who may not reach customers. */
export function messageToPassOn(context: RequestContext, orderId: string, parts: readonly string[]): ArrivalMessage {
  const { text, phone } = partsArrivedMessage(context, orderId, parts);
  return { text, phone: hasPermission(context, 'customers.contact') ? phone : null };
}

export function partsArrivedMessage(
  context: RequestContext,
  orderId: string,
  parts: readonly string[],
): ArrivalMessage {
  const { database } = context;
  const order = getServiceOrderRow(database, orderId);
  const { greeting, phone } = orderCustomer(database, order);
  const { plate } = workshopDetails(order);
  // Who has to come again hears of all that came since.
  const untold = untoldParts(database, 'l.order_id = ?', [orderId]).map(({ description }) => description);
  const names = untold.length > 0 ? untold : parts;
  const store = businessInfoFor(database, order.location_id).name;
  const vehicle = `kendaraan${plate && ` *${plate}*`}`;
  const text = [
    greeting,
    `Part untuk ${vehicle} (nomor order *${order.number}*) sudah datang di ${store}: ${names.join(', ')}.`,
    order.status === 'PICKED_UP'
      ? 'Silakan datang untuk mengambil atau memasangnya. Terima kasih.'
      : 'Kendaraan segera kami kerjakan. Terima kasih.',
  ].join('\n');
  return { text, phone };
}
