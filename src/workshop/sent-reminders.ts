import type { AppDatabase } from '../core/database/database.ts';
import { readMetaList, writeMeta } from '../core/settings.ts';
import type { Vehicle } from '../service_orders/vehicles/vehicle-records.ts';

const sentKey = 'service_reminders_sent';
const mostKept = 2000;

/** Names one service that is due: with its next one a vehicle is reminded anew. */
const serviceReminderKey = ({ id, next_service_date, next_service_km }: Vehicle): string =>
  [id, next_service_date ?? '', next_service_km ?? ''].join('|');

/** Which vehicles' owners were told from this device. */
export function sentReminders(database: AppDatabase): (vehicle: Vehicle) => boolean {
  const sent = new Set(readMetaList(database, sentKey));
  return (vehicle) => sent.has(serviceReminderKey(vehicle));
}

export function markServiceReminderSent(database: AppDatabase, vehicle: Vehicle): void {
  const sent = [...readMetaList(database, sentKey), serviceReminderKey(vehicle)];
  writeMeta(database, sentKey, sent.slice(-mostKept).join(','));
}
