import type {
  ProductChange,
  ProductWithVariantsChange,
  SingleProductChange,
  VariantChange,
} from '../catalog/product-input.ts';
import { saveProduct } from '../catalog/product-save.ts';
import type { TestStore } from './test-store.ts';

export function unitId({ database }: TestStore, code: string): string {
  const unit = database.selectOne<{ id: string }>('SELECT id FROM units WHERE code = ?', [code]);
  return (unit as { id: string }).id;
}

/** Goods without codes, price, stock or anything else that isn't said. */
export const goods = (change: Partial<SingleProductChange> = {}): SingleProductChange => ({
  id: null,
  name: 'Busi',
  itemType: 'STOCKED_GOOD',
  ...change,
});

export const withVariants = (
  variants: Partial<VariantChange>[],
  change: Partial<ProductWithVariantsChange> = {},
): ProductWithVariantsChange => ({
  id: null,
  name: 'Oli mesin',
  itemType: 'STOCKED_GOOD',
  variants: variants.map((variant) => ({ id: null, ...variant })),
  ...change,
});

/** Adds a product and gives the id of its item and those of its variants, in their order. */
export function addProduct(store: TestStore, product: ProductChange) {
  const itemId = saveProduct(store.context, product);
  return { itemId, variantIds: variantIds(store, itemId) };
}

/** Adds goods and gives the id of their one variant. */
export const addGoods = (store: TestStore, change: Partial<SingleProductChange>): string =>
  String(addProduct(store, goods(change)).variantIds[0]);

export const addService = (store: TestStore, name: string, sellPrice: number): string =>
  String(addProduct(store, withVariants([{ sellPrice }], { name, itemType: 'SERVICE' })).variantIds[0]);

export const variantIds = ({ database }: TestStore, itemId: string): string[] =>
  database
    .selectAll<{ id: string }>('SELECT id FROM item_variants WHERE item_id = ? ORDER BY rowid', [itemId])
    .map(({ id }) => id);
