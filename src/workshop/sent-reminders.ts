import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { readMetaList } from '../core/settings.ts';
import type { Upgrade } from '../core/upgrades.ts';
import type { Vehicle } from '../service_orders/vehicles/vehicle-records.ts';

/** Names one service that is due: with its next one a vehicle is reminded anew. */
const scheduleOf = ({ next_service_date, next_service_km }: Vehicle): string =>
  [next_service_date ?? '', next_service_km ?? ''].join('|');

/** Whether the owner was told of this very date and distance, from whichever device. */
export const wasReminded = (vehicle: Vehicle): boolean => vehicle.reminded_of === scheduleOf(vehicle);

export const markServiceReminderSent = (database: AppDatabase, vehicle: Vehicle): void =>
  updateWhere(database, 'vehicles', { reminded_of: scheduleOf(vehicle) }, 'id = ?', [vehicle.id]);

/** Earlier versions kept the last 2,000 reminders in one text of the device that sent them. */
export const rememberReminders: Upgrade = {
  key: 'upgrade_reminded_vehicles',
  needsStore: true,
  run: (database) => {
    const sent = new Set(readMetaList(database, 'service_reminders_sent'));
    const ids = Array.from(sent, (entry) => entry.split('|')[0]);
    const vehicles = database.selectAll<Vehicle>(
      'SELECT * FROM vehicles WHERE id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(ids)],
    );
    for (const vehicle of vehicles) {
      if (sent.has(`${vehicle.id}|${scheduleOf(vehicle)}`)) markServiceReminderSent(database, vehicle);
    }
  },
};
