import { hasPermission } from '../core/access.ts';
import { permissions } from '../core/config/roles.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { documentOutletName, mayAccessOutlet } from '../core/document-outlet.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { currentLocationIdOrNull } from '../core/location.ts';
import { isClosed } from '../core/order-statuses.ts';
import { findLocation, isOpenStore } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import type { ApprovalSummary } from './bill/billable-lines.ts';
import { getServiceOrderRow, type ServiceOrder } from './order-records.ts';

/** Mechanics work on orders, but whatever moves money is refused them by its name, such as "Menerima DP". */
export function requireCashierRight(context: RequestContext, action: string): void {
  if (hasPermission(context, 'sales.checkout')) return;
  const right = permissions['sales.checkout'];
  throw new AppError('FORBIDDEN', `${action} memerlukan hak "${right}" (peran Mekanik tidak memegang uang)`);
}

/** Of a row of `service_order_transfers`. */
export const isPendingTransferSql = "status = 'SENT' AND deleted_at IS NULL";

/** An order on its way to another outlet, which has not taken it in yet. */
export const pendingOrderTransfer = (database: AppDatabase, orderId: string): Row<'service_order_transfers'> | null =>
  database.selectOne(`SELECT * FROM service_order_transfers WHERE order_id = ? AND ${isPendingTransferSql}`, [orderId]);

/** Only the outlet that has the vehicle changes its order. */
export function requireNotInTransfer(
  { database }: RequestContext,
  { id, location_id }: Pick<ServiceOrder, 'id' | 'location_id'>,
): void {
  const transfer = pendingOrderTransfer(database, id);
  if (transfer) {
    const target = findLocation(database, transfer.to_location_id)?.name ?? 'cabang lain';
    throw new AppError(
      'IN_TRANSFER',
      `Order sedang dipindah ke ${target}. Terima dulu di cabang tujuan atau batalkan pemindahan.`,
    );
  }
  const notice = otherBranchNotice(database, location_id);
  if (notice !== null) throw new AppError('OTHER_BRANCH', notice);
}

/** Tells whose order it is when it isn't this outlet's. */
export function otherBranchNotice(database: AppDatabase, locationId: string | null): string | null {
  const here = currentLocationIdOrNull(database);
  if (!locationId || here === null || locationId === here) return null;
  const name = findLocation(database, locationId)?.name ?? 'lain';
  if (!isOpenStore(database, locationId)) {
    return `Order ini milik cabang ${name}, yang sudah tutup. Pemilik bisa memindahkannya: menu order → Pindah ke cabang lain.`;
  }
  return `Order ini milik cabang ${name}. Perubahan, pengambilan, dan pembayaran hanya bisa di cabang ${name}.`;
}

/** For whatever tells people of an order. While it is on its way, both outlets see it. */
export function getVisibleOrder(context: RequestContext, orderId: string): ServiceOrder {
  const { database } = context;
  const order = getServiceOrderRow(database, orderId);
  const { location_id } = order;
  if (mayAccessOutlet(context, location_id)) return order;
  const transfer = pendingOrderTransfer(database, orderId);
  if (transfer && mayAccessOutlet(context, transfer.to_location_id)) return order;
  throw new AppError(
    'OTHER_OUTLET',
    `Order ini milik cabang ${documentOutletName(database, location_id)}, ambil di sana`,
  );
}

/** Whether an order can still be changed, and here. */
export function requireChangeableOrder(context: RequestContext, order: ServiceOrder): void {
  requireNotInTransfer(context, order);
  requireOpenOrder(order);
}

/** The same as a question, for what screens offer. */
export const isChangeableOrder = (
  { database }: RequestContext,
  { id, location_id, status }: Pick<ServiceOrder, 'id' | 'location_id' | 'status'>,
): boolean =>
  !isClosed(status) && pendingOrderTransfer(database, id) === null && otherBranchNotice(database, location_id) === null;

export function requireOpenOrder({ status }: Pick<ServiceOrder, 'status'>): void {
  if (isClosed(status)) throw invalidError('Order yang sudah diambil atau dibatalkan tidak dapat diubah');
}

/** What still has to be settled before an order can be billed, or null. */
export function pricingBlockerMessage({ unpriced, pending }: ApprovalSummary): string | null {
  if (unpriced.length > 0) {
    return `Masih ada ${unpriced.length} temuan mekanik yang belum diberi harga. Beri harga atau hapus dulu.`;
  }
  if (pending.length > 0) {
    return `Masih ada ${pending.length} item yang menunggu keputusan pelanggan. Tandai setuju atau tolak dulu.`;
  }
  return null;
}
