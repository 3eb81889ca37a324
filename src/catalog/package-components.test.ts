import { beforeEach, expect, test } from 'vitest';
import { addProduct, goods, unitId, withVariants } from '../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { type BundleComponent, loadComponentsWithStock } from './package-components.ts';
import type { SingleProductChange } from './product-input.ts';
import { saveProduct } from './product-save.ts';

let store: TestStore;
let oil: string;
let filter: string;

beforeEach(() => {
  store = openWorkshop();
  oil = add(goods({ name: 'Oli', unitId: unitId(store, 'l'), costPrice: 1001, initialStockMilli: 2500 }));
  filter = add(goods({ name: 'Filter', costPrice: 20_000 }));
});

const add = (product: Parameters<typeof addProduct>[1]) => String(addProduct(store, product).variantIds[0]);
const kit = (components: BundleComponent[] | undefined, change: Partial<SingleProductChange> = {}) =>
  goods({ name: 'Paket', itemType: 'COMPOSITE', costPrice: 5, components, ...change });
const part = (componentVariantId: string, qtyMilli = 1000): BundleComponent => ({ componentVariantId, qtyMilli });
const costOf = (variantId: string) =>
  store.database.selectOne<{ cost_price: number }>('SELECT cost_price FROM item_variants WHERE id = ?', [variantId])
    ?.cost_price;

test('a package costs what it holds, and its contents are rewritten only when they differ', () => {
  const { itemId, variantIds } = addProduct(store, kit([part(oil, 1500), part(filter)]));
  const packageId = String(variantIds[0]);
  expect(costOf(packageId)).toBe(21_502);
  expect(loadComponentsWithStock(store.context, packageId)).toEqual([
    { ...part(oil, 1500), name: 'Oli', onHandMilli: 2500, unitCode: 'l' },
    { ...part(filter), name: 'Filter', onHandMilli: 0, unitCode: null },
  ]);

  const ids = () => store.database.selectAll('SELECT id FROM item_components');
  const before = ids();
  saveProduct(store.context, kit([part(filter), part(oil, 1500)], { id: itemId }));
  saveProduct(store.context, kit(undefined, { id: itemId }));
  expect(ids()).toEqual(before);

  saveProduct(store.context, kit([part(filter, 2000)], { id: itemId }));
  expect(loadComponentsWithStock(store.context, packageId)).toMatchObject([part(filter, 2000)]);
  expect(costOf(packageId)).toBe(40_000);
});

test('a package follows the cost that somebody types for one of its parts', () => {
  const plug = addProduct(store, goods({ costPrice: 10_000 }));
  const packageId = add(kit([part(String(plug.variantIds[0]), 2000)]));
  saveProduct(store.context, goods({ id: plug.itemId, costPrice: 12_000 }));
  expect(costOf(packageId)).toBe(24_000);
});

test('contents that make no package are refused', () => {
  const { itemId, variantIds } = addProduct(store, kit([part(oil)]));
  const packageId = String(variantIds[0]);
  const refused: [BundleComponent[], string][] = [
    [[], 'Produk paket wajib punya minimal satu komponen'],
    [[part(oil, 0)], 'Jumlah komponen harus lebih dari 0'],
    [[part(packageId)], 'Paket tidak bisa berisi dirinya sendiri'],
    [[part(oil), part(oil)], 'Komponen yang sama tercantum lebih dari sekali'],
    [[part('gone')], 'Komponen paket tidak ditemukan'],
    [
      [part(add(withVariants([{}], { name: 'Servis', itemType: 'SERVICE' })))],
      'Komponen "Servis" harus barang yang dilacak stoknya (bukan paket/jasa)',
    ],
  ];
  for (const [components, message] of refused) {
    expect(() => saveProduct(store.context, kit(components, { id: itemId }))).toThrow(message);
  }
  expect(loadComponentsWithStock(store.context, packageId)).toMatchObject([part(oil)]);
});

test('a package with several variants says which of them has no contents', () => {
  const { itemId, variantIds } = addProduct(store, kit([part(oil)]));
  const variants = [{ id: variantIds[0], name: 'Motor' }, { name: 'Mobil' }];
  expect(() => saveProduct(store.context, withVariants(variants, { id: itemId, itemType: 'COMPOSITE' }))).toThrow(
    'Varian "Mobil": Produk paket wajib punya minimal satu komponen',
  );
});
