import { ownerRequestContext } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, hasRow, insertRow, updateWhere } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import { whatsAppNumber } from '../core/phone.ts';
import type { AppServices } from '../core/services.ts';
import { millisecondsAfter, nowIso } from '../core/time.ts';
import { type OrderMessages, type OutgoingMessage, unsentEntryId } from '../sync/order-messages.ts';
import { allAnswers } from './line-approvals.ts';
import { linesToAsk } from './lines-to-ask.ts';
import { orderCustomer } from './order-customer.ts';
import { pendingOrderTransfer } from './order-guards.ts';
import { type OrderLine, type ServiceOrder, serviceOrderLines } from './order-records.ts';
import { markUntold, readyNoticeText } from './ready-notice.ts';
import { workshopDetails } from './workshop-details.ts';

/** Stands in each estimate that the store's own number sends. */
export const answerOnPageText = 'Lihat rincian & foto, lalu setujui atau tolak per item di sini';

/** What becomes of the messages about orders that couldn't leave at once. */
export const messagesOfOrders: OrderMessages = { renew, noteUnsent, noteSent };

function renew(services: AppServices, message: OutgoingMessage): Pick<OutgoingMessage, 'to' | 'body'> | null {
  const { database } = services;
  const order = findRow(database, 'service_orders', message.ref_id);
  if (!order) return message;
  if (settledOtherwise(database, order, message) || isOutdated(database, order, message)) return null;
  const context = ownerRequestContext(services);
  if (message.ref_type !== 'ready_order' || !context) {
    const { phone } = orderCustomer(database, order);
    return { to: phone === null ? message.to : whatsAppNumber(phone), body: message.body };
  }
  // Nobody can fetch it before the other outlet has it, or it stays after all: then somebody tells the customer.
  if (pendingOrderTransfer(database, order.id)) {
    markUntold(database, order, true);
    return null;
  }
  const { text, phone } = readyNoticeText(context, order);
  return phone === null ? null : { to: whatsAppNumber(phone), body: text };
}

/** Whether the customer was told by hand, or another phone does so: its own message may leave later than this one. */
function settledOtherwise(database: AppDatabase, order: ServiceOrder, message: OutgoingMessage): boolean {
  if (!isCustomerToCome(order, message)) return false;
  if (isNotedUnsent(database, message) && !workshopDetails(order).untold) return true;
  if (message.ref_type !== 'ready_order') return false;
  const entries = database.selectAll<{ isNotice: number }>(
    `SELECT channel IS 'WHATSAPP' AND note LIKE '%pengambilan dikirim%' AS isNotice FROM service_order_events
     WHERE order_id = ? AND at > ? AND id <> ? ORDER BY at DESC, id DESC`,
    // The message's own entry was written in the same moment.
    [order.id, millisecondsAfter(message.created_at, 1000), unsentEntryId(message)],
  );
  // This phone may have called the order untold before it heard of that. What happened since may be another reason to.
  if (entries[0]?.isNotice) markUntold(database, order, false);
  return entries.some(({ isNotice }) => isNotice);
}

/**
 * An estimate was answered meanwhile, or sent anew; and who can fetch the vehicle has no use for the news that it will be
 * worked on.
 */
function isOutdated(database: AppDatabase, order: ServiceOrder, { ref_type, body, created_at }: OutgoingMessage) {
  if (ref_type !== 'service_order') return false;
  if (!body.includes(answerOnPageText)) return order.status === 'READY' && String(order.ready_at) > created_at;
  const answers = allAnswers(database, [order.id]);
  if (linesToAsk(order, serviceOrderLines(database, order.id), answers).length === 0) return true;
  return (
    database.selectOne(
      `SELECT 1 FROM service_order_events WHERE order_id = ? AND at > ? AND channel = 'WHATSAPP'
         AND (note LIKE 'Tautan persetujuan %' OR note LIKE 'Estimasi %')`,
      // The message's own entry was written in the same moment.
      [order.id, millisecondsAfter(created_at, 1000)],
    ) !== null
  );
}

/** For the vehicle, or for a part that came after that was fetched. Of other messages `untold` says nothing. */
const isCustomerToCome = ({ status }: ServiceOrder, { ref_type }: OutgoingMessage): boolean =>
  status === 'PICKED_UP' || (status === 'READY' && ref_type === 'ready_order');

const isNotedUnsent = (database: AppDatabase, message: OutgoingMessage): boolean =>
  hasRow(database, 'service_order_events', unsentEntryId(message));

function noteUnsent({ database }: AppServices, message: OutgoingMessage): void {
  const order = findRow(database, 'service_orders', message.ref_id);
  if (!order) return;
  if (isCustomerToCome(order, message)) {
    markPartsUntold(database, message, true);
    markUntold(database, order, true, order.updated_at);
  }
  const note = 'Pesan WhatsApp belum terkirim, pelanggan belum dikabari';
  const entry = { id: unsentEntryId(message), order_id: order.id, at: nowIso(), channel: 'NONE', note };
  insertRow(database, 'service_order_events', entry);
}

function noteSent({ database }: AppServices, message: OutgoingMessage): void {
  const order = findRow(database, 'service_orders', message.ref_id);
  if (!order) return;
  const wasUntold = isCustomerToCome(order, message) && workshopDetails(order).untold;
  if (!wasUntold && !isNotedUnsent(database, message)) return;
  if (wasUntold) {
    markPartsUntold(database, message, false);
    // Of a part that came later this message says nothing.
    const isLeft = 'SELECT 1 FROM service_order_lines WHERE order_id = ? AND part_untold = 1';
    if (database.selectOne(isLeft, [order.id]) === null) markUntold(database, order, false);
  }
  const what = message.ref_type === 'ready_order' ? 'Notifikasi pengambilan' : 'Pesan';
  const note = `${what} dikirim otomatis (WhatsApp) ke ${message.to}`;
  const entry = { id: uuidV7(), order_id: order.id, at: nowIso(), channel: 'WHATSAPP', note };
  insertRow(database, 'service_order_events', entry);
}

/** The parts that a message names, where the vehicle was fetched without them. */
function markPartsUntold(database: AppDatabase, { ref_id, body }: OutgoingMessage, part_untold: boolean): void {
  const named = listed(body);
  const isOther = 'order_id = ? AND part_owed = 1 AND part_arrived_at IS NOT NULL AND part_untold <> ?';
  const lines = database.selectAll<OrderLine>(`SELECT * FROM service_order_lines WHERE ${isOther}`, [
    ref_id,
    part_untold,
  ]);
  for (const { id, description } of lines) {
    if (named.includes(listed(description)))
      updateWhere(database, 'service_order_lines', { part_untold }, 'id = ?', [id]);
  }
}

/** With a comma around each name, so that "Aki" isn't found in "Aki kering". */
const listed = (text: string): string => `, ${text.replaceAll(/: |\.\n/g, ', ')}, `;
