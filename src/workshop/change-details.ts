import type { SupervisorApproval } from '../core/approval.ts';
import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { requireFreeLift } from '../service_orders/lifts.ts';
import { followReading, saveNextServiceAtReady } from '../service_orders/next-service.ts';
import { requireChangeableOrder } from '../service_orders/order-guards.ts';
import { isWorkshopKind } from '../service_orders/order-kinds.ts';
import { addServiceOrderEvent, getServiceOrderRow } from '../service_orders/order-records.ts';
import { changedDetails, type WorkshopOrderDetails, workshopDetails } from '../service_orders/workshop-details.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { checkPromise, checkWorkshopDetails } from './check-details.ts';
import { followVehicleType } from './follow-vehicle-type.ts';
import { updateVehicleOdometer } from './vehicle-odometer.ts';

/** What people note about the vehicle and its work. The rest of the details belongs to the steps that keep it. */
export type NotedDetails = Omit<
  WorkshopOrderDetails,
  | 'estimateRev'
  | 'estimateSentAt'
  | 'approvedVia'
  | 'nextService'
  | 'nextServiceBefore'
  | 'freeService'
  | 'untold'
  | 'keepPhotos'
>;

interface DetailsChange extends Partial<NotedDetails> {
  /** When the customer may fetch the vehicle. */
  promisedAt?: string | null;
}

/** Changes what is given: a colleague may be writing the diagnosis while somebody chooses the lift. */
export function changeWorkshopDetails(
  context: RequestContext,
  orderId: string,
  { promisedAt, ...change }: DetailsChange,
  approval: SupervisorApproval | null = null,
): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const order = getServiceOrderRow(database, orderId);
    requireChangeableOrder(context, order);
    if (!isWorkshopKind(order.kind)) throw invalidError('Detail order tidak sesuai jenis order');
    if (promisedAt !== undefined) checkPromise(promisedAt, order.received_at);
    const now = nowIso();
    const before = workshopDetails(order);
    // A reason belongs to the reading with which it was given.
    const reading = 'odometer' in change ? { odometerReset: null, ...change } : change;
    const checked = checkWorkshopDetails(reading);
    const after = { ...before, ...checked };
    if (after.bay !== before.bay) requireFreeLift(database, order, after.bay);
    updateVehicleOdometer(context, orderId, after, before);
    const nextService = followReading(before, after, workshopSettings(database));
    const { complaint, ...others } = checked;
    const noted = {
      ...others,
      // A claim has its own word for it.
      ...(complaint !== undefined && { [order.kind === 'WARRANTY' ? 'problem' : 'complaint']: complaint }),
      ...(nextService !== before.nextService && { nextService }),
    };
    const details_json = changedDetails(order, noted);
    const promised_at = promisedAt === undefined ? order.promised_at : promisedAt;
    if (details_json === changedDetails(order, {}) && promised_at === order.promised_at) return;
    updateWhere(database, 'service_orders', { details_json, promised_at }, 'id = ?', [orderId]);
    if (nextService !== before.nextService && order.status === 'READY') {
      saveNextServiceAtReady(database, { ...order, details_json }, now);
    }
    const { vehicleId, vehicleType } = after;
    if (vehicleType !== null && vehicleType !== before.vehicleType) {
      followVehicleType(context, order, { vehicleId, vehicleType }, approval);
    }
    addServiceOrderEvent(context, orderId, { at: now, note: 'Data order diperbarui' });
    writeAuditLog(database, session.userId, 'UPDATE', 'service_orders', {
      entityId: orderId,
      before: { promisedAt: order.promised_at, detailsJson: order.details_json },
      after: { promisedAt: promised_at, detailsJson: details_json },
    });
  });
}
