import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import { stableTextId, uuidV7 } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { withSingleBlanks } from '../core/texts.ts';
import { sayCost } from '../inventory/forgotten-cost.ts';
import { recordStockMovement, refreshParentCosts } from '../inventory/ledger.ts';
import { takenGoods, takenMilli } from '../inventory/shelf-stock.ts';
import { requireWhole } from '../inventory/whole-units.ts';
import type { ProductInput, VariantInput } from './product-input.ts';
import { costFollowsStock, findItem, findUnit, hasStockHistory, isStockedGood } from './product-records.ts';

/** The saving of one product: all of its rows carry the same time. */
export interface ProductSave extends RequestContext {
  readonly now: string;
}

/** Checks what the product refers to and gives its base unit. */
export function requireUnitAndCategory(
  database: AppDatabase,
  { unitId, categoryId, minStockMilli }: ProductInput,
): Row<'units'> | null {
  const unit = unitId === null ? null : (findUnit(database, unitId) ?? fail(notFoundError('Satuan')));
  if (categoryId !== null) {
    const category = database.selectOne('SELECT id FROM categories WHERE id = ? AND deleted_at IS NULL', [categoryId]);
    if (!category) throw notFoundError('Kategori');
  }
  requireWholeQuantity(unit, minStockMilli, 'Stok minimum', 'minStock');
  return unit;
}

export function requireOpeningStockAllowed(
  { itemType }: ProductInput,
  unit: Row<'units'> | null,
  initialStockMilli: number,
): void {
  if (initialStockMilli === 0) return;
  if (!isStockedGood(itemType)) throw invalidError('Stok awal hanya untuk barang yang dilacak stoknya');
  requireWholeQuantity(unit, initialStockMilli, 'Stok awal', 'initialStock');
}

function requireWholeQuantity(unit: Row<'units'> | null, qtyMilli: number, what: string, field: string): void {
  requireWhole(unit?.fractional !== 1, qtyMilli, `${what} harus bilangan bulat untuk satuan ini`, field);
}

export function saveItem(save: ProductSave, stored: Row<'items'> | null, product: ProductInput): string {
  const { database, session, now } = save;
  // What is stored with more blanks may have a twin without them: it keeps its name until somebody gives it another.
  const name = product.name === stored?.name ? stored.name : withSingleBlanks(product.name);
  const columns = { ...itemColumns(product), name };
  const id = stored?.id ?? product.newId ?? uuidV7();
  if (stored) updateWhere(database, 'items', columns, 'id = ?', [id]);
  else insertRow(database, 'items', { id, ...columns, created_at: now, updated_at: now });

  const after = itemSnapshot(findItem(database, id) as Row<'items'>);
  if (stored) {
    writeAuditLog(database, session.userId, 'UPDATE', 'items', { entityId: id, before: itemSnapshot(stored), after });
  } else {
    const details =
      'variants' in product
        ? { durationMin: product.durationMin || null, variants: product.variants.length }
        : { variants: 1 };
    writeAuditLog(database, session.userId, 'CREATE', 'items', { entityId: id, after: { ...after, ...details } });
  }
  return id;
}

const itemColumns = (product: ProductInput) => ({
  item_type: product.itemType,
  category_id: product.categoryId,
  unit_id: product.unitId,
  taxable: product.taxable,
  min_stock_milli: product.minStockMilli,
  favorite: product.favorite,
  duration_min: 'variants' in product && product.durationMin !== undefined ? product.durationMin || null : undefined,
});

const itemSnapshot = (item: Row<'items'>) => ({
  name: item.name,
  description: item.description,
  itemType: item.item_type,
  categoryId: item.category_id,
  unitId: item.unit_id,
  imagePath: item.image_path,
  taxable: item.taxable === 1,
  minStockMilli: item.min_stock_milli,
  favorite: item.favorite === 1,
});

