import { hasPermission } from '../../core/access.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { nowIso } from '../../core/time.ts';
import { changeServiceOrderStatus, queueOrderAutoMessage } from '../../service_orders/change-status.ts';
import { orderCustomer } from '../../service_orders/order-customer.ts';
import { addServiceOrderEvent, getServiceOrderRow } from '../../service_orders/order-records.ts';
import { ensureTrackCode, orderTrackLink } from '../../service_orders/track-link.ts';
import { buildEstimateMessage } from './estimate-message.ts';

export interface ApprovalLinkCheck {
  /** There is a page on which the customer can answer. */
  hasLink: boolean;
  /** Why it would show something else than this device; null when it is up to date. */
  message: string | null;
}

/** Whether the estimate can be sent with a link. */
export function approvalLinkStatus(context: RequestContext, orderId: string): ApprovalLinkCheck {
  const { database } = context;
  const order = getServiceOrderRow(database, orderId);
  const canHaveLink =
    order.kind === 'WORKSHOP' &&
    orderCustomer(database, order).phone !== null &&
    orderTrackLink(context, ensureTrackCode(database, order)) !== null;
  if (!canHaveLink) return { hasLink: false, message: null };
  const message = hasUnsyncedOrderChanges(database, orderId)
    ? 'Estimasi belum terkirim ke server. Kirim saat online atau tandai persetujuan lewat telepon.'
    : null;
  return { hasLink: true, message };
}

const hasUnsyncedOrderChanges = (database: AppDatabase, orderId: string): boolean =>
  database.selectOne(
    `SELECT 1 FROM sync_outbox WHERE (table_name = 'service_orders' AND row_id = ?1) OR (table_name = 'service_order_lines'
       AND row_id IN (SELECT id FROM service_order_lines WHERE order_id = ?1)) LIMIT 1`,
    [orderId],
  ) !== null;

export interface EstimateSendResult {
  text: string;
  /** Null where this user can't write to the customer. */
  phone: string | null;
  /** The store's own number sends it. Otherwise somebody has to. */
  queued: boolean;
}

/** Makes the estimate ready to be sent, and from then on it waits for the customer. */
export function prepareEstimateSending(
  context: RequestContext,
  orderId: string,
  withLink: boolean,
): EstimateSendResult {
  const { database } = context;
  return runInTransaction(database, () => {
    if (getServiceOrderRow(database, orderId).status === 'RECEIVED') {
      changeServiceOrderStatus(context, orderId, 'ESTIMATE');
    }
    const { text, phone, link } = buildEstimateMessage(context, getServiceOrderRow(database, orderId), withLink);
    const queued = link !== null && queueOrderAutoMessage(context, phone, text, orderId);
    if (link !== null) {
      const told = queued ? 'dikirim otomatis (WhatsApp)' : 'disiapkan';
      const note = `Tautan persetujuan ${told} ke ${phone}`;
      addServiceOrderEvent(context, orderId, { at: nowIso(), channel: 'WHATSAPP', note });
    }
    return { text, phone: hasPermission(context, 'customers.contact') ? phone : null, queued };
  });
}
