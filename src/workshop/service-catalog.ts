import { fullVariantName } from '../catalog/variant-rows.ts';
import { vehicleTypeLabels } from '../core/config/vehicle-types.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { groupBy } from '../core/group-by.ts';
import { currentLocationId } from '../core/location.ts';
import { servicePrices } from '../service_orders/service-price.ts';

interface ServiceVariant {
  itemId: string;
  itemName: string;
  variantId: string;
  variantName: string;
}

/** A service as it is done on one kind of vehicle. */
export interface OfferedService {
  variantId: string;
  itemName: string;
  /** "Ganti oli - Motor" */
  label: string;
  price: number;
}

/** What this outlet does on such vehicles. */
export function servicesForVehicle(database: AppDatabase, vehicleType: string): OfferedService[] {
  const variants = serviceVariants(database);
  const ids = variants.map(({ variantId }) => variantId);
  const prices = servicePrices(database, ids, currentLocationId(database));
  const isOffered = ({ variantId }: ServiceVariant) => prices.get(variantId)?.available === true;
  return [...groupBy(variants, ({ itemId }) => itemId).values()].flatMap((ofItem) => {
    const own = ofItem.filter(({ variantName }) => vehicleTypeOfVariantName(variantName) === vehicleType);
    // Without a variant of its own such a vehicle gets what every other gets.
    const [fitting] = own.length > 0 ? own : ofItem;
    if (!fitting || !isOffered(fitting) || !own.every(isOffered)) return [];
    const { variantId, itemName, variantName } = fitting;
    const price = prices.get(variantId)?.price ?? 0;
    return [{ variantId, itemName, label: fullVariantName(itemName, variantName), price }];
  });
}

/** The services of the catalogue, favourites first, but for those that only stand for what somebody writes down. */
const serviceVariants = (database: AppDatabase): ServiceVariant[] =>
  database.selectAll(
    `SELECT i.id AS itemId, i.name AS itemName, v.id AS variantId, v.name AS variantName
     FROM items i JOIN item_variants v ON v.item_id = i.id AND v.deleted_at IS NULL AND v.archived = 0
     WHERE i.item_type = ? AND i.deleted_at IS NULL AND i.archived = 0
       AND NOT EXISTS (SELECT 1 FROM item_variants WHERE item_id = i.id AND sku LIKE 'SYS-%')
     ORDER BY i.favorite DESC, i.name COLLATE NOCASE, i.id, v.is_default DESC, v.created_at, v.rowid`,
    ['SERVICE'],
  );

/** A service has one variant for each kind of vehicle, which goes by the name of that kind. */
function vehicleTypeOfVariantName(name: string): string | null {
  const wanted = name.trim().toLowerCase();
  return Object.entries(vehicleTypeLabels).find(([, label]) => label.toLowerCase() === wanted)?.[0] ?? null;
}
