import { expect, test } from 'vitest';
import { addProduct, unitId, withVariants } from '../testing/test-products.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('a product is looked up with all of its variants, the default one first', async () => {
  const store = openWorkshop();
  const unit = unitId(store, 'pcs');
  const { itemId, variantIds } = addProduct(
    store,
    withVariants([{ name: 'Motor' }, { name: 'Mobil' }], { unitId: unit, favorite: true }),
  );
  const [motor, car] = variantIds as [string, string];
  store.database.execute('UPDATE item_variants SET is_default = 1 - is_default, archived = is_default');
  expect(await store.call.catalog.loadProductVariants(itemId)).toEqual({
    unitId: unit,
    favorite: true,
    variants: [
      { id: car, name: 'Mobil', archived: false },
      { id: motor, name: 'Motor', archived: true },
    ],
  });
  store.database.execute("UPDATE items SET deleted_at = '2026'");
  await expect(store.call.catalog.loadProductVariants(itemId)).rejects.toThrow('Produk tidak ditemukan');
});
