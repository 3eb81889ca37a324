import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { whatsAppNumber } from '../core/phone.ts';
import { readMetaList } from '../core/settings.ts';
import type { Upgrade } from '../core/upgrades.ts';
import { forgetReminder } from '../service_orders/vehicles/save-vehicle.ts';
import { scheduleOf, type Vehicle } from '../service_orders/vehicles/vehicle-records.ts';

export const markServiceReminderSent = (database: AppDatabase, vehicle: Vehicle): void =>
  updateWhere(database, 'vehicles', { reminded_of: scheduleOf(vehicle) }, 'id = ?', [vehicle.id]);

/** A vehicle may have been sold on another phone while a reminder to its former owner waits on this one. */
export function dropRemindersOfSold(database: AppDatabase): void {
  const waiting = database.selectAll<{ vehicleId: string; to: string; ownerPhone: string | null }>(
    `SELECT v.id AS vehicleId, m."to", c.phone AS ownerPhone
     FROM outgoing_messages m JOIN vehicles v ON v.id = m.ref_id LEFT JOIN customers c ON c.id = v.customer_id
     WHERE m.ref_type = 'vehicle' AND m.status IN ('PENDING', 'FAILED')`,
  );
  for (const { vehicleId, to, ownerPhone } of waiting) {
    if (whatsAppNumber(ownerPhone ?? '') !== to) forgetReminder(database, vehicleId);
  }
}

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
