import { sessionHasPermission } from '../core/access.ts';
import { businessInfoFor } from '../core/business-info.ts';
import { hasClockLeapt } from '../core/confirmed-time.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { localDateOf } from '../core/dates.ts';
import { invalidError } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import { currentLocationId } from '../core/location.ts';
import type { LongWork } from '../core/long-work.ts';
import { isOpenStore } from '../core/outlets.ts';
import { isQuietTime } from '../core/quiet-hours.ts';
import { type RequestContext, requireRequestContext } from '../core/request-context.ts';
import type { AppServices } from '../core/services.ts';
import { readMeta, writeMeta } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { ordersOfVehicle } from '../service_orders/order-records.ts';
import { getVehicle } from '../service_orders/vehicles/vehicle-records.ts';
import { catchUpWithOthers } from '../sync/catch-up.ts';
import { dropUnsentMessages, whatsAppRelayActive } from '../sync/outgoing-messages.ts';
import { sendByRelay } from '../sync/whatsapp-relay.ts';
import { autoReminderOn } from './auto-reminder.ts';
import { markServiceReminderSent } from './sent-reminders.ts';
import { dueServiceReminders, type ServiceReminder, serviceReminderOf } from './service-reminders.ts';

/** What somebody has to send from this phone. */
interface ReminderToSend {
  phone: string;
  text: string;
}

/** Lets the store's own number remind an owner, and then gives null. Where it has none, somebody opens WhatsApp. */
export function sendServiceReminder(context: RequestContext, vehicleId: string): ReminderToSend | null {
  const { database } = context;
  return runInTransaction(database, () => {
    const vehicle = getVehicle(database, vehicleId);
    const reminder = serviceReminderOf(database, vehicle);
    const phone = reminder.ownerPhone;
    if (!phone) throw invalidError('Pemilik kendaraan belum punya nomor HP');
    const text = serviceReminderMessage(context, reminder);
    const isQueued = sendByRelay(context, { to: phone, body: text, refType: 'vehicle', refId: vehicleId });
    if (!isQueued) return { phone, text };
    markServiceReminderSent(database, vehicle);
    return null;
  });
}

/** WhatsApp has opened with the reminder in it. */
export function noteReminderSent({ database }: RequestContext, vehicleId: string): void {
  runInTransaction(database, () => {
    dropUnsentMessages(database, vehicleId);
    markServiceReminderSent(database, getVehicle(database, vehicleId));
  });
}

function serviceReminderMessage({ database }: RequestContext, reminder: ServiceReminder): string {
  const { vehicleId, ownerName, plate, due, isAhead, estimatedKm, advice } = reminder;
  const { name, addressToVisit } = businessInfoFor(database, usualOutletOf(database, vehicleId));
  const dueText = isAhead ? `dijadwalkan servis lagi pada ${due}` : `sudah waktunya servis (${due})`;
  const kmText = estimatedKm === null ? '' : `. Perkiraan KM sekarang ${groupThousands(estimatedKm)} km`;
  return [
    ownerName ? `Halo ${ownerName},` : 'Halo,',
    `Kendaraan *${plate}* ${dueText}${kmText}.`,
    advice && `Saran mekanik kami: ${advice}`,
    `Silakan datang ke ${name}${addressToVisit ? ` (${addressToVisit})` : ''}. Terima kasih.`,
  ]
    .filter(Boolean)
    .join('\n');
}

/** Where the vehicle was last, or else where this device stands. */
function usualOutletOf(database: AppDatabase, vehicleId: string): string {
  const last = ordersOfVehicle(database, vehicleId).find(({ status }) => status !== 'CANCELLED')?.location_id;
  return last && isOpenStore(database, last) ? last : currentLocationId(database);
}

const dayKey = 'service_reminders_day';

const maySend = ({ session }: AppServices): boolean =>
  session !== null && sessionHasPermission(session, 'services.operate');

/** Once a day and by daylight, where the owner wants it and the store has a number of its own. */
export async function* runServiceReminders(services: AppServices): LongWork<void> {
  const { database } = services;
  const today = localDateOf(nowIso());
  const isWanted = autoReminderOn(database) && whatsAppRelayActive(database) && !isQuietTime(new Date());
  if (!isWanted || !maySend(services) || readMeta(database, dayKey) === today) return;
  // Another phone may have served the vehicle a moment ago. The next run tries again.
  if (!(await catchUpWithOthers(services)) || !maySend(services)) return;
  const context = requireRequestContext(services);
  const { reminders } = hasClockLeapt(database) ? { reminders: [] } : dueServiceReminders(context);
  for (const [done, { vehicleId, ownerPhone, isSent, isLongDue }] of reminders.entries()) {
    if (ownerPhone && !isSent && !isLongDue) sendServiceReminder(context, vehicleId);
    yield { done, total: reminders.length };
  }
  writeMeta(database, dayKey, today);
}
