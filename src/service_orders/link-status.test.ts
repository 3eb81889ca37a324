import { expect, test } from 'vitest';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addOrder, addOrderLine } from '../testing/test-orders.ts';
import type { TestStore } from '../testing/test-store.ts';

test('whatever the page of an order shows is on the server before its customer gets the link', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const { call, database } = counter.store;
  const customer = addCustomer(counter.store, 'Siti', { phone: '0812-3456-7890' });
  const order = addOrder(counter.store, { customer_id: customer });
  addOrderLine(counter.store, order, { description: 'Rem', unit_price: 80_000 });
  const isThere = { hasLink: true, message: null };
  expect(await call.serviceOrders.trackLinkStatus(order)).toEqual(isThere);
  const { database: elsewhere } = (await devices.join()).store;
  expect(elsewhere.selectOne('SELECT order_id FROM service_order_lines')).toEqual({ order_id: order });

  // Her last four digits are what she answers with.
  database.execute("UPDATE customers SET phone = '0812-3456-1111'");
  counter.isOnline = false;
  expect(await call.workshop.approvalLinkStatus(order)).toMatchObject({ message: expect.stringMatching('^Estimasi') });
  expect(await call.serviceOrders.trackLinkStatus(order)).toMatchObject({ message: expect.stringMatching('^Order') });
  counter.isOnline = true;
  expect(await call.workshop.approvalLinkStatus(order)).toEqual(isThere);
});

test.each<[string, (store: TestStore, order: string) => unknown]>([
  ['a vehicle that is ready', ({ call }, order) => call.serviceOrders.changeServiceOrderStatus(order, 'READY')],
  ['an order whose code was just printed', ({ call }, order) => call.workshop.loadWorkOrder(order)],
])('%s is on its page at once, though nobody waits for the server', async (_, work) => {
  const devices = new SyncedDevices();
  const garage = await devices.begin();
  const order = addOrder(garage.store, { status: 'IN_PROGRESS' });
  await devices.on(garage, (store) => work(store, order));
  expect(await garage.store.call.sync.loadSyncStatus()).toMatchObject({ isRunning: false, pendingCount: 0 });
});
