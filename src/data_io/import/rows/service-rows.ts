import { findItem } from '../../../catalog/product-records.ts';
import { pricedVehicleTypes, type VehicleType, vehicleTypeLabels } from '../../../core/config/vehicle-types.ts';
import { findRow } from '../../../core/database/rows.ts';
import { formatRupiah } from '../../../core/formats.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import { requirePriceLeft, type ServicePrices, saveServicePackage } from '../../../price_list/save-service.ts';
import { vehicleTypeOfVariantName } from '../../../price_list/service-catalog.ts';
import { workshopSettings } from '../../../store/workshop-settings.ts';
import { vehiclePriceKey } from '../columns/catalogue-columns.ts';
import type { CatalogueRow } from './catalogue-importer.ts';
import type { CatalogueNames } from './catalogue-names.ts';
import { parseRupiah } from './cell-parsers.ts';
import { type CheckedRow, type ImportRow, noteIgnored, noteValue, type RowCells, SeenValues } from './import-row.ts';
import { newImportedId } from './imported-ids.ts';

/** Has no place with what isn't counted. */
export const goodsOnly = ['satuan', 'harga_modal', 'sku', 'barcode', 'stok_awal'];

export function serviceRows(context: RequestContext, names: CatalogueNames): (row: CatalogueRow) => CheckedRow {
  const { database } = context;
  const seen = new SeenValues();
  const types = pricedVehicleTypes(workshopSettings(database).mode);

  return ({ row, cells, name: givenName, nameInFile, category, found }) => {
    const stored = found && findRow(database, 'items', found.id);
    const name = givenName ?? stored?.name ?? '';
    // Rows of one service share its name, and each has a price of its own.
    seen.note(row, 'nama', `${name.toLowerCase()} ${found?.variantName ?? ''}`.trim());
    const prices = readPrices(cells, types, found?.variantName ?? '');
    const variants = found ? variantsOf(context, found.id) : [];
    if (!stored && !hasPrice(prices) && row.errors.length === 0) {
      row.errors.push('harga jual wajib diisi untuk jasa baru');
    }
    const changed = [
      stored && noteValue(row, 'nama', stored.name, name) && 'nama',
      category && category !== names.categoryOfId(stored?.category_id ?? null) && 'kategori',
      prices !== null && notePrices(row, variants, prices) && 'harga jual',
    ].filter((field) => typeof field === 'string');
    noteIgnored(row, cells, found, 'jasa', goodsOnly);
    if (category?.id === null) row.warnings.push(`kategori baru "${category.name}" dibuat`);
    if (stored) row.action = changed.length > 0 ? 'update' : 'unchanged';
    const nextPrices = prices ?? storedPrices(variants);
    if (found && row.action === 'update') {
      row.warnings.push(`diubah: ${changed.join(', ')}`);
      cells.attempt(() => requirePriceLeft(database, found.id, nextPrices));
    }
    const save = () => {
      const categoryId = category ? names.categoryId(category) : undefined;
      saveServicePackage(context, {
        itemId: found?.id ?? null,
        newId: found ? undefined : newImportedId(database, 'service', nameInFile),
        // An earlier row may have given it another name.
        name: givenName ?? (found && findItem(database, found.id)?.name) ?? '',
        prices: nextPrices,
        categoryId,
      });
      return 0;
    };
    return { ...row, save };
  };
}

/** One price for every vehicle, or some by its kind; null when the row gives none. */
function readPrices(cells: RowCells, types: readonly VehicleType[], variantName: string): ServicePrices | null {
  const one = cells.read('harga_jual', parseRupiah);
  const byType = types.flatMap((type) => {
    const price = cells.read(vehiclePriceKey(type), parseRupiah);
    return price === null ? [] : [[type, price] as const];
  });
  if (one !== null && byType.length > 0) {
    cells.refuse('isi harga jual ATAU harga per jenis kendaraan, jangan keduanya');
  }
  const ownType = vehicleTypeOfVariantName(variantName);
  if (one !== null && ownType) return { [ownType]: one };
  if (one !== null && variantName !== '')
    cells.refuse(`harga varian "${variantName}" hanya bisa diubah di menu Sparepart & stok`);
  return one ?? (byType.length > 0 ? Object.fromEntries(byType) : null);
}

/** What costs nothing for any kind of vehicle is no price; a service that is free for all has one, which is 0. */
const hasPrice = (prices: ServicePrices | null): boolean =>
  typeof prices === 'number' || Object.values(prices ?? {}).some((price) => price > 0);

interface ServiceVariant {
  name: string;
  price: number;
}

const variantsOf = ({ database }: RequestContext, itemId: string): ServiceVariant[] =>
  database.selectAll(
    'SELECT name, sell_price AS price FROM item_variants WHERE item_id = ? AND deleted_at IS NULL AND archived = 0',
    [itemId],
  );

/** Kinds of vehicles that aren't named keep their price by themselves. */
const storedPrices = (variants: readonly ServiceVariant[]): ServicePrices =>
  variants.find(({ name }) => name === '')?.price ?? {};

/** Tells whether they are others than before. */
function notePrices(row: ImportRow, variants: readonly ServiceVariant[], prices: ServicePrices): boolean {
  const textOf = (price = 0) => (price > 0 ? formatRupiah(price) : '');
  if (typeof prices === 'number') {
    const former = variants.map(({ price }) => formatRupiah(price)).join(' / ');
    return noteValue(row, 'harga jual', former, formatRupiah(prices));
  }
  const changed = pricedTypes(prices).filter(([type, price]) => {
    const former = variants.find(({ name }) => vehicleTypeOfVariantName(name) === type)?.price;
    return noteValue(row, `harga ${vehicleTypeLabels[type]}`, textOf(former), textOf(price));
  });
  return changed.length > 0;
}

const pricedTypes = (prices: Exclude<ServicePrices, number>) => Object.entries(prices) as [VehicleType, number][];
