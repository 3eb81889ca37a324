import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { fail, invalidError, notFoundError } from '../../core/errors.ts';
import type { OrderStatus } from '../../core/order-statuses.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { nowIso } from '../../core/time.ts';
import { formatNumericDate } from '../../printing/receipt-lines.ts';
import { requireSupplier } from '../../purchasing/supplier-records.ts';
import { pendingSpecialOrderParts, queueOrderAutoMessage } from '../../service_orders/change-status.ts';
import { markLaterWorkDone, recallReadyWork } from '../../service_orders/done-work.ts';
import { latestApprovalsByLine, standingAnswers } from '../../service_orders/line-approvals.ts';
import { getVisibleOrder } from '../../service_orders/order-guards.ts';
import {
  addServiceOrderEvent,
  getServiceOrderRow,
  type OrderLine,
  serviceOrderLines,
} from '../../service_orders/order-records.ts';
import { partsAmong } from '../../service_orders/parts-among.ts';
import { beginWarranties } from '../../service_orders/pickup/line-warranties.ts';
import { markUntold } from '../../service_orders/ready-notice.ts';
import { requireWorkshopOrder } from '../workshop-order.ts';
import { partDepositShortMessage } from './part-deposit.ts';
import { type ArrivalMessage, markArrivalUntold, messageToPassOn, partsArrivedMessage } from './parts-arrival.ts';
import { owedParts } from './waiting-parts.ts';

export interface PartOrder {
  /** Null while nobody knows yet where it will be bought. */
  supplierId: string | null;
  /** The day on which it should come, such as "2026-07-01". */
  eta: string | null;
}

/** With what was ordered, and where. */
export const partOrdered = 'Part dipesan: ';

/** Orders a part from a supplier for one customer. Work that needs it waits. Gives the order's status. */
export function orderSpecialPart(
  context: RequestContext,
  orderId: string,
  lineId: string,
  { supplierId, eta }: PartOrder,
): OrderStatus {
  if (eta !== null && !/^\d{4}-\d\d-\d\d$/.test(eta)) throw invalidError('Tanggal perkiraan datang tidak valid', 'eta');
  const { database, session } = context;
  return runInTransaction(database, () => {
    const order = requireWorkshopOrder(context, orderId);
    const line = findLine(database, orderId, lineId) ?? fail(notFoundError('Item order'));
    const { description } = line;
    if (partsAmong(database, [line]).size === 0) {
      throw invalidError('Hanya part dari katalog yang bisa dipesan ke supplier');
    }
    requireWanted(database, line);
    // Another phone has noted its arrival while somebody was still choosing where to buy it.
    const isHere = line.part_arrived_at !== null && line.supplier_id === null;
    if (isHere) throw invalidError('Part ini sudah ditandai datang');
    const missingDeposit = partDepositShortMessage(context, order, lineId);
    if (missingDeposit !== null) throw invalidError(missingDeposit);
    const supplier = supplierId === null ? null : requireSupplier(database, supplierId);

    // Nobody can tell later whether it was fitted by then.
    recallReadyWork(database, order);
    const now = nowIso();
    const ordered = { special_order: 1, supplier_id: supplierId, part_eta: eta, part_arrived_at: null };
    updateWhere(database, 'service_order_lines', { ...ordered, part_receipt_id: null }, 'id = ?', [lineId]);
    const where = supplier ? ` ke ${supplier.name}` : '';
    const when = eta ? ` (perkiraan datang ${formatNumericDate(eta)})` : '';
    addServiceOrderEvent(context, orderId, { at: now, note: `${partOrdered}${description}${where}${when}` });
    writeAuditLog(database, session.userId, 'PART_ORDER', 'service_orders', {
      entityId: orderId,
      after: { lineId, supplierId, eta },
    });
    if (order.status !== 'IN_PROGRESS') return order.status as OrderStatus;
    const status = 'WAITING_PARTS';
    updateWhere(database, 'service_orders', { status }, 'id = ?', [orderId]);
    addServiceOrderEvent(context, orderId, { at: now, status, note: `Menunggu part pesanan: ${description}` });
    return status;
  });
}

function requireWanted(database: AppDatabase, { id, order_id, description }: OrderLine): void {
  const latest = latestApprovalsByLine(standingAnswers(database, order_id));
  if (latest.get(id)?.decision === 'DECLINED') throw invalidError(`"${description}" ditolak pelanggan`);
}

const findLine = (database: AppDatabase, orderId: string, lineId: string): OrderLine | undefined =>
  serviceOrderLines(database, orderId).find(({ id }) => id === lineId);

/** Notes that an ordered part is here, and gives what the customer can be told. The work goes on when somebody says so. */
export function markSpecialPartArrived(context: RequestContext, orderId: string, lineId: string): ArrivalMessage {
  const { database } = context;
  return runInTransaction(database, () => {
    const line = requireSpecialPart(database, orderId, lineId);
    // Any outlet may hand out what is still owed: there is no vehicle to work on.
    getVisibleOrder(context, orderId);
    if (!owedParts(database, [orderId]).some(({ id }) => id === lineId)) requireWorkshopOrder(context, orderId);
    if (line.part_arrived_at !== null) throw invalidError('Part ini sudah ditandai datang');
    requireWanted(database, line);
    noteArrival(context, orderId, [line], 'Part sudah datang');
    markArrivalUntold(database, orderId, [line]);
    return messageToPassOn(context, orderId, [line.description]);
  });
}

/** Notes that parts are on the vehicle by now, although nobody has said that they came. */
export function markPartsFitted(context: RequestContext, orderId: string, lineIds: readonly string[]): void {
  const { database } = context;
  runInTransaction(database, () => {
    const order = requireWorkshopOrder(context, orderId);
    const fitted = pendingSpecialOrderParts(context, orderId).filter(({ id }) => lineIds.includes(id));
    if (fitted.length === 0) return;
    noteArrival(context, orderId, fitted, 'Part sudah dipasang');
    markLaterWorkDone(database, order, lineIds);
  });
}

function noteArrival(context: RequestContext, orderId: string, lines: readonly OrderLine[], what: string): void {
  const at = nowIso();
  for (const { id } of lines) {
    updateWhere(context.database, 'service_order_lines', { part_arrived_at: at }, 'id = ?', [id]);
  }
  beginWarranties(context.database, getServiceOrderRow(context.database, orderId), lines, at);
  const names = lines.map(({ description }) => description).join(', ');
  addServiceOrderEvent(context, orderId, { at, note: `${what}: ${names}` });
}

/** Lets the store's own number tell the customer; false where the user does so, in a chat. */
export function queuePartArrivedNotice(context: RequestContext, orderId: string, lineId: string): boolean {
  const { database } = context;
  return runInTransaction(database, () => {
    const { description } = requireSpecialPart(database, orderId, lineId);
    const { text, phone } = partsArrivedMessage(context, orderId, [description]);
    const order = getServiceOrderRow(database, orderId);
    // That it stands ready is another message.
    if (order.status === 'PICKED_UP') markUntold(database, order, false);
    return queueOrderAutoMessage(context, phone, text, orderId);
  });
}

function requireSpecialPart(database: AppDatabase, orderId: string, lineId: string): OrderLine {
  const line = findLine(database, orderId, lineId);
  return line?.special_order === 1 ? line : fail(notFoundError('Part pesanan'));
}
