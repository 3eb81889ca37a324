import { liveVariant } from '../catalog/product-records.ts';
import { type VariantNames, variantDisplayName, variantNameColumns } from '../catalog/variant-rows.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { savePairs } from '../core/database/pairs.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isInPiecesSql, requireWhole } from '../inventory/whole-units.ts';
import { storeWorkshopEntries, workshopSettings } from '../store/workshop-settings.ts';
import { isFixedPricePackage, servicePackageParts } from './service-packages.ts';

/** What comes with a service. */
export interface ServicePackage {
  variantId: string;
  parts: PackagePart[];
  /** The customer pays the price of the service alone. */
  isFixedPrice: boolean;
}

export interface PackagePart {
  variantId: string;
  name: string;
  qtyMilli: number;
  /** Of one. */
  sellPrice: number;
}

export const loadServicePackage = ({ database }: RequestContext, variantId: string): ServicePackage => ({
  variantId,
  parts: servicePackageParts(database, variantId).map(({ partVariantId, name, qtyMilli, sellPrice }) => ({
    variantId: partVariantId,
    name,
    qtyMilli,
    sellPrice,
  })),
  isFixedPrice: isFixedPricePackage(database, variantId),
});

export type PackagePartInput = Pick<PackagePart, 'variantId' | 'qtyMilli'>;

/** What somebody changes of a package. Another phone may have changed the rest while the form was open. */
export interface PackageChange {
  /** Added, or given another quantity. */
  parts: readonly PackagePartInput[];
  /** Parts that were taken out, by their variants. */
  removed?: readonly string[];
  isFixedPrice?: boolean;
}

const mostParts = 30;

export function savePackageParts(
  context: RequestContext,
  packageVariantId: string,
  { parts, removed = [], isFixedPrice }: PackageChange,
): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    if (!requireGoods(database, packageVariantId).isService) throw invalidError('Paket servis harus berupa jasa');
    const before = storedParts(database, packageVariantId);
    const quantities = new Map(before.map(({ part_variant_id, qty_milli }) => [part_variant_id, qty_milli]));
    for (const variantId of removed) quantities.delete(variantId);
    // What is named twice comes along in both quantities.
    const named = new Map<string, number>();
    for (const { variantId, qtyMilli: given } of parts) {
      if (given < 1) throw invalidError('Jumlah harus lebih dari 0');
      const qtyMilli = given + (named.get(variantId) ?? 0);
      named.set(variantId, qtyMilli);
      const { name, isService, isInPieces } = requireGoods(database, variantId);
      if (isService) throw invalidError(`${name} adalah jasa — isi paket hanya part / barang`);
      const isTyped = quantities.get(variantId) !== qtyMilli;
      requireWhole(isTyped && isInPieces, qtyMilli, `Jumlah ${name} harus bilangan bulat`);
      quantities.set(variantId, qtyMilli);
    }
    if (quantities.size > mostParts) throw invalidError(`Isi paket maksimal ${mostParts} part`);
    const after = Array.from(quantities, ([variantId, qtyMilli]) => ({ variantId, qtyMilli }));
    storePackage(database, packageVariantId, after, isFixedPrice);
    writeAuditLog(database, session.userId, 'UPDATE', 'service_package_parts', {
      entityId: packageVariantId,
      before: {
        parts: before.map(({ part_variant_id, qty_milli }) => ({ variantId: part_variant_id, qtyMilli: qty_milli })),
      },
      after: { parts: after, fixedPrice: isFixedPrice },
    });
  });
}

/** Parts keep their places: only rows that say something else are written, and no other phone's change of the rest is lost. */
function storePackage(
  database: AppDatabase,
  packageVariantId: string,
  parts: readonly PackagePartInput[],
  isFixedPrice: boolean | undefined,
): void {
  const places = new Map(storedParts(database, packageVariantId).map((row) => [row.part_variant_id, row.sort]));
  let last = Math.max(-1, ...places.values());
  const contents = parts.map(({ variantId, qtyMilli }) => {
    const sort = places.get(variantId) ?? ++last;
    return [variantId, { qty_milli: qtyMilli, sort }] as const;
  });
  savePairs(database, 'service_package_parts', packageVariantId, new Map(contents));
  if (isFixedPrice === undefined) return;
  const others = workshopSettings(database).fixedPricePackages.filter((id) => id !== packageVariantId);
  storeWorkshopEntries(database, { fixedPricePackages: isFixedPrice ? [...others, packageVariantId] : others });
}

/** Of variants that gave way to one for all vehicles, the first that brought parts leaves them to it. */
export function inheritPackage(context: RequestContext, variantId: string, formerIds: readonly string[]): void {
  const packages = [variantId, ...formerIds].map((id) => loadServicePackage(context, id));
  const kept = packages.find(({ parts }) => parts.length > 0);
  if (kept && kept.variantId !== variantId) storePackage(context.database, variantId, kept.parts, kept.isFixedPrice);
}

type StoredPart = Row<'service_package_parts'>;

const storedParts = (database: AppDatabase, packageVariantId: string): StoredPart[] =>
  database.selectAll(
    'SELECT * FROM service_package_parts WHERE package_variant_id = ? AND deleted_at IS NULL ORDER BY sort, id',
    [packageVariantId],
  );

interface Goods {
  name: string;
  isService: boolean;
  isInPieces: boolean;
}

function requireGoods(database: AppDatabase, variantId: string): Goods {
  const row = database.selectOne<VariantNames & Omit<Goods, 'name'>>(
    `SELECT ${variantNameColumns}, i.item_type = 'SERVICE' AS isService, ${isInPiecesSql} AS isInPieces
     FROM item_variants v JOIN items i ON i.id = v.item_id LEFT JOIN units u ON u.id = i.unit_id
     WHERE v.id = ? AND ${liveVariant}`,
    [variantId],
  );
  if (!row) throw notFoundError('Produk / jasa');
  return { ...row, name: variantDisplayName(row) };
}
