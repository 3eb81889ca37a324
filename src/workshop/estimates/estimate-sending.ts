import { hasPermission } from '../../core/access.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { nowIso } from '../../core/time.ts';
import { changeServiceOrderStatus, queueOrderAutoMessage } from '../../service_orders/change-status.ts';
import { bringPageUpToDate, type LinkStatus } from '../../service_orders/link-status.ts';
import { orderCustomer } from '../../service_orders/order-customer.ts';
import { getVisibleOrder } from '../../service_orders/order-guards.ts';
import { addServiceOrderEvent, getServiceOrderRow } from '../../service_orders/order-records.ts';
import { buildEstimateMessage } from './estimate-message.ts';

/** Whether the estimate can be sent with a link, under which its customer answers. */
export async function approvalLinkStatus(context: RequestContext, orderId: string): Promise<LinkStatus> {
  const { database } = context;
  const order = getVisibleOrder(context, orderId);
  const canAnswer = order.kind === 'WORKSHOP' && orderCustomer(database, order).phone !== null;
  if (!canAnswer) return { hasLink: false, message: null };
  return bringPageUpToDate(
    context,
    order,
    'Estimasi belum terkirim ke server. Kirim saat online atau tandai persetujuan lewat telepon.',
  );
}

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
    if (getVisibleOrder(context, orderId).status === 'RECEIVED') {
      changeServiceOrderStatus(context, orderId, 'ESTIMATE');
    }
    const { text, phone, link } = buildEstimateMessage(context, getServiceOrderRow(database, orderId), withLink);
    const queued = link !== null && queueOrderAutoMessage(context, phone, text, orderId);
    if (phone !== null) {
      const told = queued ? 'dikirim otomatis (WhatsApp)' : 'disiapkan';
      const note = `${link === null ? 'Estimasi' : 'Tautan persetujuan'} ${told} ke ${phone}`;
      addServiceOrderEvent(context, orderId, { at: nowIso(), channel: 'WHATSAPP', note });
    }
    return { text, phone: hasPermission(context, 'customers.contact') ? phone : null, queued };
  });
}
