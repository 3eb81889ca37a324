import { allowedLocationIds } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, invalidError, notFoundError, validationError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import { isClosed } from '../core/order-statuses.ts';
import { findLocation, isOpenStore, openStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { requireOutletRow } from '../store/outlet-row.ts';
import type { ServiceOrderPaymentState } from './bill/payment-state.ts';
import { serviceOrderPaymentState } from './bill/read-payment-state.ts';
import { orderCustomer } from './order-customer.ts';
import { otherBranchNotice, pendingOrderTransfer } from './order-guards.ts';
import { addServiceOrderEvent, getServiceOrderRow, type ServiceOrder } from './order-records.ts';
import { markUntold } from './ready-notice.ts';
import { takeGoodsAlong } from './take-goods-along.ts';
import { changedDetails } from './workshop-details.ts';

export interface OutletChoice {
  id: string;
  name: string;
}

/**
 * Where an order could go on. It is sent from its own outlet; one that has closed over it lets the owner send it from
 * anywhere.
 */
export function transferTargets({ database, session }: RequestContext, order: ServiceOrder): OutletChoice[] {
  const from = outletOf(database, order);
  const isHere = otherBranchNotice(database, order.location_id) === null;
  const maySend = isHere || (session.systemRole === 'OWNER' && !isOpenStore(database, from));
  if (!maySend || isClosed(order.status) || pendingOrderTransfer(database, order.id)) return [];
  return openStores(database).filter(({ id }) => id !== from);
}

const outletOf = (database: AppDatabase, { location_id }: Pick<ServiceOrder, 'location_id'>): string =>
  location_id ?? currentLocationId(database);

/**
 * Sends an order on to another outlet. Until that one takes it in nobody changes it, but for an owner, whose word counts
 * at both. What was paid stays in the books of who took the money. Tells whether the order has moved already.
 */
export function sendOrderTransfer(
  context: RequestContext,
  orderId: string,
  toLocationId: string,
  typedReason: string,
): boolean {
  if (typedReason.length > 200) throw validationError('Maksimal 200 karakter', 'reason');
  const { database, session } = context;
  return runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    const fromLocationId = outletOf(database, order);
    const target = requireOutletRow(database, toLocationId, 'Cabang');
    const reason = typedReason.trim();
    requireTransferable(context, order, target, reason);
    const now = nowIso();
    const transferId = uuidV7();
    insertRow(database, 'service_order_transfers', {
      id: transferId,
      order_id: orderId,
      from_location_id: fromLocationId,
      to_location_id: toLocationId,
      reason,
      paid_state: paidState(serviceOrderPaymentState(context, order)),
      sent_by_user_id: session.userId,
      sent_at: now,
      created_at: now,
      updated_at: now,
    });
    addServiceOrderEvent(context, orderId, { at: now, note: `Dipindah ke ${target.name}: ${reason}` });
    writeAuditLog(database, session.userId, 'TRANSFER_SEND', 'service_orders', {
      entityId: orderId,
      after: { fromLocationId, toLocationId, reason },
    });
    const isOwner = session.systemRole === 'OWNER';
    if (isOwner) receiveOrder(context, getPendingTransfer(database, transferId), now);
    return isOwner;
  });
}

/** The first reason that keeps an order where it is. */
function requireTransferable(
  context: RequestContext,
  order: ServiceOrder,
  target: Row<'locations'>,
  reason: string,
): void {
  const { database } = context;
  const from = outletOf(database, order);
  if (isClosed(order.status)) throw invalidError('Order yang sudah diambil atau dibatalkan tidak bisa dipindah');
  if (pendingOrderTransfer(database, order.id)) {
    throw invalidError('Order ini sedang dipindah. Terima atau batalkan pemindahan sebelumnya dulu.');
  }
  if (target.id === from) throw invalidError('Pilih cabang tujuan yang lain', 'toLocationId');
  if (target.type !== 'STORE' || target.active !== 1 || target.archived_at !== null) {
    throw invalidError('Cabang tujuan tidak aktif', 'toLocationId');
  }
  if (reason === '') throw invalidError('Isi alasan pemindahan', 'reason');
  requireOutlet(context, from, 'Order ini di cabang di luar akses Anda');
}

const paidState = ({ paidAmount, billedTotal }: ServiceOrderPaymentState): 'UNPAID' | 'PARTIAL' | 'PAID' => {
  if (paidAmount <= 0) return 'UNPAID';
  return paidAmount < billedTotal ? 'PARTIAL' : 'PAID';
};

