import type { AppDatabase } from '../core/database/database.ts';
import { invalidError } from '../core/errors.ts';
import { statusesSql, unfinishedStatuses } from '../core/order-statuses.ts';
import type { ServiceOrder } from './order-records.ts';

type VehicleHere = Pick<ServiceOrder, 'id' | 'location_id'>;

/** Each lift of an outlet holds one vehicle: gives the number of another order that is on it, or null. */
export const otherOnLift = (
  database: AppDatabase,
  { id, location_id }: VehicleHere,
  lift: string | null,
): string | null =>
  database.selectOne<Pick<ServiceOrder, 'number'>>(
    `SELECT number FROM service_orders WHERE kind = 'WORKSHOP' AND status IN ${statusesSql(unfinishedStatuses)}
       AND id <> ? AND location_id IS ? AND json_extract(details_json, '$.bay') = ?`,
    [id, location_id, lift],
  )?.number ?? null;

export function requireFreeLift(database: AppDatabase, order: VehicleHere, lift: string | null): void {
  const other = otherOnLift(database, order, lift);
  if (other !== null) throw invalidError(`${lift} sedang dipakai ${other}`, 'bay');
}
