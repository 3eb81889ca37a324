import { beforeEach, expect, test } from 'vitest';
import { addProduct, goods, unitId, withVariants } from '../testing/test-products.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { CatalogSearch } from './catalog-search.ts';
import { setItemArchived } from './item-archive.ts';
import { variantLabelOfRow } from './variant-rows.ts';

let store: TestStore;
let oil: string[];
let plug: string;

beforeEach(() => {
  store = openWorkshop();
  const box = { id: null, unitId: unitId(store, 'box'), factorMilli: 10_000, barcode: 'BOX', sellPrice: null };
  plug = add(goods({ name: 'busi', sku: 'Plug-1', barcode: '111', initialStockMilli: 5000, units: [box] }));
  oil = addProduct(
    store,
    withVariants([{ name: '1 L', sku: 'OLI-1', initialStockMilli: 1000, costPrice: 40_000 }, { name: '4 L' }], {
      favorite: true,
    }),
  ).variantIds;
  add(withVariants([{}], { name: 'Ganti oli', itemType: 'SERVICE' }));
});

const add = (product: Parameters<typeof addProduct>[1]) => String(addProduct(store, product).variantIds[0]);
const labels = async (search: CatalogSearch = {}) =>
  (await store.call.catalog.searchCatalogVariants(search)).map(variantLabelOfRow);
const hide = (variantId: string) =>
  setItemArchived(
    store.context,
    store.database.selectOne<{ id: string }>('SELECT item_id AS id FROM item_variants WHERE id = ?', [variantId])
      ?.id as string,
    true,
  );

test('goods come before packages and services, favourites first, hidden items last', async () => {
  add(goods({ name: 'Aki', itemType: 'COMPOSITE', components: [{ componentVariantId: plug, qtyMilli: 1000 }] }));
  add(goods({ name: 'Ban' }));
  expect(await labels()).toEqual(['Oli mesin - 1 L', 'Oli mesin - 4 L', 'Ban', 'busi', 'Aki']);
  hide(String(oil[0]));
  expect(await labels({ includeServices: true })).toEqual(['Ban', 'busi', 'Aki', 'Ganti oli']);
  expect(await labels({ includeArchived: true })).toEqual(['Ban', 'busi', 'Aki', 'Oli mesin - 1 L', 'Oli mesin - 4 L']);
  expect(await labels({ limit: 2 })).toEqual(['Ban', 'busi']);
});

test.each([
  [' OLI ', ['Oli mesin - 1 L', 'Oli mesin - 4 L']],
  ['4 l', ['Oli mesin - 4 L']],
  ['1  mesin', ['Oli mesin - 1 L']],
  ['oli-1 mesin', ['Oli mesin - 1 L']],
  ['mesin aki', []],
  ['busi 1', []],
  ['g-1', ['busi']],
  [Array.from({ length: 1000 }, (_, word) => `kata${word}`).join(' '), []],
  ['plug', ['busi']],
  ['111', ['busi']],
  ['11', []],
  ['BOX', ['busi']],
])('the text "%s" finds %j', async (query, expected) => {
  expect(await labels({ query })).toEqual(expected);
});

test('archived variants and prepaid packages are never offered', async () => {
  store.database.execute('UPDATE item_variants SET archived = 1 WHERE id = ?', [String(oil[1])]);
  expect(await labels({ query: 'oli', includeArchived: true })).toEqual(['Oli mesin']);
  store.database.execute('CREATE TABLE laundry_packages (sale_variant_id TEXT)');
  store.database.execute('INSERT INTO laundry_packages VALUES (?), (NULL)', [String(oil[0])]);
  expect(await labels()).toEqual(['busi']);
});

