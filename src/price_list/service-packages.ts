import { type VariantNames, variantDisplayName, variantNameColumns } from '../catalog/variant-rows.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { groupBy } from '../core/group-by.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { partsTotal } from './package-amounts.ts';

/** A part that comes with a service. */
export interface PackagePart {
  id: string;
  packageVariantId: string;
  partVariantId: string;
  name: string;
  qtyMilli: number;
  sellPrice: number;
  sort: number;
}

export const servicePackageParts = (database: AppDatabase, packageVariantId: string): PackagePart[] =>
  partsOfPackages(database, [packageVariantId]).get(packageVariantId) ?? [];

/** By the variant of the service, in one query. A service that isn't among them has no parts. */
export function partsOfPackages(
  database: AppDatabase,
  packageVariantIds: readonly string[],
): Map<string, PackagePart[]> {
  const parts = database.selectAll<Omit<PackagePart, 'name'> & VariantNames>(
    `SELECT p.id, p.package_variant_id AS packageVariantId, p.part_variant_id AS partVariantId, p.qty_milli AS qtyMilli,
       p.sort, v.sell_price AS sellPrice, ${variantNameColumns}
     FROM service_package_parts p JOIN item_variants v ON v.id = p.part_variant_id JOIN items i ON i.id = v.item_id
     WHERE p.package_variant_id IN (SELECT value FROM json_each(?)) AND p.deleted_at IS NULL ORDER BY p.sort, p.id`,
    [JSON.stringify(packageVariantIds)],
  );
  return groupBy(
    parts.map(({ itemName, variantName, ...part }) => ({
      ...part,
      name: variantDisplayName({ itemName, variantName }),
    })),
    ({ packageVariantId }) => packageVariantId,
  );
}

/** The customer pays the price of the service, and its parts are in it. */
export const isFixedPricePackage = (database: AppDatabase, variantId: string): boolean =>
  workshopSettings(database).fixedPricePackages.includes(variantId);

/** What is left for the work of such a package, so that its lines add up to its price. */
export const packageLabourPrice = (database: AppDatabase, packageVariantId: string, packagePrice: number): number =>
  Math.max(0, packagePrice - partsTotal(servicePackageParts(database, packageVariantId)));
