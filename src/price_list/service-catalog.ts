import { fullVariantName } from '../catalog/variant-rows.ts';
import { type VehicleType, vehicleTypeLabels, vehicleTypes } from '../core/config/vehicle-types.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { groupBy } from '../core/group-by.ts';
import { currentLocationId } from '../core/location.ts';
import { servicePrices } from './service-price.ts';

interface ServiceVariant {
  itemId: string;
  itemName: string;
  variantId: string;
  variantName: string;
  sellPrice: number;
  /** No longer offered to anybody. */
  isHidden: boolean;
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
export const servicesForVehicle = (database: AppDatabase, vehicleType: string): OfferedService[] =>
  variantsHere(database).flatMap((ofItem) => serviceForVehicle(ofItem, vehicleType));

/** The same by the variants that other kinds of vehicle have for it. */
export const servicesInPlace = (database: AppDatabase, vehicleType: string): Map<string, OfferedService> =>
  new Map(
    variantsHere(database).flatMap((ofItem) => {
      const others = ofItem.filter(({ variantName }) => vehicleTypeOfVariantName(variantName) !== null);
      const services = serviceForVehicle(ofItem, vehicleType);
      return services.flatMap((service) => others.map(({ variantId }) => [variantId, service] as const));
    }),
  );

/** What has a price for other kinds of vehicle alone, by their variants: for this one somebody has to name it. */
export const servicesWithoutPrice = (database: AppDatabase, vehicleType: string): Map<string, string> =>
  new Map(
    variantsHere(database)
      .filter((ofItem) => ofItem.some(({ isOffered }) => isOffered))
      .filter((ofItem) => !ofItem.some(({ variantName }) => isAlike(variantName, vehicleType)))
      .flatMap((ofItem) => ofItem.map(({ variantId, itemName }) => [variantId, itemName] as const)),
  );

/** Nothing, where the outlet doesn't do it on such vehicles. */
function serviceForVehicle(ofItem: readonly VariantHere[], vehicleType: string): OfferedService[] {
  const own = ofItem.filter(({ variantName }) => vehicleTypeOfVariantName(variantName) === vehicleType);
  // Without a variant of its own a large car gets what a small one gets, but no car what a motorcycle gets.
  const [fitting] = own.length > 0 ? own : ofItem.filter(({ variantName }) => isAlike(variantName, vehicleType));
  if (!fitting?.isOffered || !own.every(({ isOffered }) => isOffered)) return [];
  const { variantId, itemName, variantName, price } = fitting;
  return [{ variantId, itemName, label: fullVariantName(itemName, variantName), price }];
}

function isAlike(variantName: string, vehicleType: string): boolean {
  const [one, other] = [vehicleTypeOfVariantName(variantName), vehicleType].map(
    (type) => type && type !== 'OTHER' && (type === 'MOTOR' ? 'MOTOR' : 'CAR'),
  );
  return one === other || !one || !other;
}

/** The services that this outlet does for at least one kind of vehicle. */
export const offeredServices = (database: AppDatabase): { itemId: string; name: string }[] =>
  variantsHere(database)
    .filter((ofItem) => ofItem.some(({ isOffered }) => isOffered))
    .flatMap(([first]) => (first ? { itemId: first.itemId, name: first.itemName } : []));

type VariantHere = ServiceVariant & { isOffered: boolean; price: number };

/** By service, with what each variant costs at this outlet. */
function variantsHere(database: AppDatabase): VariantHere[][] {
  const variants = serviceVariants(database).filter(({ isHidden }) => !isHidden);
  const ids = variants.map(({ variantId }) => variantId);
  const prices = servicePrices(database, ids, currentLocationId(database));
  const here = variants.map((variant) => {
    const { available = false, price = 0 } = prices.get(variant.variantId) ?? {};
    return { ...variant, isOffered: available, price };
  });
  return [...groupBy(here, ({ itemId }) => itemId).values()];
}

/**
 * The services of the catalogue, favourites first and hidden ones last, but for those that only stand for what somebody
 * writes down. The CROSS JOIN looks for variants of services alone, and not through those of all goods.
 */
export const serviceVariants = (database: AppDatabase): ServiceVariant[] =>
  database.selectAll(
    `SELECT i.id AS itemId, i.name AS itemName, v.id AS variantId, v.name AS variantName,
       v.sell_price AS sellPrice, i.archived AS isHidden
     FROM items i CROSS JOIN item_variants v ON v.item_id = i.id AND v.deleted_at IS NULL AND v.archived = 0
     WHERE i.item_type = ? AND i.deleted_at IS NULL
       AND NOT EXISTS (SELECT 1 FROM item_variants WHERE item_id = i.id AND sku LIKE 'SYS-%')
     ORDER BY i.archived, i.favorite DESC, i.name COLLATE NOCASE, i.id, v.is_default DESC, v.created_at, v.rowid`,
    ['SERVICE'],
  );

/** A service has one variant for each kind of vehicle, which goes by the name of that kind. */
export function vehicleTypeOfVariantName(name: string): VehicleType | null {
  const wanted = name.trim().toLowerCase();
  return vehicleTypes.find((type) => vehicleTypeLabels[type].toLowerCase() === wanted) ?? null;
}
