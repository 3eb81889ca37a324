import { expect, test } from 'vitest';
import { standingAnswers } from '../../service_orders/line-approvals.ts';
import { SyncedDevices } from '../../testing/synced-devices.ts';
import { addOrder, addOrderLine } from '../../testing/test-orders.ts';

test('a customer agrees only to what they were told, also when a colleague has just added work', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const order = addOrder(counter.store);
  addOrderLine(counter.store, order, { unit_price: 35_000 });
  await devices.sync(counter);
  const office = await devices.join();
  addOrderLine(office.store, order, { unit_price: 75_000 });
  await devices.sync(office);

  const approve = () => counter.store.call.workshop.approveEstimate(order);
  await expect(approve()).rejects.toThrow('Estimasi baru saja diubah di HP lain');
  expect(standingAnswers(counter.store.database, order)).toEqual([]);
  await approve();
  expect(standingAnswers(counter.store.database, order)).toHaveLength(2);
});
