import { setItemArchived } from '../catalog/item-archive.ts';
import type { VariantChange } from '../catalog/product-input.ts';
import { findItem, offeredVariants } from '../catalog/product-records.ts';
import { saveProduct } from '../catalog/product-save.ts';
import { type VehicleType, vehicleTypeLabels, vehicleTypes } from '../core/config/vehicle-types.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, notFoundError, validationError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { inheritPackage } from './save-package.ts';
import { vehicleTypeOfVariantName } from './service-catalog.ts';

/** One price for every vehicle, or some by the kind of vehicle; 0 takes that kind's away, the others keep theirs. */
export type ServicePrices = number | Readonly<Partial<Record<VehicleType, number>>>;

export interface ServiceInput {
  /** Null for a new service. */
  itemId: string | null;
  /** For a new service that two devices may make: it is there once. */
  newId?: string;
  name: string;
  prices: ServicePrices;
  /** Stands above others where services are picked; left out, it stays as it is. */
  favorite?: boolean;
  /** Left out, a new service is listed among the others. */
  categoryId?: string;
  /** Whether it is still offered; left out, it stays as it is. */
  isHidden?: boolean;
}

/** Adds a service or changes it, and gives its item. What isn't asked for here stays as the catalogue has it. */
export function saveServicePackage(context: RequestContext, service: ServiceInput): string {
  return runInTransaction(context.database, () => {
    const itemId = saveService(context, service);
    if (service.isHidden !== undefined) setItemArchived(context, itemId, service.isHidden);
    return itemId;
  });
}

function saveService(context: RequestContext, service: ServiceInput): string {
  const { itemId, newId, name, prices, favorite, categoryId } = service;
  const { database } = context;
  const item = itemId === null ? null : (findItem(database, itemId) ?? fail(notFoundError('Produk')));
  const stored = item ? offeredVariants(database, item.id) : [];
  const savedId = saveProduct(context, {
    id: itemId,
    newId,
    name,
    itemType: 'SERVICE',
    categoryId: categoryId ?? (item ? undefined : idOf(database, "categories WHERE lower(name) = 'jasa servis'")),
    unitId: item?.unit_id ?? idOf(database, "units WHERE code = 'unit'"),
    favorite,
    variants: variantsWith(stored, prices),
  });
  if (typeof prices === 'number') {
    const formerIds = stored.map(({ id }) => id);
    for (const { id } of offeredVariants(database, savedId)) inheritPackage(context, id, formerIds);
  }
  return savedId;
}

const variantsWith = (stored: readonly Row<'item_variants'>[], prices: ServicePrices): VariantChange[] =>
  typeof prices === 'number' ? [onePrice(stored, prices)] : pricesByType(stored, prices);

/** Refuses prices that would leave a service without any. */
export const requirePriceLeft = (database: AppDatabase, itemId: string, prices: ServicePrices): void =>
  void variantsWith(offeredVariants(database, itemId), prices);

const idOf = (database: AppDatabase, source: string): string | null =>
  database.selectOne<{ id: string }>(`SELECT id FROM ${source} AND deleted_at IS NULL`)?.id ?? null;

function onePrice(stored: readonly Row<'item_variants'>[], price: number): VariantChange {
  const known = stored.find(({ name }) => name === '') ?? (stored.length === 1 ? stored[0] : undefined);
  return { id: known?.id ?? null, name: '', sellPrice: price };
}

function pricesByType(
  stored: readonly Row<'item_variants'>[],
  prices: Partial<Record<VehicleType, number>>,
): VariantChange[] {
  if (Object.keys(prices).some((type) => !Object.hasOwn(vehicleTypeLabels, type))) {
    throw validationError('Jenis kendaraan tidak valid');
  }
  const variants: VariantChange[] = [];
  // What had one price for all goes on as the first kind: the parts that come with it stay.
  let plain = stored.find(({ name }) => name === '');
  for (const type of vehicleTypes) {
    const known = stored.find(({ name }) => vehicleTypeOfVariantName(name) === type);
    const price = prices[type] ?? known?.sell_price ?? 0;
    if (price < 1) continue;
    variants.push({ id: (known ?? plain)?.id ?? null, name: vehicleTypeLabels[type], sellPrice: price });
    if (!known) plain = undefined;
  }
  // Somebody may have given the service variants of another kind, in the catalogue.
  const others = stored.filter(({ name }) => name !== '' && vehicleTypeOfVariantName(name) === null);
  variants.push(...others.map(({ id }) => ({ id })));
  if (variants.length === 0) throw validationError('Isi harga paket');
  return variants;
}
