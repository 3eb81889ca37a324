import { hasPermission } from '../../core/access.ts';
import { businessInfoFor } from '../../core/business-info.ts';
import { updateWhere } from '../../core/database/rows.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { GoodsArrival, PartsArrivedNotice } from '../../purchasing/goods-arrival.ts';
import { orderCustomer } from '../../service_orders/order-customer.ts';
import { addServiceOrderEvent, getServiceOrderRow } from '../../service_orders/order-records.ts';
import { workshopDetails } from '../../service_orders/workshop-details.ts';
import { waitingParts } from './waiting-parts.ts';

/**
 * Hands the parts of a delivery to the customers who wait for them, the oldest order first. Who is next in line and needs
 * more than is left goes on waiting, and so do all behind.
 */
export function markSpecialOrderPartsArrived(context: RequestContext, arrival: GoodsArrival): PartsArrivedNotice[] {
  const { database } = context;
  const { at, receiptId, receiptNumber, locationId } = arrival;
  const arrived = new Map<string, string[]>();
  for (const { variantId, qtyMilli } of arrival.goods) {
    let left = qtyMilli;
    const here = 'l.variant_id = ? AND (o.location_id = ? OR o.location_id IS NULL)';
    for (const { id, order_id, qty_milli, description } of waitingParts(database, here, [variantId, locationId])) {
      if (left < qty_milli) break;
      left -= qty_milli;
      const change = { part_arrived_at: at, part_receipt_id: receiptId };
      updateWhere(database, 'service_order_lines', change, 'id = ?', [id]);
      arrived.set(order_id, [...(arrived.get(order_id) ?? []), description]);
    }
  }
  return [...arrived].map(([orderId, parts]) => {
    addServiceOrderEvent(context, orderId, { at, note: `Part sudah datang (${receiptNumber}): ${parts.join(', ')}` });
    const { text, phone } = messageToPassOn(context, orderId, parts);
    const { number } = getServiceOrderRow(database, orderId);
    return { orderNumber: number, parts, customerPhone: phone, message: text };
  });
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
  const store = businessInfoFor(database, order.location_id).name;
  const vehicle = `kendaraan${plate && ` *${plate}*`}`;
  const text = [
    greeting,
    `Part untuk ${vehicle} (nomor order *${order.number}*) sudah datang di ${store}: ${parts.join(', ')}.`,
    order.status === 'PICKED_UP'
      ? 'Silakan datang untuk mengambil atau memasangnya. Terima kasih.'
      : 'Kendaraan segera kami kerjakan. Terima kasih.',
  ].join('\n');
  return { text, phone };
}
