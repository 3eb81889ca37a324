import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { keptDays } from '../core/kept-days.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { addServiceOrderEvent, getServiceOrderRow } from '../service_orders/order-records.ts';
import { changedDetails, workshopDetails } from '../service_orders/workshop-details.ts';

/** Spares the photos of an order when old ones are deleted, or no longer. Also for orders that are finished. */
export function setKeepPhotos(context: RequestContext, orderId: string, keepPhotos: boolean): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    if (order.kind !== 'WORKSHOP') throw invalidError('Hanya untuk order bengkel');
    const before = workshopDetails(order).keepPhotos;
    if (before === keepPhotos) return;
    const now = nowIso();
    const change = { details_json: changedDetails(order, { keepPhotos }) };
    updateWhere(database, 'service_orders', change, 'id = ?', [orderId]);
    const note = keepPhotos
      ? 'Foto order disimpan (tidak dihapus otomatis)'
      : `Foto order kembali dihapus otomatis ${keptDays.orderPhoto} hari setelah diambil`;
    addServiceOrderEvent(context, orderId, { at: now, note });
    writeAuditLog(database, session.userId, 'UPDATE', 'service_orders', {
      entityId: orderId,
      before: { keepPhotos: before },
      after: { keepPhotos },
    });
  });
}
