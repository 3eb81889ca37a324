import { beforeEach, expect, test } from 'vitest';
import { addProduct, goods } from '../testing/test-products.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { InventorySearch } from './inventory-list.ts';
import type { InventoryVariantRow } from './variant-rows.ts';

let store: TestStore;
let tyre: string;

beforeEach(() => {
  store = openWorkshop();
  tyre = add(goods({ name: 'Ban', minStockMilli: 2000, initialStockMilli: 2000, costPrice: 150_000 }));
  add(goods({ name: 'Aki', minStockMilli: 1000, initialStockMilli: 3000, costPrice: 333 }));
  add(goods({ name: 'Busi', sku: 'B-1', barcode: '111' }));
  add(goods({ name: 'Paket', itemType: 'COMPOSITE', components: [{ componentVariantId: tyre, qtyMilli: 1000 }] }));
});

const add = (product: Parameters<typeof addProduct>[1]) => String(addProduct(store, product).variantIds[0]);
const load = (change: Partial<InventorySearch> = {}) =>
  store.call.catalog.loadInventoryList({ search: '', lowStockOnly: false, limit: 100, ...change });
async function shown(change: Partial<InventorySearch> = {}): Promise<string[]> {
  const { goods, packages } = await load(change);
  return [...goods.map((row) => row.itemName), ...packages.map((row) => row.name)];
}

test('goods come by name with the packages below them, as far as the limit reaches', async () => {
  expect(await shown()).toEqual(['Aki', 'Ban', 'Busi', 'Paket']);
  expect(await shown({ limit: 3 })).toEqual(['Aki', 'Ban', 'Busi']);
  expect(await shown({ lowStockOnly: true })).toEqual(['Ban']);
  expect(await shown({ search: ' a' })).toEqual(['Aki', 'Ban', 'Paket']);
  expect(await shown({ search: '111' })).toEqual(['Busi']);
  expect(await shown({ search: '11' })).toEqual([]);
  expect(await shown({ search: 'a', lowStockOnly: true })).toEqual(['Ban']);
});

test('hidden goods follow the others, for those who may bring them back', async () => {
  const { itemId } = (await load({ search: 'ban' })).goods[0] as InventoryVariantRow;
  const setHidden = async (archived: boolean) => {
    const { form } = await store.call.catalog.loadProductEditor(itemId, false);
    await store.call.catalog.saveProductForm({ ...form, archived });
  };
  await setHidden(true);
  expect(await shown()).toEqual(['Aki', 'Busi', 'Ban', 'Paket']);
  expect(await shown({ search: 'ban' })).toEqual(['Ban']);
  expect(await shown({ lowStockOnly: true })).toEqual([]);
  expect((await load()).goods[2]).toMatchObject({ isArchived: true, isLow: false, onHandMilli: 2000 });
  expect((await load()).summary).toMatchObject({ lowStockCount: 0, stockValue: 999 });
  const owner = store.context.session.userId;
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect(await shown()).toEqual(['Aki', 'Busi', 'Paket']);
  workAs(store, owner);
  await setHidden(false);
  expect(await shown()).toEqual(['Aki', 'Ban', 'Busi', 'Paket']);
});

test('stock at its minimum is low, and the summary always tells of all goods as they are now', async () => {
  const { goods: rows, summary } = await load({ search: 'b' });
  expect(rows).toMatchObject([
    { itemName: 'Ban', onHandMilli: 2000, avgCost: 150_000, isLow: true },
    { itemName: 'Busi', onHandMilli: 0, avgCost: 0, isLow: false },
  ]);
  expect(summary).toEqual({ lowStockCount: 1, negativeCount: 0, stockValue: 300_999 });
  await store.call.catalog.postStockAdjustment({
    variantId: tyre,
    qtyMilli: -3000,
    type: 'DAMAGE',
    reason: 'Pecah',
    unitCost: null,
  });
  expect((await load()).summary).toEqual({ lowStockCount: 1, negativeCount: 1, stockValue: 999 });
});

test('a cashier sees the stock but not what it cost', async () => {
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  const { goods: rows, summary, mayAddProduct } = await load();
  expect(mayAddProduct).toBe(false);
  expect(rows[0]).toMatchObject({ onHandMilli: 3000, avgCost: null });
  expect(summary).toMatchObject({ lowStockCount: 1, stockValue: null });
  workAs(store, addStaff(store, 'Cici', 'PETUGAS'));
  await expect(load()).rejects.toMatchObject({ code: 'FORBIDDEN' });
});

test('transfers are there for who sends goods to another shop, and for who takes them in', async () => {
  expect((await load()).canTransferStock).toBe(false);
  addOutlet(store, 'Cabang', { type: 'STORE' });
  expect((await load()).canTransferStock).toBe(true);
  workAs(store, addStaff(store, 'Ita', 'MANAGER'));
  expect((await load()).canTransferStock).toBe(true);
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect((await load()).canTransferStock).toBe(false);
});