test('a code finds its variant before the selling unit of another, and a unit only while it is for sale', async () => {
  const found = async (code: string) => {
    const result = await store.call.catalog.findVariantByCode(code);
    return result && [result.row.variantId, result.unit?.code ?? null];
  };
  expect(await found(' 111 ')).toEqual([plug, null]);
  expect(await found('plug-1')).toEqual([plug, null]);
  expect(await found('plug')).toBeNull();
  expect(await found(' ')).toBeNull();
  expect(await found('BOX')).toEqual([plug, 'box']);
  store.database.execute('UPDATE variant_units SET for_sale = 0');
  expect(await found('BOX')).toBeNull();

  store.database.execute("UPDATE variant_units SET for_sale = 1, barcode = 'OLI-1'");
  expect(await found('OLI-1')).toEqual([oil[0], null]);
  hide(String(oil[0]));
  expect(await found('OLI-1')).toEqual([plug, 'box']);
});

test('delivered goods are found by the code of the carton that they come in', async () => {
  const found = async () => {
    const result = await store.call.catalog.lookupPurchaseBarcode('BOX');
    return result && [result.row.variantId, result.unit?.code ?? null];
  };
  expect(await found()).toEqual([plug, 'box']);
  store.database.execute('UPDATE variant_units SET for_sale = 0');
  expect(await found()).toEqual([plug, 'box']);
  store.database.execute('UPDATE variant_units SET for_sale = 1, for_purchase = 0');
  expect(await found()).toEqual([plug, null]);
  store.database.execute('UPDATE variant_units SET for_sale = 0');
  expect(await found()).toBeNull();

  add(withVariants([{ barcode: 'JASA' }], { name: 'Tambal ban', itemType: 'SERVICE' }));
  await expect(store.call.catalog.lookupPurchaseBarcode('JASA')).rejects.toMatchObject({
    code: 'VALIDATION',
    message: 'Tambal ban bukan barang berstok (jasa/paket), tidak dicatat di barang masuk',
  });
});

test('a package has as much stock as its scarcest part allows', async () => {
  const kit = add(
    goods({
      name: 'Paket',
      itemType: 'COMPOSITE',
      components: [
        { componentVariantId: plug, qtyMilli: 1000 },
        { componentVariantId: String(oil[0]), qtyMilli: 400 },
      ],
    }),
  );
  const buildable = async () => (await store.call.catalog.searchCatalogVariants({ query: 'paket' }))[0]?.onHandMilli;
  expect(await buildable()).toBe(2000);
  store.database.execute('UPDATE stock_levels SET on_hand_milli = -1000 WHERE variant_id = ?', [plug]);
  expect(await buildable()).toBe(0);
  store.database.execute("UPDATE item_components SET deleted_at = '2026' WHERE parent_variant_id = ?", [kit]);
  expect(await buildable()).toBe(0);
});

test('a row carries its stock and units, and its cost only for those who may see it', async () => {
  const read = async (query: string) => (await store.call.catalog.searchCatalogVariants({ query }))[0];
  expect(await read('busi')).toMatchObject({ onHandMilli: 5000, units: [{ code: 'box', factorMilli: 10_000 }] });
  expect(await read('4 L')).toMatchObject({ onHandMilli: null, units: [] });
  expect(await read('1 L')).toMatchObject({ costPrice: 40_000 });
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect(await read('1 L')).toMatchObject({ costPrice: null });
  workAs(store, addStaff(store, 'Cici', 'PETUGAS'));
  await expect(store.call.catalog.searchCatalogVariants()).rejects.toMatchObject({ code: 'FORBIDDEN' });
  await expect(store.call.catalog.findVariantByCode('111')).rejects.toMatchObject({ code: 'FORBIDDEN' });
});

test('the page of a package shows it with its contents, also when it is hidden', async () => {
  const components = [{ componentVariantId: plug, qtyMilli: 2000 }];
  const { itemId, variantIds } = addProduct(store, goods({ name: 'Paket', itemType: 'COMPOSITE', components }));
  hide(String(variantIds[0]));
  expect(await store.call.catalog.loadPackageDetail(itemId)).toMatchObject({
    row: { name: 'Paket', isArchived: true, onHandMilli: 2000 },
    components: [{ name: 'busi', onHandMilli: 5000, qtyMilli: 2000 }],
  });
  expect(await store.call.catalog.loadPackageDetail('gone')).toBeNull();
});
