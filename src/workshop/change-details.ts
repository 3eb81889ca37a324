import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { changedDetails, type WorkshopOrderDetails, workshopDetails } from '../service_orders/order-details.ts';
import { requireChangeableOrder } from '../service_orders/order-guards.ts';
import { addServiceOrderEvent, getServiceOrderRow } from '../service_orders/order-records.ts';
import { checkWorkshopDetails } from './check-details.ts';
import { updateVehicleOdometer } from './vehicle-odometer.ts';

/** What people note about the vehicle and its work. The rest of the details belongs to the steps that keep it. */
export type NotedDetails = Omit<
  WorkshopOrderDetails,
  'estimateRev' | 'estimateSentAt' | 'approvedVia' | 'nextService' | 'freeService' | 'keepPhotos'
>;

/** Changes what is given: a colleague may be writing the diagnosis while somebody chooses the lift. */
export function changeWorkshopDetails(context: RequestContext, orderId: string, change: Partial<NotedDetails>): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    requireChangeableOrder(context, order);
    if (order.kind !== 'WORKSHOP') throw invalidError('Detail order tidak sesuai jenis order');
    const now = nowIso();
    const before = workshopDetails(order);
    // A reason belongs to the reading with which it was given.
    const reading = 'odometer' in change ? { odometerReset: null, ...change } : change;
    const checked = checkWorkshopDetails(reading);
    updateVehicleOdometer(context, orderId, { ...before, ...checked }, before);
    const details_json = changedDetails(order, checked);
    if (details_json === changedDetails(order, {})) return;
    updateWhere(database, 'service_orders', { details_json }, 'id = ?', [orderId]);
    addServiceOrderEvent(context, orderId, { at: now, note: 'Data order diperbarui' });
    writeAuditLog(database, session.userId, 'UPDATE', 'service_orders', {
      entityId: orderId,
      before: { detailsJson: order.details_json },
      after: { detailsJson: details_json },
    });
  });
}
