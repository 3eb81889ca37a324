import type { ProductWithVariants, SingleProduct, VariantInput } from '../catalog/product-input.ts';
import { saveProduct } from '../catalog/product-save.ts';
import type { TestStore } from './test-store.ts';

const fields = { id: null, categoryId: null, minStockMilli: 0, taxable: true, favorite: false };
const codes = { sku: null, barcode: null };

export function unitId({ database }: TestStore, code: string): string {
  const unit = database.selectOne<{ id: string }>('SELECT id FROM units WHERE code = ?', [code]);
  return (unit as { id: string }).id;
}

/** Goods without codes, price, stock or anything else that isn't said. */
export const goods = (change: Partial<SingleProduct> = {}): SingleProduct => ({
  ...fields,
  ...codes,
  name: 'Busi',
  itemType: 'STOCKED_GOOD',
  unitId: null,
  sellPrice: 0,
  costPrice: 0,
  initialStockMilli: 0,
  components: null,
  units: null,
  ...change,
});

export const withVariants = (
  variants: Partial<VariantInput>[],
  change: Partial<ProductWithVariants> = {},
): ProductWithVariants => ({
  ...fields,
  name: 'Oli mesin',
  itemType: 'STOCKED_GOOD',
  unitId: null,
  durationMin: null,
  variants: variants.map((variant) => ({
    ...codes,
    id: null,
    name: '',
    sellPrice: 0,
    costPrice: 0,
    initialStockMilli: 0,
    ...variant,
  })),
  ...change,
});

/** Adds a product and gives the id of its item and those of its variants, in their order. */
export function addProduct(store: TestStore, product: SingleProduct | ProductWithVariants) {
  const itemId = saveProduct(store.context, product);
  return { itemId, variantIds: variantIds(store, itemId) };
}

/** Adds goods and gives the id of their one variant. */
export const addGoods = (store: TestStore, change: Partial<SingleProduct>): string =>
  String(addProduct(store, goods(change)).variantIds[0]);

export const addService = (store: TestStore, name: string, sellPrice: number): string =>
  String(addProduct(store, withVariants([{ sellPrice }], { name, itemType: 'SERVICE' })).variantIds[0]);

export const variantIds = ({ database }: TestStore, itemId: string): string[] =>
  database
    .selectAll<{ id: string }>('SELECT id FROM item_variants WHERE item_id = ? ORDER BY rowid', [itemId])
    .map(({ id }) => id);
