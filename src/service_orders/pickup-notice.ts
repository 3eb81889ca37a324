import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { dropUnsentMessages, isReadyNoticeUnsent, whatsAppRelayActive } from '../sync/outgoing-messages.ts';
import { queueReadyNotice, type ReadyNotice } from './change-status.ts';
import { getVisibleOrder, requireCashierRight } from './order-guards.ts';
import { addServiceOrderEvent, type ServiceOrder } from './order-records.ts';
import { markUntold, readyNoticeText } from './ready-notice.ts';
import { workshopDetails } from './workshop-details.ts';

/** Reminds the customer of an order that stands ready. */
export function sendPickupNotice(context: RequestContext, orderId: string): ReadyNotice {
  requireCashierRight(context, 'Mengabari pelanggan');
  const { database } = context;
  return runInTransaction(database, () => {
    const order = getVisibleOrder(context, orderId);
    if (order.status !== 'READY') throw invalidError('Notifikasi pengambilan hanya untuk order yang siap diambil');
    const { text, phone } = readyNoticeText(context, order);
    if (!phone) throw invalidError('Pelanggan belum memiliki nomor HP');
    const queued = queueReadyNotice(context, { phone, text, orderId });
    const told = queued ? 'Pengingat pengambilan dikirim otomatis (WhatsApp)' : 'Notifikasi pengambilan dikirim ulang';
    markUntold(database, order, false);
    addServiceOrderEvent(context, orderId, { at: nowIso(), channel: 'WHATSAPP', note: `${told} ke ${phone}` });
    return { text, phone, queued };
  });
}

/** Nobody has to tell the customer any more that the order stands ready, and no message is still on its way. */
export const isToldReady = (database: AppDatabase, order: ServiceOrder): boolean =>
  order.status === 'READY' && !workshopDetails(order).untold && !isReadyNoticeUnsent(database, order.id);

/**
 * When the store's own number told the customer that the order stands ready, from whichever phone; null where somebody else
 * did so since, or it is still to be done.
 */
export function automaticNoticeAt({ database }: RequestContext, order: ServiceOrder): string | null {
  const { id, ready_at } = order;
  if (!isToldReady(database, order) || !whatsAppRelayActive(database)) return null;
  const last = database.selectOne<{ at: string; note: string }>(
    `SELECT at, note FROM service_order_events WHERE order_id = ? AND at >= ? AND channel IS NOT NULL
     ORDER BY at DESC, id DESC LIMIT 1`,
    [id, ready_at],
  );
  return last?.note.includes('pengambilan dikirim otomatis') ? last.at : null;
}

/** Somebody tells the customer without the store's own number. What still waits there isn't needed any more. */
export function noteCustomerTold(context: RequestContext, orderId: string): void {
  requireCashierRight(context, 'Mengabari pelanggan');
  const { database } = context;
  runInTransaction(database, () => {
    markUntold(database, getVisibleOrder(context, orderId), false);
    dropUnsentMessages(database, orderId);
  });
}
