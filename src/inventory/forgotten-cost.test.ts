import { expect, test } from 'vitest';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addGoods, addProduct, goods } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { averageCostsUpgrade } from './forgotten-cost.ts';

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
  averageCostsUpgrade.run(store.database);
  expect(costs(store)[0]).toEqual([700_000]);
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