/** Of a product that two devices may make, each variant is there once, too. */
export const sharedVariantId = (productId: string, name: string): string => stableTextId(`${productId}|${name}`);

/** How a variant is to be stored. */
interface VariantValues extends Omit<VariantInput, 'id'> {
  isDefault: boolean;
}

export function saveVariant(
  save: ProductSave,
  itemId: string,
  stored: Row<'item_variants'> | null,
  product: ProductInput,
  values: VariantValues,
): string {
  const { database, session, now } = save;
  const { name, sku, barcode, sellPrice } = values;
  // A package costs what it holds.
  const costPrice = product.itemType === 'COMPOSITE' ? (stored?.cost_price ?? 0) : values.costPrice;
  const columns = {
    name,
    sku,
    barcode,
    sell_price: sellPrice,
    cost_price: costPrice,
    is_default: values.isDefault,
    archived: false,
  };
  const newId = product.newId ? sharedVariantId(product.newId, name) : uuidV7();
  const id = stored?.id ?? newId;
  if (stored) {
    if (hasStockHistory(database, id)) requireHistoryKept(database, stored, product, { ...values, costPrice });
    updateWhere(database, 'item_variants', columns, 'id = ?', [id]);
    if (sellPrice !== stored.sell_price || costPrice !== stored.cost_price) {
      writeAuditLog(database, session.userId, 'PRICE_CHANGE', 'item_variants', {
        entityId: id,
        before: { sellPrice: stored.sell_price, costPrice: stored.cost_price },
        after: { sellPrice, costPrice },
      });
    }
    if (costPrice !== stored.cost_price) {
      sayCost(save, id, stored.cost_price, costPrice);
      refreshParentCosts(database, id);
    }
  } else {
    insertRow(database, 'item_variants', { id, item_id: itemId, ...columns, created_at: now, updated_at: now });
  }
  if (values.initialStockMilli > 0) recordOpeningStock(save, itemId, id, values.initialStockMilli, costPrice);
  return id;
}

/** What somebody has counted holds from this moment on: a sale of before that another phone tells later was part of it. */
function recordOpeningStock(
  { database, session, now }: ProductSave,
  itemId: string,
  variantId: string,
  countedMilli: number,
  unitCost: number,
): void {
  const locationId = currentLocationId(database);
  // What is on a vehicle that stands ready lies on no shelf, and the books are still to take it.
  const balanceMilli = countedMilli + takenMilli(takenGoods(database, locationId, now), variantId, now);
  recordStockMovement(database, {
    // An outlet has one opening stock, also when two of its phones give it.
    id: stableTextId(`opening-stock|${variantId}|${locationId}`),
    variantId,
    locationId,
    type: 'INITIAL',
    qtyMilli: balanceMilli,
    balanceMilli,
    unitCost,
    refType: 'item',
    refId: itemId,
    reason: 'Stok awal',
    userId: session.userId,
    at: now,
  });
}

/**
 * Once a variant has moved at an outlet, there is no opening stock any more, and its cost is the average of its stock: nobody else says it,
 * unless it was forgotten, or mistyped with the opening stock.
 */
function requireHistoryKept(
  database: AppDatabase,
  stored: Row<'item_variants'>,
  product: ProductInput,
  values: VariantValues,
): void {
  const isListed = 'variants' in product;
  const isChanged = values.costPrice !== stored.cost_price;
  if (isChanged && (values.costPrice === 0 || costFollowsStock(database, stored))) {
    const label = isListed ? `varian "${values.name || product.name}"` : `"${product.name}"`;
    throw invalidError(`Harga modal ${label} mengikuti rata-rata stok dan tidak bisa diubah manual`);
  }
  if (values.initialStockMilli > 0 && hasStockHistory(database, stored.id, currentLocationId(database))) {
    const noun = isListed ? 'varian' : 'barang';
    throw invalidError(`Stok awal hanya bisa diisi untuk ${noun} yang belum punya riwayat stok`);
  }
}
