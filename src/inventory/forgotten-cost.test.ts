import { expect, test } from 'vitest';
import { clearManagedOutlet, currentLocationId, manageOutlet } from '../core/location.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addGoods, addProduct, goods } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { replayMovements } from './average-cost.ts';
import { earlierStockUpgrade } from './pulled-stock.ts';

const battery = { name: 'Aki', sellPrice: 900_000, initialStockMilli: 4000 };
const costs = ({ database }: TestStore) => [
  database.selectAll('SELECT avg_cost AS cost FROM stock_levels').map(({ cost }) => cost),
  database.selectAll('SELECT cost_snapshot AS cost FROM sale_items ORDER BY rowid').map(({ cost }) => cost),
];

async function sayCost(store: TestStore, itemId: string, costPrice: string): Promise<void> {
  const { form } = await store.call.catalog.loadProductEditor(itemId, false);
  await store.call.catalog.saveProductForm({ ...form, costPrice });
}

test('a cost that was forgotten is filled in once, for what lies there and for what was sold', async () => {
  const store = openWorkshop();
  const { itemId, variantIds } = addProduct(store, goods(battery));
  const variantId = String(variantIds[0]);
  const sale = await sell(store, [[variantId, 2000]]);
  await sayCost(store, itemId, '600.000');
  expect(costs(store)).toEqual([[600_000], [600_000]]);
  await takeBack(store, sale, { 0: 1000 });
  expect(costs(store)).toEqual([[600_000], [600_000]]);
  await expect(sayCost(store, itemId, '500.000')).rejects.toThrow('mengikuti rata-rata stok');
});

test('stock of which nobody has said the cost leaves the average alone', async () => {
  const store = openWorkshop();
  const variantId = addGoods(store, battery);
  const receive = (unitCost: number) =>
    store.call.purchasing.postGoodsReceipt(
      delivery(store, addSupplier(store), [{ variantId, qtyMilli: 4000, unitCost }], { paymentType: 'CREDIT' }),
    );
  for (const unitCost of [700_000, 0]) {
    await receive(unitCost);
    expect(costs(store)[0]).toEqual([700_000]);
  }
  // As an older version has left it.
  store.database.execute('UPDATE stock_levels SET avg_cost = 350000');
  earlierStockUpgrade.run(store.database);
  expect(costs(store)[0]).toEqual([700_000]);
});

test('a cost that was mistyped with the opening stock is put right until something else has moved', async () => {
  const store = openWorkshop();
  const { itemId, variantIds } = addProduct(store, goods({ ...battery, costPrice: 60_000 }));
  // At another outlet somebody has found none.
  manageOutlet(store.database, addOutlet(store, 'Cimahi'));
  const { id } = await store.call.inventory.createStockOpname({
    scope: 'ALL',
    categoryId: null,
    variantIds: [],
    note: '',
  });
  const [line] = (await store.call.inventory.getStockOpname(id)).lines;
  await store.call.inventory.saveOpnameCounts(id, [{ lineId: String(line?.id), countedMilli: 0 }]);
  await store.call.inventory.postStockOpname(id);
  clearManagedOutlet(store.database);
  for (const cost of ['6.000.000', '600.000']) await sayCost(store, itemId, cost);
  expect((await store.call.catalog.loadProductEditor(itemId, false)).form.costPrice).toBe('600.000');
  expect(costs(store)[0]).toEqual([600_000, 600_000]);
  await expect(sayCost(store, itemId, '')).rejects.toThrow('mengikuti rata-rata stok');
  expect(await store.call.catalog.loadVariantStockCard(String(variantIds[0]))).toMatchObject({
    variant: { onHandMilli: 4000, avgCost: 600_000 },
  });
  await sell(store, [[String(variantIds[0]), 1000]]);
  expect(costs(store)[1]).toEqual([600_000]);
  await expect(sayCost(store, itemId, '500.000')).rejects.toThrow('mengikuti rata-rata stok');
});

test('goods that come free leave what such goods cost, here and at other outlets', async () => {
  const store = openWorkshop();
  const variantId = addGoods(store, { name: 'Aki', costPrice: 500_000 });
  const here = currentLocationId(store.database);
  for (const outlet of [addOutlet(store, 'Cimahi'), here]) {
    manageOutlet(store.database, outlet);
    const free = [{ variantId, qtyMilli: 2000, unitCost: 0 }];
    await store.call.purchasing.postGoodsReceipt(delivery(store, addSupplier(store), free));
    replayMovements(store.database, variantId, outlet);
  }
  expect(costs(store)[0]).toEqual([500_000, 500_000]);
  expect(store.database.selectOne('SELECT cost_price FROM item_variants')).toEqual({ cost_price: 500_000 });
});

test('phones that work apart agree on a cost that one of them fills in', async () => {
  const devices = new SyncedDevices();
  const office = await devices.begin();
  const { itemId, variantIds } = addProduct(office.store, goods(battery));
  const variantId = String(variantIds[0]);
  await devices.sync(office);
  const till = await devices.join();
  await devices.on(till, (store) => sell(store, [[variantId, 1000]]));
  await devices.on(office, (store) => sayCost(store, itemId, '600.000'));
  await devices.meet();
  for (const { store } of devices.all) expect(costs(store)).toEqual([[600_000], [600_000]]);
});
