import type { AppDatabase } from '../core/database/database.ts';
import { findRow } from '../core/database/rows.ts';
import { fail, notFoundError } from '../core/errors.ts';
import type { Row } from '../core/schema/contract.ts';
import type {
  ProductWithVariants,
  ProductWithVariantsChange,
  SingleProduct,
  SingleProductChange,
  VariantInput,
} from './product-input.ts';
import { findDefaultVariant, findItem, type ItemType } from './product-records.ts';

/** Adds what a caller doesn't say: what is stored, or what is usual for a new product. */
export function wholeSingleProduct(database: AppDatabase, change: SingleProductChange): SingleProduct {
  const variant = change.id === null ? null : findDefaultVariant(database, change.id);
  return { ...storedVariant(variant), ...storedItem(database, change.id), ...said(change) };
}

export function wholeProductWithVariants(
  database: AppDatabase,
  change: ProductWithVariantsChange,
): ProductWithVariants {
  const variants = change.variants.map((variant) => ({
    ...storedVariant(findRow(database, 'item_variants', variant.id)),
    ...said(variant),
  }));
  return { ...storedItem(database, change.id), ...said(change), variants };
}

function storedItem(database: AppDatabase, itemId: string | null) {
  const item = itemId === null ? null : (findItem(database, itemId) ?? fail(notFoundError('Produk')));
  return {
    name: item?.name ?? '',
    itemType: (item?.item_type ?? 'STOCKED_GOOD') as ItemType,
    categoryId: item?.category_id ?? null,
    unitId: item?.unit_id ?? null,
    minStockMilli: item?.min_stock_milli ?? 0,
    taxable: item?.taxable !== 0,
    favorite: item?.favorite === 1,
  };
}

const storedVariant = (variant: Row<'item_variants'> | null): Omit<VariantInput, 'id'> => ({
  name: variant?.name ?? '',
  sku: variant?.sku ?? null,
  barcode: variant?.barcode ?? null,
  sellPrice: variant?.sell_price ?? 0,
  costPrice: variant?.cost_price ?? 0,
  initialStockMilli: 0,
});

/** A field that is there and undefined says nothing either. */
const said = <Values extends object>(change: Values): Values =>
  Object.fromEntries(Object.entries(change).filter(([, value]) => value !== undefined)) as Values;
