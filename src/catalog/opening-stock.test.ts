import { expect, test } from 'vitest';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addProduct, goods, unitId, variantIds } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import { addOutlet, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

const addPlugs = (store: TestStore) =>
  addProduct(store, goods({ name: 'Busi', costPrice: 9000, unitId: unitId(store, 'pcs') })).itemId;

const fillIn = async ({ call }: TestStore, itemId: string, initialStock: string) => {
  const { form } = await call.catalog.loadProductEditor(itemId, false);
  await call.catalog.saveProductForm({ ...form, initialStock });
};

const stockOf = ({ store }: { store: TestStore }) =>
  store.database.selectAll(
    'SELECT name, on_hand_milli AS milli, avg_cost AS cost FROM stock_levels JOIN locations l ON l.id = location_id ORDER BY name',
  );

async function beginApart(): Promise<{ devices: SyncedDevices; office: Device; till: Device; itemId: string }> {
  const devices = new SyncedDevices();
  const office = await devices.begin();
  const itemId = String(await devices.on(office, addPlugs));
  await devices.sync(office);
  return { devices, office, till: await devices.join(), itemId };
}

test('it is a count: what another phone has sold before, and tells later, was part of it', async () => {
  const { devices, office, till, itemId } = await beginApart();
  await devices.on(till, (store) => sell(store, [[String(variantIds(store, itemId)[0]), 1000]]));
  await devices.on(office, (store) => fillIn(store, itemId, '10'));
  await devices.meet();
  for (const device of devices.all) expect(stockOf(device)).toMatchObject([{ milli: 10_000, cost: 9000 }]);
});

test('two phones that count the goods of an outlet apart give it once, those of two outlets each their own', async () => {
  const { devices, office, till, itemId } = await beginApart();
  const branch = await devices.join();
  const owner = branch.store.context.session.userId;
  const east = String(await devices.on(office, (store) => addOutlet(store, 'Timur')));
  await devices.meet();
  await devices.on(branch, ({ call }) => call.store.moveDeviceOutlet(east));
  workAs(branch.store, owner);
  await devices.on(office, (store) => fillIn(store, itemId, '10'));
  await devices.on(till, (store) => fillIn(store, itemId, '10'));
  await devices.on(branch, (store) => fillIn(store, itemId, '4'));
  await devices.meet();
  for (const device of devices.all) {
    expect(stockOf(device)).toEqual([
      { name: 'Timur', milli: 4000, cost: 9000 },
      { name: 'Toko Utama', milli: 10_000, cost: 9000 },
    ]);
  }
});

test('who counts the first goods is told how many may be on a vehicle already', async () => {
  const store = openWorkshop();
  const itemId = addPlugs(store);
  const inWork = async () => (await store.call.catalog.loadProductEditor(itemId, false)).inWorkMilli;
  addOrderLine(store, addOrder(store, { status: 'IN_PROGRESS' }), { variant_id: variantIds(store, itemId)[0] });
  expect(await inWork()).toBe(1000);
  await fillIn(store, itemId, '10');
  expect(await inWork()).toBe(0);
});

test('parts on a vehicle that stands ready were not on the shelf that was counted', async () => {
  const store = openWorkshop();
  const itemId = addPlugs(store);
  const order = addOrder(store, { status: 'READY', ready_at: '2026-01-05T03:00:00.000Z' });
  const created_at = '2026-01-05T02:00:00.000Z';
  addOrderLine(store, order, { variant_id: String(variantIds(store, itemId)[0]), unit_price: 0, created_at });
  await fillIn(store, itemId, '8');
  await store.call.serviceOrders.pickUpOrder(order, pickup(0));
  expect(stockOf({ store })).toMatchObject([{ milli: 8000 }]);
});
