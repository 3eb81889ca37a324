import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import type { WorkshopOrderDetails } from '../service_orders/order-details.ts';
import { validateOdometer } from './odometer.ts';

export type Reading = Pick<WorkshopOrderDetails, 'vehicleId' | 'odometer'>;

/**
 * Tells the vehicle what its odometer showed when it came in. An order that is saved again with the same reading says
 * nothing new, whatever the vehicle has been told since.
 */
export function updateVehicleOdometer(
  { database, session }: RequestContext,
  orderId: string,
  { vehicleId, odometer, odometerReset: reason }: Reading & Pick<WorkshopOrderDetails, 'odometerReset'>,
  before: Reading | null,
): void {
  if (!vehicleId || odometer === null) return;
  if (before?.odometer === odometer && before.vehicleId === vehicleId) return;
  const vehicle = database.selectOne<Row<'vehicles'>>('SELECT * FROM vehicles WHERE id = ?', [vehicleId]);
  if (!vehicle) return;
  const last = vehicle.odometer;
  const problem = validateOdometer({ km: odometer, last, isReset: reason !== null, reason });
  if (problem !== null) throw invalidError(problem, 'odometer');
  if (last !== null && odometer < last) {
    writeAuditLog(database, session.userId, 'ODOMETER_RESET', 'vehicles', {
      entityId: vehicleId,
      before: { odometer: last },
      after: { odometer, orderId },
      note: reason,
    });
  }
  if (odometer !== last) updateWhere(database, 'vehicles', { odometer }, 'id = ?', [vehicleId]);
}
