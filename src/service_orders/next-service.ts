import { vehicleModeOfType } from '../core/config/vehicle-types.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { addMonthsClamped, type DayKey, localDateOf } from '../core/dates.ts';
import { type WorkshopSettings, workshopSettings } from '../store/workshop-settings.ts';
import { splitLinesByApproval } from './bill/billable-lines.ts';
import { allAnswers } from './line-approvals.ts';
import { ordersOfVehicle, type ServiceOrder, serviceOrderLines } from './order-records.ts';
import { partsAmong } from './parts-among.ts';
import { findVehicleRow, type Vehicle, wasReminded } from './vehicles/vehicle-records.ts';
import { changedDetails, type NextService, type WorkshopOrderDetails, workshopDetails } from './workshop-details.ts';

type Served = Pick<WorkshopOrderDetails, 'vehicleType' | 'odometer' | 'nextService'>;

/** When the vehicle should come again by the workshop's rule. */
function defaultNextService(
  served: Served,
  settings: WorkshopSettings,
  today: DayKey,
): Pick<NextService, 'date' | 'km'> {
  const { months } = settings.reminder[vehicleModeOfType(served.vehicleType, settings.mode)];
  return { date: months > 0 ? addMonthsClamped(today, months) : null, km: defaultNextKm(served, settings) };
}

/** A distance needs to know where it starts. */
function defaultNextKm({ vehicleType, odometer }: Served, { reminder, mode }: WorkshopSettings): number | null {
  const { km } = reminder[vehicleModeOfType(vehicleType, mode)];
  return km > 0 && odometer !== null ? odometer + km : null;
}

/**
 * What the order says of the next service. Only a service moves a reminder that lies ahead: after a wash the oil still has to be
 * changed.
 */
export function settledNextService(database: AppDatabase, order: ServiceOrder, today: DayKey): NextService | null {
  const { nextService: agreed } = workshopDetails(order);
  const reminder = reminderToKeep(database, order, today);
  if (agreed && !agreed.kept && (agreed.asked || agreed.date || agreed.km)) {
    const isKept = reminder?.date === agreed.date && reminder.km === agreed.km;
    return isKept ? { ...agreed, kept: true } : agreed;
  }
  const advice = agreed?.advice ?? null;
  if (reminder) return { ...reminder, advice, kept: true };
  return agreed && { date: null, km: null, advice };
}

function reminderToKeep(
  database: AppDatabase,
  order: ServiceOrder,
  today: DayKey,
): Pick<NextService, 'date' | 'km'> | null {
  const { vehicleId, odometer, odometerReset, nextService: told, nextServiceBefore: before } = workshopDetails(order);
  const vehicle = findVehicleRow(database, vehicleId ?? '');
  if (!vehicle || odometerReset !== null) return null;
  const { next_service_date: date, next_service_km: km } = vehicle;
  const isAhead =
    (date ?? km) !== null &&
    (date === null || date > today) &&
    (km === null || km > (odometer ?? vehicle.odometer ?? 0));
  const isOwn = before !== null && isScheduled(vehicle, told) && !isScheduled(vehicle, before);
  // Nobody is reminded of the same service twice: who has come after that would never hear again.
  return !isAhead || isOwn || wasReminded(vehicle) || isService(database, order) ? null : { date, km };
}

/** Parts were fitted, or the work is called so: some riders bring their own oil. */
function isService(database: AppDatabase, { id, kind }: ServiceOrder): boolean {
  const lines = serviceOrderLines(database, id);
  const { billed, pending } = splitLinesByApproval(kind, lines, allAnswers(database, [id]));
  const wanted = billed.length > 0 ? billed : pending;
  const done = lines.filter((line) => wanted.includes(line.id) && !(line.special_order && !line.part_arrived_at));
  return partsAmong(database, done).size > 0 || done.some(({ description }) => serviceNames.test(description));
}

/** As words of their own: "Polish" has no oil in it. */
const serviceNames = /(?<!\p{L})(oli|servis|service|tune[\s-]*up)(?!\p{L})/iu;

/**
 * What was reckoned from a reading follows when that is put right, and so does what the vehicle has passed by then. What
 * else somebody has chosen stays.
 */
export function followReading(before: Served, after: Served, settings: WorkshopSettings): NextService | null {
  const { nextService } = before;
  if (!nextService || (nextService.asked && nextService.km === null)) return nextService;
  const km = defaultNextKm(after, settings);
  const isReckoned = !nextService.kept && nextService.km === defaultNextKm(before, settings);
  const isPassed = nextService.km !== null && after.odometer !== null && nextService.km <= after.odometer;
  return (isReckoned || isPassed) && nextService.km !== km ? { ...nextService, km } : nextService;
}

