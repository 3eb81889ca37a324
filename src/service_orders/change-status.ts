import { hasPermission } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { followingEntryId } from '../core/ids.ts';
import { isInEstimate, type OrderStatus, orderStatusLabel } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { sendByRelay } from '../sync/whatsapp-relay.ts';
import { estimateTotalOfLines } from './bill/line-totals.ts';
import { noteReadyWork } from './done-work.ts';
import { otherOnLift } from './lifts.ts';
import { allAnswers, standingAnswers } from './line-approvals.ts';
import { isAgreed } from './lines-to-ask.ts';
import { saveNextServiceAtReady } from './next-service.ts';
import { nextStatuses } from './next-statuses.ts';
import { requireCashierRight, requireNotInTransfer } from './order-guards.ts';
import { isWorkshopKind } from './order-kinds.ts';
import {
  addServiceOrderEvent,
  getServiceOrderRow,
  type OrderEvent,
  type OrderLine,
  type ServiceOrder,
  serviceOrderLines,
} from './order-records.ts';
import { recordServiceMaterialUsage } from './other-trades/material-usage.ts';
import { partsOnTheirWay } from './parts-to-come.ts';
import { markUntold, readyNoticeText } from './ready-notice.ts';
import { stockAllocationForOrder, stockWarningTexts } from './stock-allocation.ts';
import { takeOnWork } from './take-on-work.ts';
import { changedDetails, workshopDetails } from './workshop-details.ts';

/** What the screen shows next. */
export interface StatusChangeOutcome {
  /** The status that the order has now; it may still wait for parts. */
  status: OrderStatus;
  /** What the customer is told when the order is ready. */
  notice: ReadyNotice | null;
  /** Parts of which there is too little. */
  warnings: string[];
}

export interface ReadyNotice {
  /** Empty for mechanics, as it tells prices. Neither do they get the number. */
  text: string;
  phone: string | null;
  /** The store's own number sends it. Otherwise somebody has to. */
  queued: boolean;
  /** Not who finished the work. */
  byCounter?: true;
}

/**
 * Moves an order on by hand. Pickup and cancellation have steps of their own. `leftUndone` names the lines that aren't done
 * when it is ready.
 */
export function changeServiceOrderStatus(
  context: RequestContext,
  orderId: string,
  wanted: OrderStatus,
  typedNote: string | null = null,
  leftUndone: readonly string[] = [],
): StatusChangeOutcome {
  const { database, session } = context;
  return runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    requireNotInTransfer(context, order);
    requireStep(context, order, wanted);
    const now = nowIso();
    const noticeId = readyNoticeId(context, orderId);
    const missing =
      wanted === 'IN_PROGRESS' && order.kind === 'WORKSHOP' ? pendingSpecialOrderParts(context, orderId) : [];
    const status = missing.length > 0 ? 'WAITING_PARTS' : wanted;
    const change = {
      status,
      ...(status === 'READY' && { ready_at: now }),
      ...(status === 'ESTIMATE' && { estimate_total: estimateTotalOfLines(serviceOrderLines(database, orderId)) }),
      ...(order.status === 'READY' && { details_json: detailsBackAtWork(context, order) }),
    };
    updateWhere(database, 'service_orders', change, 'id = ?', [orderId]);
    const note = trimOrNull(typedNote);
    const story =
      missing.length > 0
        ? `Menunggu part pesanan: ${missing.map(({ description }) => description).join(', ')}`
        : (note ?? `${orderStatusLabel(order.status)} → ${orderStatusLabel(status)}`);
    addServiceOrderEvent(context, orderId, { at: now, status, note: story });
    if (status !== 'ESTIMATE' && status !== 'APPROVED') takeOnWork(context, order, now);

    if (status === 'READY') noteReadyWork(database, order, leftUndone);
    const notice = status === 'READY' ? finishWork(context, { ...order, ...change }, noticeId, now) : null;
    const warnings = status === 'IN_PROGRESS' ? noteMissingStock(context, order, now) : [];
    writeAuditLog(database, session.userId, 'STATUS', 'service_orders', {
      entityId: orderId,
      before: { status: order.status },
      after: { status },
      note,
    });
    return { status, notice, warnings };
  });
}

