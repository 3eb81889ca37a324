import type { AppDatabase } from '../core/database/database.ts';
import { takeBackNextService } from '../service_orders/next-service.ts';
import { odometerSql } from '../service_orders/order-indexes.ts';
import { ordersOfVehicle, type ServiceOrder } from '../service_orders/order-records.ts';
import { workshopDetails } from '../service_orders/workshop-details.ts';
import { takeBackReading } from './vehicle-odometer.ts';

/**
 * The vehicle of a cancelled order knows again what it knew before, unless a later visit has told it something else. What it
 * knew may come from a visit that was cancelled since.
 */
export function takeBackVisit(database: AppDatabase, order: ServiceOrder): void {
  const visits = ordersOfVehicle(database, workshopDetails(order).vehicleId ?? '');
  for (const visit of visits.filter(({ status }) => status === 'CANCELLED')) {
    takeBackReading(database, visit);
    takeBackNextService(database, visit);
  }
}

/** Nobody hears later than that what another phone has done. */
const latestNewsDays = 60;

/** Who cancels an order may not know yet what another phone has just told its vehicle: whoever knows both takes it back. */
export function takeBackCancelledVisits(database: AppDatabase): void {
  const since = new Date(Date.now() - latestNewsDays * 86_400_000).toISOString();
  const orders = database.selectAll<ServiceOrder>(
    `SELECT o.* FROM (SELECT *, ${odometerSql} AS km FROM service_orders WHERE received_at >= ? AND +status = 'CANCELLED') o
       JOIN vehicles v ON v.id = json_extract(o.details_json, '$.vehicleId')
     WHERE v.odometer = o.km OR json_extract(o.details_json, '$.nextServiceBefore') IS NOT NULL`,
    [since],
  );
  for (const order of orders) takeBackVisit(database, order);
}
