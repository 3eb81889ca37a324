import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, fail, invalidError, notFoundError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { deletePackageComponents, isUsedInPackage, savePackageComponents } from './package-components.ts';
import { requireDistinctCodes, requireFreeCodes } from './product-codes.ts';
import {
  checkProductWithVariants,
  checkSingleProduct,
  type ProductChange,
  type ProductWithVariants,
  type SingleProduct,
  type VariantInput,
} from './product-input.ts';
import { findDefaultVariant, findItem, isStockedGood } from './product-records.ts';
import {
  type ProductSave,
  requireOpeningStockAllowed,
  requireUnitAndCategory,
  saveItem,
  saveVariant,
} from './product-writes.ts';
import { saveVariantUnits } from './variant-units.ts';
import { wholeProductWithVariants, wholeSingleProduct } from './whole-product.ts';

/**
 * Creates a product, or changes what its caller says of one, and gives its item id. With `createOnly` the caller has its own
 * rule for who may add a part, and nothing that exists can be changed.
 */
export function saveProduct(context: RequestContext, change: ProductChange, createOnly = false): string {
  if (createOnly && (change.id !== null || 'variants' in change)) {
    throw new AppError('FORBIDDEN', 'Hanya untuk membuat part baru');
  }
  const { database } = context;
  const save = { ...context, now: nowIso() };
  if ('variants' in change) {
    const product = checkProductWithVariants(wholeProductWithVariants(database, change));
    return runInTransaction(database, () => saveWithVariants(save, product));
  }
  const product = checkSingleProduct(wholeSingleProduct(database, change));
  return runInTransaction(database, () => saveSingle(save, product));
}

function saveSingle(save: ProductSave, product: SingleProduct): string {
  const { database } = save;
  const unit = requireUnitAndCategory(database, product);
  requireOpeningStockAllowed(product, unit, product.initialStockMilli);
  const item = findStoredItem(database, product.id);
  const variant = item && (findDefaultVariant(database, item.id) ?? fail(notFoundError('Varian')));
  requireFreeCodes(database, [product], variant ? [variant.id] : []);
  if (item && item.item_type !== product.itemType) {
    throw invalidError(
      item.item_type === 'STOCKED_GOOD' || item.item_type === 'COMPOSITE'
        ? 'Jenis produk (barang / paket) tidak bisa diubah dari HP'
        : 'Produk ini bukan barang berstok',
    );
  }

  const itemId = saveItem(save, item, product);
  // A lone variant goes by the product's name; among others it keeps its own.
  const name = variant && hasSeveralVariants(database, itemId) ? variant.name : '';
  const variantId = saveVariant(save, itemId, variant, product, { ...product, name, isDefault: true });
  if (product.itemType === 'COMPOSITE') savePackageComponents(save, variantId, product.components);
  if (product.units) saveVariantUnits(save, variantId, product.units, product);
  return itemId;
}

function saveWithVariants(save: ProductSave, product: ProductWithVariants): string {
  const { database, session } = save;
  const { variants, itemType } = product;
  const unit = requireUnitAndCategory(database, product);
  if (variants.length > 1) requireDistinctNames(variants);
  for (const variant of variants) requireOpeningStockAllowed(product, unit, variant.initialStockMilli);
  const item = findStoredItem(database, product.id);
  const stored = new Map((item ? liveVariantsOf(database, item.id) : []).map((variant) => [variant.id, variant]));
  if (variants.some(({ id }) => id !== null && !stored.has(id))) throw notFoundError('Varian');
  requireDistinctCodes(variants);
  requireFreeCodes(database, variants, [...stored.keys()]);
  if (item && item.item_type !== itemType) requireTypeCanChange(database, item);

  const itemId = saveItem(save, item, product);
  const savedIds = new Set<string>();
  for (const variant of variants) {
    const former = stored.get(variant.id ?? '') ?? null;
    const isDefault = savedIds.size === 0;
    const variantId = saveVariant(save, itemId, former, product, { ...variant, isDefault });
    savedIds.add(variantId);
    if (item && !former) {
      const { name, sellPrice, costPrice } = variant;
      writeAuditLog(database, session.userId, 'CREATE', 'item_variants', {
        entityId: variantId,
        after: { name, sellPrice, costPrice },
      });
    }
    if (itemType === 'COMPOSITE') keepPackageComponents(save, variantId, variants.length > 1 ? variant.name : null);
  }
  for (const { id, archived } of stored.values()) {
    if (archived === 0 && !savedIds.has(id)) archiveVariant(save, id);
  }
  if (itemType !== 'COMPOSITE') deletePackageComponents(save, itemId);
  return itemId;
}

const findStoredItem = (database: AppDatabase, itemId: string | null): Row<'items'> | null =>
  itemId === null ? null : (findItem(database, itemId) ?? fail(notFoundError('Produk')));

const liveVariantsOf = (database: AppDatabase, itemId: string): Row<'item_variants'>[] =>
  database.selectAll('SELECT * FROM item_variants WHERE item_id = ? AND deleted_at IS NULL ORDER BY rowid', [itemId]);

const hasSeveralVariants = (database: AppDatabase, itemId: string): boolean =>
  liveVariantsOf(database, itemId).filter(({ archived }) => archived === 0).length > 1;

function requireDistinctNames(variants: readonly VariantInput[]): void {
  if (variants.some(({ name }) => name === '')) {
    throw invalidError('Nama varian wajib diisi bila produk punya lebih dari satu varian');
  }
  const seen = new Set<string>();
  for (const { name } of variants) {
    if (seen.has(name.toLowerCase())) throw invalidError(`Nama varian "${name}" dipakai lebih dari sekali`);
    seen.add(name.toLowerCase());
  }
}

/** Counted stock and packages would lose their footing if their goods became something else. */
function requireTypeCanChange(database: AppDatabase, item: Row<'items'>): void {
  if (!isStockedGood(item.item_type)) return;
  const hasStock = database.selectOne(
    'SELECT 1 FROM item_variants v JOIN stock_levels l ON l.variant_id = v.id WHERE v.item_id = ? AND v.deleted_at IS NULL AND l.location_id = ? AND l.on_hand_milli <> 0 LIMIT 1',
    [item.id, currentLocationId(database)],
  );
  if (hasStock) {
    throw invalidError('Stok produk masih ada. Kosongkan stok lewat koreksi sebelum mengubah jenis item');
  }
  if (isUsedInPackage(database, item.id)) {
    throw invalidError('Produk ini dipakai sebagai komponen paket. Hapus dari paket dulu sebelum mengubah jenis item');
  }
}

/** This way of saving brings no contents; a package must already have some. */
function keepPackageComponents(save: ProductSave, variantId: string, variantName: string | null): void {
  try {
    savePackageComponents(save, variantId);
  } catch (error) {
    if (!(error instanceof AppError) || variantName === null) throw error;
    throw new AppError(error.code, `Varian "${variantName}": ${error.message}`);
  }
}

/** Sales and stock still name the variant, so its row stays. */
function archiveVariant({ database, session }: ProductSave, variantId: string): void {
  const change = { archived: true, is_default: false };
  updateWhere(database, 'item_variants', change, 'id = ?', [variantId]);
  writeAuditLog(database, session.userId, 'ARCHIVE', 'item_variants', { entityId: variantId });
}
