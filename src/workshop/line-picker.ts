import {
  catalogConditions,
  findVariantByCode,
  searchCatalogVariants,
  selectCatalogRows,
} from '../catalog/catalog-search.ts';
import { liveVariant } from '../catalog/product-records.ts';
import { saveProduct } from '../catalog/product-save.ts';
import {
  type CatalogVariantRow,
  type VariantNames,
  variantDisplayName,
  variantNameColumns,
} from '../catalog/variant-rows.ts';
import { hasPermission } from '../core/access.ts';
import { costsRight } from '../core/config/roles.ts';
import { AppError, fail, invalidError, notFoundError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { plainName } from '../core/texts.ts';
import { partsTotal } from '../price_list/package-amounts.ts';
import {
  type OfferedService,
  servicesForVehicle,
  servicesInPlace,
  servicesWithoutPrice,
} from '../price_list/service-catalog.ts';
import {
  isFixedPricePackage,
  packageLabourPrice,
  partsOfPackages,
  servicePackageParts,
} from '../price_list/service-packages.ts';
import { serviceLinePricing } from '../price_list/service-price.ts';
import { catchAllVariantId } from '../service_orders/catch-all-variants.ts';
import { cataloguePrice } from '../service_orders/order-line-input.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { type PickedLine, pickedPackage, pickedService, pickedWithoutPrice } from './picked-line.ts';

interface LinePicker {
  /** Services that bring parts with them, at what both come to. */
  packages: (OfferedService & { partCount: number })[];
  services: OfferedService[];
  /** Work that has no price for such a vehicle, by its name. */
  withoutPrice: string[];
  parts: CatalogVariantRow[];
  /** There are others beyond the limit. */
  hasMoreParts: boolean;
  mayCreatePart: boolean;
}

interface LinePickerSearch {
  vehicleType: string;
  search: string;
  /** How many parts the screen wants by now. */
  limit?: number;
}

/** Everything that can be put on the order of such a vehicle. */
export function loadLinePicker(
  context: RequestContext,
  { vehicleType, search, limit = 100 }: LinePickerSearch,
): LinePicker {
  const { database } = context;
  const wanted = plainName(search);
  const isWanted = (name: string) => plainName(name).includes(wanted);
  const services = servicesForVehicle(database, vehicleType).filter(({ itemName }) => isWanted(itemName));
  const partsOf = partsOfPackages(
    database,
    services.map(({ variantId }) => variantId),
  );
  const { fixedPricePackages } = workshopSettings(database);
  const parts = partsByCodeAndName(context, search, limit + 1);
  return {
    packages: services.flatMap((service) => {
      const parts = partsOf.get(service.variantId);
      if (!parts) return [];
      const isFixed = fixedPricePackages.includes(service.variantId);
      // Parts that cost more than a fixed price are paid in full.
      const price = isFixed ? Math.max(service.price, partsTotal(parts)) : service.price + partsTotal(parts);
      return [{ ...service, price, partCount: parts.length }];
    }),
    services: services.filter(({ variantId }) => !partsOf.has(variantId)),
    withoutPrice: [...new Set(servicesWithoutPrice(database, vehicleType).values())].filter(isWanted),
    parts: parts.slice(0, limit),
    hasMoreParts: parts.length > limit,
    mayCreatePart: canCreatePart(context),
  };
}

/** Whoever types a whole code means its part, however many others contain the same letters. */
function partsByCodeAndName(context: RequestContext, search: string, limit: number): CatalogVariantRow[] {
  const meant = findVariantByCode(context, search)?.row;
  const found = searchCatalogVariants(context, { query: search, limit });
  if (!meant || meant.itemType === 'SERVICE') return found;
  return [meant, ...found.filter(({ variantId }) => variantId !== meant.variantId)];
}

/** The lines of a package. One with a fixed price leaves to the work what its parts don't take. */
export function expandServicePackage({ database }: RequestContext, variantId: string): PickedLine[] {
  const service = database.selectOne<VariantNames & Pick<Row<'items'>, 'item_type'>>(
    `SELECT ${variantNameColumns}, i.item_type
     FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.id = ? AND ${liveVariant}`,
    [variantId],
  );
  if (!service) throw notFoundError('Produk / jasa');
  if (service.item_type !== 'SERVICE') throw invalidError('Paket servis harus berupa jasa');
  const { available, price } = serviceLinePricing(database, variantId, currentLocationId(database));
  if (!available) throw invalidError(`Layanan ${service.itemName} tidak tersedia di cabang ini`);
  const isFixed = isFixedPricePackage(database, variantId);
  const work = {
    variantId,
    description: variantDisplayName(service),
    qtyMilli: 1000,
    price: isFixed ? packageLabourPrice(database, variantId, price) : price,
  };
  const parts = servicePackageParts(database, variantId).map(({ partVariantId, name, qtyMilli, sellPrice }) => ({
    variantId: partVariantId,
    description: name,
    qtyMilli,
    price: sellPrice,
  }));
  return pickedPackage(work, parts);
}

/**
 * What was picked for another kind of vehicle, as it is done on this one, at the prices of now. A package brings the parts
 * that fit.
 */
export function linesForVehicle(
  context: RequestContext,
  lines: readonly PickedLine[],
  vehicleType: string,
): PickedLine[] {
  const workInPlaceOf = workForVehicle(context, vehicleType);
  return lines.flatMap((picked) => {
    const { variantId, packageVariantId, staffUserId, qtyMilli } = picked.line;
    const former = packageVariantId ?? variantId ?? '';
    const fitting = workInPlaceOf(former);
    if (!fitting) return atTodaysPrice(context, picked);
    if (variantId !== former) return [];
    const [work, ...parts] = fitting;
    return work ? [{ ...work, line: { ...work.line, staffUserId, qtyMilli } }, ...parts] : [];
  });
}

/**
 * Gives, for the variant of some work, what is done on such a vehicle in its place: the work, followed by its parts. Null
 * where it is the same.
 */
export function workForVehicle(
  context: RequestContext,
  vehicleType: string,
): (variantId: string) => PickedLine[] | null {
  const services = servicesInPlace(context.database, vehicleType);
  const withoutPrice = servicesWithoutPrice(context.database, vehicleType);
  return (variantId) => {
    const unpriced = withoutPrice.get(variantId);
    if (unpriced !== undefined) return [pickedWithoutPrice(unpriced)];
    const service = services.get(variantId);
    return service && service.variantId !== variantId ? workOf(context, service) : null;
  };
}

/** Somebody may have changed the price since it was picked. What was only written down keeps the price that it was given. */
function atTodaysPrice({ database }: RequestContext, picked: PickedLine): PickedLine {
  const { variantId, packageVariantId, unitPrice } = picked.line;
  if (variantId === null || (unitPrice !== null && packageVariantId === null)) return picked;
  const price = cataloguePrice(database, { variantId, packageVariantId }) ?? picked.price;
  return { ...picked, price, line: { ...picked.line, unitPrice: unitPrice === null ? null : price } };
}

const workOf = (context: RequestContext, service: OfferedService): PickedLine[] =>
  partsOfPackages(context.database, [service.variantId]).size > 0
    ? expandServicePackage(context, service.variantId)
    : [pickedService(service)];

/** The variant of work or goods that somebody only writes down. */
export const miscLineVariant = ({ database }: RequestContext, kind: 'SERVICE' | 'PART'): string =>
  catchAllVariantId(database, kind);

const canCreatePart = (context: RequestContext): boolean =>
  hasPermission(context, 'catalog.manage') || hasPermission(context, 'services.manage');

interface NewPart {
  name: string;
  sellPrice: number;
  /** 0 for those who may not see what goods cost. */
  costPrice: number;
  /** Filters are sold in pieces, oil also by 0,8 of a litre. */
  unitCode?: 'pcs' | 'l';
}

/** Adds goods that lie in the workshop but not in its catalogue yet. */
export function createPartFromOrder(
  context: RequestContext,
  { unitCode = 'pcs', ...part }: NewPart,
): CatalogVariantRow {
  if (!canCreatePart(context)) {
    throw new AppError('FORBIDDEN', 'Membuat part baru memerlukan hak Pemilik / Admin / Supervisor');
  }
  if (part.costPrice !== 0 && !hasPermission(context, costsRight)) {
    throw new AppError('FORBIDDEN', 'Harga modal hanya untuk pemegang hak "Lihat pembelian & supplier"');
  }
  const unit = context.database.selectOne<{ id: string }>(
    'SELECT id FROM units WHERE deleted_at IS NULL ORDER BY code <> ?, code LIMIT 1',
    [unitCode],
  );
  const itemId = saveProduct(context, { ...part, id: null, itemType: 'STOCKED_GOOD', unitId: unit?.id }, true);
  const condition = ['i.id = ?', itemId] as const;
  const [row] = selectCatalogRows(context, [{ through: 'items', condition }], catalogConditions(), 1);
  return row ?? fail(notFoundError('Produk'));
}
