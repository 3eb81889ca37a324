import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { ordersOfVehicle, type ServiceOrder } from '../service_orders/order-records.ts';
import { findVehicleRow } from '../service_orders/vehicles/vehicle-records.ts';
import { type WorkshopOrderDetails, workshopDetails } from '../service_orders/workshop-details.ts';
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
  const vehicle = findVehicleRow(database, vehicleId);
  if (!vehicle) return;
  const isCorrection = before?.vehicleId === vehicleId && before.odometer !== null;
  const last = isCorrection ? odometerBefore(database, vehicleId, orderId) : vehicle.odometer;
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
  // What a later visit has told the vehicle stays.
  if (isCorrection && vehicle.odometer !== before.odometer) return;
  if (odometer !== vehicle.odometer) updateWhere(database, 'vehicles', { odometer }, 'id = ?', [vehicleId]);
}

/** What the vehicle showed at the visit before an order: a reading that was mistyped is no measure for the right one. */
function odometerBefore(database: AppDatabase, vehicleId: string, orderId: string): number | null {
  const orders = ordersOfVehicle(database, vehicleId);
  return lastReading(orders.slice(orders.findIndex(({ id }) => id === orderId) + 1));
}

function lastReading(orders: readonly ServiceOrder[]): number | null {
  const readings = orders
    .filter(({ status }) => status !== 'CANCELLED')
    .map((order) => workshopDetails(order).odometer);
  return readings.find((reading) => reading !== null) ?? null;
}

/** Once an order is cancelled, its vehicle shows what it did at the last visit that still counts. */
export function takeBackReading(database: AppDatabase, order: ServiceOrder): void {
  const { vehicleId, odometer } = workshopDetails(order);
  const vehicle = findVehicleRow(database, vehicleId ?? '');
  if (!vehicle || odometer === null || vehicle.odometer !== odometer) return;
  const last = lastReading(ordersOfVehicle(database, vehicle.id));
  if (last !== odometer) updateWhere(database, 'vehicles', { odometer: last }, 'id = ?', [vehicle.id]);
}

/** With what the next reading is compared: that of the last visit, or of the one before the given order. */
export const lastOdometer = ({ database }: RequestContext, vehicleId: string, orderId: string | null): number | null =>
  orderId === null
    ? (findVehicleRow(database, vehicleId)?.odometer ?? null)
    : odometerBefore(database, vehicleId, orderId);
