import { vehicleModeOfType } from '../../core/config/vehicle-types.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { daysBetween, localDateOf } from '../../core/dates.ts';
import { isoDatePlusDays } from '../../core/due-dates.ts';
import { workshopSettings } from '../../store/workshop-settings.ts';
import { isWorkshopKind } from '../order-kinds.ts';
import type { OrderLine, ServiceOrder } from '../order-records.ts';
import { workshopDetails } from '../workshop-details.ts';

interface WarrantyTerms {
  itemType: string;
  /** Null leaves both to the workshop's rule for its own work. */
  days: number | null;
  km: number | null;
}

/**
 * From the pickup on, work and parts are under warranty: until a day, and until the vehicle has gone so far. What a claim
 * has done again for nothing keeps the warranty that it had.
 */
export function setLineWarranties(
  database: AppDatabase,
  order: ServiceOrder,
  lines: readonly OrderLine[],
  at: string,
): void {
  const { vehicleId, vehicleType, odometer } = workshopDetails(order);
  if (!isWorkshopKind(order.kind) || !vehicleId) return;
  const sold = order.kind === 'WORKSHOP' ? lines : lines.filter(({ unit_price }) => unit_price > 0);
  const { warranty, mode } = workshopSettings(database);
  const usual = warranty[vehicleModeOfType(vehicleType, mode)];
  const termsOf = warrantyTermsOf(database, lines);
  for (const { id, variant_id } of sold) {
    const own = termsOf.get(variant_id ?? '') ?? { itemType: 'SERVICE', days: null, km: null };
    const isLeftToRule = own.days === null && own.km === null && own.itemType === 'SERVICE';
    const { days, km } = isLeftToRule ? usual : own;
    const until = {
      warranty_until_date: days ? isoDatePlusDays(at, days) : null,
      warranty_until_km: km && odometer !== null ? odometer + km : null,
    };
    updateWhere(database, 'service_order_lines', until, 'id = ?', [id]);
  }
}

/** A part that comes only after the pickup is good for as many days from then on. */
export function beginWarranties(
  database: AppDatabase,
  { picked_up_at }: Pick<ServiceOrder, 'picked_up_at'>,
  lines: readonly OrderLine[],
  at: string,
): void {
  const daysLate = picked_up_at === null ? 0 : daysBetween(localDateOf(picked_up_at), localDateOf(at));
  if (daysLate <= 0) return;
  for (const { id, warranty_until_date: until } of lines) {
    if (until === null) continue;
    const warranty_until_date = isoDatePlusDays(until, daysLate);
    updateWhere(database, 'service_order_lines', { warranty_until_date }, 'id = ?', [id]);
  }
}

/** By variant. */
function warrantyTermsOf(database: AppDatabase, lines: readonly OrderLine[]): Map<string, WarrantyTerms> {
  const terms = database.selectAll<WarrantyTerms & { variantId: string }>(
    `SELECT v.id AS variantId, i.item_type AS itemType, i.warranty_days AS days, i.warranty_km AS km
     FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(lines.map(({ variant_id }) => variant_id))],
  );
  return new Map(terms.map((term) => [term.variantId, term]));
}