/** The other outlet has the vehicle now. */
export function acceptOrderTransfer(context: RequestContext, transferId: string): void {
  const { database } = context;
  runInTransaction(database, () => {
    const transfer = getPendingTransfer(database, transferId);
    const { to_location_id: target } = transfer;
    requireOutlet(context, target, 'Cabang tujuan di luar akses Anda');
    if (!standsAt(context, target)) {
      throw invalidError(`Terima order ini dari perangkat cabang ${nameOf(database, target)}`);
    }
    receiveOrder(context, transfer, nowIso());
  });
}

/** The order stays where it is after all. */
export function cancelOrderTransfer(context: RequestContext, transferId: string): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const transfer = getPendingTransfer(database, transferId);
    const { order_id: orderId, from_location_id: from, to_location_id: toLocationId } = transfer;
    requireOutlet(context, from, 'Cabang asal di luar akses Anda');
    const now = nowIso();
    const cancelled = { status: 'CANCELLED', cancelled_at: now };
    updateWhere(database, 'service_order_transfers', cancelled, 'id = ?', [transferId]);
    addServiceOrderEvent(context, orderId, {
      at: now,
      note: `Pemindahan ke ${nameOf(database, toLocationId)} dibatalkan`,
    });
    writeAuditLog(database, session.userId, 'TRANSFER_CANCEL', 'service_orders', {
      entityId: orderId,
      after: { toLocationId },
    });
  });
}

/** Which way a move can be ended by whoever looks at it here. */
export const waysToEndTransfer = (
  context: RequestContext,
  { from_location_id: from, to_location_id: target }: Row<'service_order_transfers'>,
) => ({
  canAccept: mayReach(context, target) && standsAt(context, target),
  canCancel: mayReach(context, from),
});

/** An owner's word counts at all outlets. */
const standsAt = ({ database, session }: RequestContext, locationId: string): boolean =>
  session.systemRole === 'OWNER' || currentLocationId(database) === locationId;

function receiveOrder(context: RequestContext, transfer: Row<'service_order_transfers'>, now: string): void {
  const { database, session } = context;
  const { id, order_id: orderId, from_location_id: from, to_location_id: target } = transfer;
  const order = getServiceOrderRow(database, orderId);
  // A phone that hadn't heard of the move may have handed it over.
  if (isClosed(order.status)) throw invalidError('Order yang sudah diambil atau dibatalkan tidak bisa dipindah');
  const received = { status: 'RECEIVED', received_by_user_id: session.userId, received_at: now };
  updateWhere(database, 'service_order_transfers', received, 'id = ?', [id]);
  takeGoodsAlong(context, order, transfer, now);
  // The lift on which it stood is the other outlet's.
  const details_json = changedDetails(order, { bay: null });
  const moved = { location_id: target, details_json };
  updateWhere(database, 'service_orders', moved, 'id = ?', [orderId]);
  // Whoever was told where it stands ready would go there.
  if (order.status === 'READY' && orderCustomer(database, order).phone !== null) {
    markUntold(database, { id: orderId, details_json }, true);
  }
  addServiceOrderEvent(context, orderId, { at: now, note: `Diterima di ${nameOf(database, target)}` });
  writeAuditLog(database, session.userId, 'TRANSFER_RECEIVE', 'service_orders', {
    entityId: orderId,
    before: { locationId: from },
    after: { locationId: target },
  });
}

function getPendingTransfer(database: AppDatabase, transferId: string): Row<'service_order_transfers'> {
  const transfer = database.selectOne<Row<'service_order_transfers'>>(
    'SELECT * FROM service_order_transfers WHERE id = ? AND deleted_at IS NULL',
    [transferId],
  );
  if (!transfer) throw notFoundError('Pemindahan order');
  if (transfer.status !== 'SENT') throw invalidError('Pemindahan ini sudah selesai atau dibatalkan');
  return transfer;
}

function requireOutlet(context: RequestContext, locationId: string, refusal: string): void {
  if (!mayReach(context, locationId)) throw new AppError('FORBIDDEN', refusal);
}

function mayReach({ database, session }: RequestContext, locationId: string): boolean {
  const allowed = allowedLocationIds(database, session.userId);
  return allowed === null || allowed.includes(locationId);
}

const nameOf = (database: AppDatabase, locationId: string): string => findLocation(database, locationId)?.name ?? '-';
