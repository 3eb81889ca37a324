import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { queueReadyNotice, type ReadyNotice } from './change-status.ts';
import { getVisibleOrder, requireCashierRight } from './order-guards.ts';
import { addServiceOrderEvent } from './order-records.ts';
import { markUntold, readyNoticeText } from './ready-notice.ts';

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

/** Somebody sends the message that an order has just become ready. */
export function noteCustomerTold(context: RequestContext, orderId: string): void {
  requireCashierRight(context, 'Mengabari pelanggan');
  markUntold(context.database, getVisibleOrder(context, orderId), false);
}
