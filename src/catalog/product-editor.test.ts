import { beforeEach, expect, test } from 'vitest';
import { addProduct, goods, unitId, withVariants } from '../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { ProductForm } from './product-form.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const open = async (itemId: string | null, isPackage = false) =>
  (await store.call.catalog.loadProductEditor(itemId, isPackage)).form;
const item = () => store.database.selectOne('SELECT archived, favorite, version FROM items');

test('a new product starts in pieces and in the general category, while the store has them', async () => {
  const { form, units, categories } = await store.call.catalog.loadProductEditor(null, false);
  expect(units.find(({ id }) => id === form.unitId)?.code).toBe('pcs');
  expect(categories.find(({ id }) => id === form.categoryId)?.name).toBe('Umum');
  expect(categories.map(({ name }) => name).slice(0, 3)).toEqual(['Ban & aki', 'Jasa servis', 'Oli & pelumas']);

  store.database.execute("UPDATE units SET deleted_at = '2026'; UPDATE categories SET deleted_at = '2026'");
  expect(await open(null)).toMatchObject({ unitId: null, categoryId: null });
});

test('what was typed is saved, and shown again when the editor opens', async () => {
  const box = { id: null, unitId: unitId(store, 'box'), factor: '1.5', price: '', barcode: 'BOX' };
  const typed: ProductForm = {
    ...(await open(null)),
    name: 'Oli curah',
    sku: 'OC',
    sellPrice: '45.000',
    costPrice: '40.000',
    minStock: '1,5',
    initialStock: ' 2 ',
    unitId: unitId(store, 'l'),
    units: [box],
  };
  const itemId = await store.call.catalog.saveProductForm(typed);
  expect(await open(itemId)).toEqual({
    ...typed,
    itemId,
    initialStock: '',
    hasStockHistory: true,
    units: [{ ...box, id: expect.any(String), factor: '1,5' }],
  });
});

test('saving without a change keeps everything, and the switch hides or shows the item', async () => {
  const itemId = addProduct(store, goods({ favorite: true })).itemId;
  const form = await open(itemId);
  expect(form).toMatchObject({ sellPrice: '', costPrice: '', minStock: '', categoryId: null });
  await store.call.catalog.saveProductForm(form);
  expect(item()).toEqual({ archived: 0, favorite: 1, version: 2 });

  await store.call.catalog.saveProductForm({ ...form, archived: true });
  expect(await open(itemId)).toMatchObject({ archived: true });
  await store.call.catalog.saveProductForm(form);
  expect(item()).toMatchObject({ archived: 0 });
  const log = store.database.selectAll("SELECT action FROM audit_logs WHERE action LIKE '%ARCHIVE' ORDER BY rowid");
  expect(log).toEqual([{ action: 'ARCHIVE' }, { action: 'UNARCHIVE' }]);
});

test('a package opens with its contents', async () => {
  const oil = addProduct(store, withVariants([{ name: '1 L' }], { name: 'Oli', unitId: unitId(store, 'btl') }));
  const row = { componentVariantId: String(oil.variantIds[0]), label: 'Oli', unitCode: 'btl', qty: '2' };
  const typed: ProductForm = { ...(await open(null, true)), name: 'Paket hemat', components: [row] };
  const itemId = await store.call.catalog.saveProductForm(typed);
  expect(await open(itemId, true)).toEqual({ ...typed, itemId });
  await expect(store.call.catalog.saveProductForm({ ...typed, itemId, components: [] })).rejects.toThrow(
    'Produk paket wajib punya minimal satu komponen',
  );
});

test('a refusal names the field that is wrong', async () => {
  addProduct(store, goods({ name: 'Ban', sku: 'B-1', barcode: '899' }));
  const unit = { id: null, unitId: 'u', factor: '12', price: '', barcode: '' };
  const component = { componentVariantId: 'v', label: 'Oli', unitCode: null, qty: '0' };
  const form = { ...(await open(null)), name: 'Busi' };
  const box = { ...unit, unitId: unitId(store, 'box') };
  const wrong: [Partial<ProductForm>, string, string][] = [
    [{ name: ' ' }, 'name', 'Nama produk wajib diisi'],
    [{ sku: 'B-1' }, 'sku', 'SKU "B-1" sudah dipakai oleh produk "Ban"'],
    [{ units: [{ ...box, barcode: '899' }] }, 'units.0.barcode', 'Barcode "899" sudah dipakai oleh produk "Ban"'],
    [{ minStock: '1,2345' }, 'minStock', 'Jumlah stok tidak valid'],
    [{ initialStock: '-1' }, 'initialStock', 'Jumlah stok tidak valid'],
    [{ units: [box, { ...unit, unitId: null }] }, 'units.1.unitId', 'Pilih satuan untuk setiap satuan lain'],
    [{ units: [{ ...unit, factor: '0' }] }, 'units.0.factor', 'Isi jumlah per satuan (mis. 12)'],
    [{ isPackage: true, components: [component] }, 'components.0.qty', 'Isi jumlah Oli per paket'],
  ];
  for (const [change, field, message] of wrong) {
    await expect(store.call.catalog.saveProductForm({ ...form, ...change })).rejects.toMatchObject({
      code: 'INVALID',
      field,
      message,
    });
  }
});

test('an item that was deleted meanwhile cannot be opened', async () => {
  await expect(open('gone')).rejects.toThrow('Produk tidak ditemukan');
});