function requireStep(context: RequestContext, order: ServiceOrder, wanted: OrderStatus): void {
  const { status, kind } = order;
  if (wanted === 'PICKED_UP') throw invalidError('Pengambilan dilakukan lewat pembayaran (checkout) order');
  if (wanted === 'CANCELLED') throw invalidError('Gunakan tombol Batalkan untuk membatalkan order');
  const isNext = nextStatuses(status, kind).includes(wanted) || (wanted === 'IN_PROGRESS' && mayBegin(context, order));
  if (!isNext) {
    throw new AppError(
      'INVALID_TRANSITION',
      `Status tidak dapat diubah dari ${orderStatusLabel(status)} ke ${orderStatusLabel(wanted)}`,
    );
  }
  if (wanted === 'APPROVED') requireCashierRight(context, 'Menyetujui estimasi atas nama pelanggan');
}

/** Once customers have answered, nobody has to speak for them before the work begins. */
function mayBegin({ database }: RequestContext, order: ServiceOrder): boolean {
  const { id, kind, status } = order;
  const answers = allAnswers(database, [id]);
  return kind === 'WORKSHOP' && isInEstimate(status) && isAgreed(order, serviceOrderLines(database, id), answers);
}

/** Parts that were ordered for the customer and have not come yet. */
export const pendingSpecialOrderParts = ({ database }: RequestContext, orderId: string): OrderLine[] =>
  partsOnTheirWay(serviceOrderLines(database, orderId), standingAnswers(database, orderId));

/** Where another vehicle has taken the lift meanwhile, this one has none. */
function detailsBackAtWork({ database }: RequestContext, order: ServiceOrder): string {
  const isTaken = otherOnLift(database, order, workshopDetails(order).bay) !== null;
  return isTaken ? changedDetails(order, { bay: null }) : order.details_json;
}

/** Two phones that finish the same work before they have heard of each other tell the customer once. */
const readyNoticeId = ({ database }: RequestContext, orderId: string): string =>
  followingEntryId(
    `ready|${orderId}`,
    database.selectAll("SELECT id FROM service_order_events WHERE order_id = ? AND status = 'READY'", [orderId]),
  );

function finishWork(context: RequestContext, order: ServiceOrder, noticeId: string, now: string): ReadyNotice {
  const { database } = context;
  const details_json = saveNextServiceAtReady(database, order, now) ?? order.details_json;
  recordServiceMaterialUsage(context, order, now);
  const { text, phone } = readyNoticeText(context, { ...order, details_json });
  const queued = queueReadyNotice(context, { phone, text, orderId: order.id, id: noticeId });
  const speaksWithCustomers = hasPermission(context, 'sales.checkout');
  const isUntold = phone !== null && !queued;
  const isForCounter = isUntold && !speaksWithCustomers;
  markUntold(database, { ...order, details_json }, isUntold);
  addServiceOrderEvent(context, order.id, { at: now, status: 'READY', ...noticeStory(phone, queued, isForCounter) });
  if (speaksWithCustomers) return { text, phone, queued };
  return { text: '', phone: null, queued, ...(isForCounter && { byCounter: true }) };
}

function noticeStory(
  phone: string | null,
  queued: boolean,
  isForCounter: boolean,
): Pick<OrderEvent, 'note' | 'channel'> {
  if (!phone) return { channel: 'NONE', note: 'Pelanggan tidak memiliki nomor HP — notifikasi tidak dikirim' };
  if (isForCounter) return { channel: 'NONE', note: 'Pelanggan belum dikabari — dikabari oleh kasir' };
  const told = queued ? 'dikirim otomatis (WhatsApp)' : 'disiapkan';
  return { channel: 'WHATSAPP', note: `Notifikasi pengambilan ${told} ke ${phone}` };
}

/** Lets the store's own number tell a customer about an order; false where somebody has to. */
export const queueOrderAutoMessage = (
  context: RequestContext,
  phone: string | null,
  body: string,
  orderId: string,
): boolean => phone !== null && sendByRelay(context, { to: phone, body, refType: 'service_order', refId: orderId });

interface QueuedNotice {
  phone: string | null;
  text: string;
  orderId: string;
  id?: string;
}

/** The same for what is wrong once the order goes back to work: it isn't sent then. */
export const queueReadyNotice = (context: RequestContext, { phone, text, orderId, ...id }: QueuedNotice): boolean =>
  phone !== null && sendByRelay(context, { ...id, to: phone, body: text, refType: 'ready_order', refId: orderId });

function noteMissingStock(context: RequestContext, order: ServiceOrder, now: string): string[] {
  if (!isWorkshopKind(order.kind)) return [];
  const warnings = stockWarningTexts(stockAllocationForOrder(context.database, order));
  if (warnings.length > 0) {
    addServiceOrderEvent(context, order.id, { at: now, note: `Peringatan stok part: ${warnings.join('; ')}` });
  }
  return warnings;
}
