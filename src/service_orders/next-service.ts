import { vehicleModeOfType } from '../core/config/vehicle-types.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { addMonthsClamped, type DayKey, localDateOf } from '../core/dates.ts';
import type { Row } from '../core/schema/contract.ts';
import { type WorkshopSettings, workshopSettings } from '../store/workshop-settings.ts';
import { changedDetails, type NextService, type WorkshopOrderDetails, workshopDetails } from './order-details.ts';
import type { ServiceOrder } from './order-records.ts';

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

/** What was reckoned from a reading follows when that is put right; what somebody has chosen stays. */
export function followReading(before: Served, after: Served, settings: WorkshopSettings): NextService | null {
  const { nextService } = before;
  const km = defaultNextKm(after, settings);
  const isOutdated = nextService?.km === defaultNextKm(before, settings) && nextService?.km !== km;
  return nextService && isOutdated ? { ...nextService, km } : nextService;
}

/** What the form begins with: what was agreed already, and the rule for the rest. */
export function nextServiceFormDefaults(details: Served, settings: WorkshopSettings, today: DayKey): NextService {
  const usual = defaultNextService(details, settings, today);
  const agreed = details.nextService;
  return { date: agreed?.date ?? usual.date, km: agreed?.km ?? usual.km, advice: agreed?.advice ?? null };
}

/**
 * Settles the next service once the work is done, and tells the vehicle, which is reminded of it. Gives the order's new
 * details, or null where there is no vehicle.
 */
export function saveNextServiceAtReady(database: AppDatabase, order: ServiceOrder, now: string): string | null {
  const details = workshopDetails(order);
  if (order.kind !== 'WORKSHOP' || !details.vehicleId) return null;
  const agreed = details.nextService;
  const next: NextService =
    agreed?.date || agreed?.km
      ? agreed
      : {
          ...defaultNextService(details, workshopSettings(database), localDateOf(now)),
          advice: agreed?.advice ?? null,
        };
  const details_json = changedDetails(order, { nextService: next });
  updateWhere(database, 'service_orders', { details_json }, 'id = ?', [order.id]);
  const vehicle = database.selectOne<Row<'vehicles'>>('SELECT * FROM vehicles WHERE id = ?', [details.vehicleId]);
  if (vehicle) {
    const advice = next.advice !== null && {
      service_advice: next.advice,
      service_advice_at: now,
      service_advice_order_id: order.id,
    };
    const reminder = { next_service_date: next.date, next_service_km: next.km };
    updateWhere(database, 'vehicles', { ...reminder, ...advice }, 'id = ?', [vehicle.id]);
  }
  return details_json;
}
