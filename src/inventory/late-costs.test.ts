import { beforeEach, expect, test, vi } from 'vitest';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addGoods } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
});

const onCredit = { paymentType: 'CREDIT', accountId: null } as const;
async function receive(store: TestStore, variantId: string, unitCost: number, qtyMilli = 1000): Promise<void> {
  vi.setSystemTime(Date.now() + 60_000);
  const goods = [{ variantId, unitCost, qtyMilli }];
  await store.call.purchasing.postGoodsReceipt(delivery(store, addSupplier(store), goods, onCredit));
}
const costs = ({ database }: TestStore) =>
  database
    .selectAll<{ cost: number }>('SELECT cost_snapshot AS cost FROM sale_items ORDER BY rowid')
    .map(({ cost }) => cost);

test('what was sold before its delivery was noted has its cost, in a package too, and comes back at it', async () => {
  const store = openWorkshop();
  const relay = addGoods(store, { name: 'Relay', sellPrice: 300_000 });
  const components = [{ componentVariantId: relay, qtyMilli: 2000 }];
  const set = addGoods(store, { name: 'Set relay', itemType: 'COMPOSITE', sellPrice: 700_000, components });
  const sale = await sell(store, [[relay, 1000]]);
  await sell(store, [[set, 1000]]);
  await receive(store, relay, 200_000, 3000);
  await receive(store, relay, 250_000);
  await sell(store, [[relay, 1000]]);
  expect(costs(store)).toEqual([200_000, 400_000, 250_000]);
  vi.setSystemTime(Date.now() + 60_000);
  await takeBack(store, sale, { 0: 1000 });
  expect(store.database.selectOne('SELECT on_hand_milli AS milli, avg_cost AS cost FROM stock_levels')).toEqual({
    milli: 1000,
    cost: 200_000,
  });
});

test('goods that were there and had cost nothing still have', async () => {
  const store = openWorkshop();
  const variantId = addGoods(store, { sellPrice: 300_000, initialStockMilli: 1000 });
  await sell(store, [[variantId, 1000]]);
  await receive(store, variantId, 200_000);
  expect(costs(store)).toEqual([0]);
});

type Step = (phones: { office: Device; till: Device; devices: SyncedDevices; relay: string }) => unknown;
let sale: TestSale;
const sellIt: Step = async ({ till, devices, relay }) => {
  sale = (await devices.on(till, (store) => sell(store, [[relay, 2000]]))) as TestSale;
};
const noteIt: Step = ({ office, devices, relay }) =>
  devices.on(office, (store) => receive(store, relay, 200_000, 2000));
const hearOfIt: Step = ({ devices }) => devices.meet();
const takeOneBack: Step = ({ till, devices }) => devices.on(till, (store) => takeBack(store, sale, { 0: 1000 }));

test.each<[what: string, steps: Step[]]>([
  ['sold, then noted', [sellIt, noteIt]],
  ['noted, then sold', [noteIt, sellIt]],
  ['noted, and taken back where nobody had heard of it', [sellIt, hearOfIt, noteIt, takeOneBack]],
])('phones that work apart agree on the cost: %s', async (_, steps) => {
  const devices = new SyncedDevices();
  const office = await devices.begin();
  const relay = addGoods(office.store, { name: 'Relay', sellPrice: 300_000 });
  await devices.sync(office);
  const till = await devices.join();
  for (const step of steps) await step({ office, till, devices, relay });
  await devices.meet();
  for (const { store } of devices.all) expect(costs(store)).toEqual([200_000]);
});
