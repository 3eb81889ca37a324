import type { AppDatabase } from '../core/database/database.ts';
import { invalidError } from '../core/errors.ts';
import type { ServiceOrder } from '../service_orders/order-records.ts';
import { statusesSql, unfinishedStatuses } from '../service_orders/order-statuses.ts';

/** Each lift of an outlet holds one vehicle. */
export function requireFreeLift(
  database: AppDatabase,
  { id, location_id }: Pick<ServiceOrder, 'id' | 'location_id'>,
  lift: string | null,
): void {
  const other = database.selectOne<Pick<ServiceOrder, 'number'>>(
    `SELECT number FROM service_orders WHERE kind = 'WORKSHOP' AND status IN ${statusesSql(unfinishedStatuses)}
       AND id <> ? AND location_id IS ? AND json_extract(details_json, '$.bay') = ?`,
    [id, location_id, lift],
  );
  if (other) throw invalidError(`${lift} sedang dipakai ${other.number}`, 'bay');
}