/**
 * What the form begins with: what was agreed already, and the rule for the rest. Earlier advice that is still open is
 * for the mechanic to confirm.
 */
export function nextServiceFormDefaults(
  details: Served,
  settings: WorkshopSettings,
  today: DayKey,
  openAdvice: string | null,
): NextService {
  const agreed = details.nextService;
  if (agreed?.asked) return agreed;
  const usual = agreed?.kept ? agreed : defaultNextService(details, settings, today);
  return {
    date: agreed?.date ?? usual.date,
    km: agreed?.km ?? usual.km,
    advice: agreed?.advice ?? openAdvice,
  };
}

/**
 * Settles the next service once the work is done, and tells the vehicle, which is reminded of it. Gives the order's new
 * details, or null where there is no vehicle.
 */
export function saveNextServiceAtReady(database: AppDatabase, order: ServiceOrder, now: string): string | null {
  const details = workshopDetails(order);
  if (order.kind !== 'WORKSHOP' || !details.vehicleId) return null;
  const today = localDateOf(now);
  const agreed = settledNextService(database, order, today);
  const next: NextService =
    agreed?.asked || agreed?.date || agreed?.km
      ? agreed
      : { ...defaultNextService(details, workshopSettings(database), today), advice: agreed?.advice ?? null };
  const nextServiceBefore = details.nextServiceBefore ?? nextServiceOf(findVehicleRow(database, details.vehicleId));
  const details_json = changedDetails(order, { nextService: next, nextServiceBefore });
  updateWhere(database, 'service_orders', { details_json }, 'id = ?', [order.id]);
  const schedule = { next_service_date: next.date, next_service_km: next.km };
  // What the mechanic said last time stays until somebody has read it: then it was done, or is said again.
  const isAnswered = next.asked || next.advice !== null;
  const advice = { service_advice: next.advice, service_advice_at: now, service_advice_order_id: order.id };
  updateWhere(database, 'vehicles', { ...schedule, ...(isAnswered && advice) }, 'id = ?', [details.vehicleId]);
  return details_json;
}

const nextServiceOf = (vehicle: Vehicle | null): WorkshopOrderDetails['nextServiceBefore'] =>
  vehicle && {
    date: vehicle.next_service_date,
    km: vehicle.next_service_km,
    advice: vehicle.service_advice,
    adviceAt: vehicle.service_advice_at,
    adviceOrderId: vehicle.service_advice_order_id,
  };

/**
 * Once a service is among what was done, an order no longer keeps the reminder that was there before. A later visit may have
 * told another one by then, which holds.
 */
export function moveKeptReminder(database: AppDatabase, order: ServiceOrder, now: string): void {
  const { nextService, vehicleId } = workshopDetails(order);
  const vehicle = nextService?.kept ? findVehicleRow(database, vehicleId ?? '') : null;
  if (vehicle && isScheduled(vehicle, nextService) && isService(database, order)) {
    saveNextServiceAtReady(database, order, now);
  }
}

/** What a cancelled order has told its vehicle holds no longer, unless another visit has said the same or something new. */
export function takeBackNextService(database: AppDatabase, order: ServiceOrder): void {
  const { vehicleId, nextService: told, nextServiceBefore: before } = workshopDetails(order);
  const vehicle = findVehicleRow(database, vehicleId ?? '');
  if (!vehicle || !before) return;
  if (vehicle.service_advice_order_id === order.id) {
    const { advice: service_advice, adviceAt: service_advice_at, adviceOrderId: service_advice_order_id } = before;
    const advice = { service_advice, service_advice_at, service_advice_order_id };
    updateWhere(database, 'vehicles', advice, 'id = ?', [vehicle.id]);
  }
  if (isScheduled(vehicle, before) || !isScheduled(vehicle, told)) return;
  const hasSaidSo = (visit: ServiceOrder): boolean =>
    visit.status !== 'CANCELLED' && visit.ready_at !== null && isScheduled(vehicle, workshopDetails(visit).nextService);
  if (ordersOfVehicle(database, vehicle.id).some(hasSaidSo)) return;
  const schedule = { next_service_date: before.date, next_service_km: before.km };
  updateWhere(database, 'vehicles', schedule, 'id = ?', [vehicle.id]);
}

const isScheduled = (vehicle: Vehicle, next: Pick<NextService, 'date' | 'km'> | null): boolean =>
  next !== null && vehicle.next_service_date === next.date && vehicle.next_service_km === next.km;
