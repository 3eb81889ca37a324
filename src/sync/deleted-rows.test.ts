import { expect, test } from 'vitest';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { addService } from '../testing/test-products.ts';

test('what is taken off an order while sync is off is off on all phones when it is on again', async () => {
  const devices = new SyncedDevices();
  const ani = await devices.begin();
  const lines = ['Servis', 'Tune up'].map((name) => lineInput({ variantId: addService(ani.store, name, 100_000) }));
  await devices.on(ani, ({ call }) => call.workshop.postVehicleIntake(intake({ lines })));
  await devices.sync(ani);
  const budi = await devices.join();
  const linesOf = 'SELECT id, order_id FROM service_order_lines';

  await devices.on(ani, ({ call }) => call.sync.disableSync());
  await devices.on(ani, ({ call, database }) => {
    const line = database.selectOne(linesOf) as { id: string; order_id: string };
    return call.serviceOrders.changeOrderLines(line.order_id, { remove: [line.id] });
  });
  await devices.on(ani, ({ call }) => call.sync.enableSync('H1', true));
  await devices.meet();
  expect(budi.store.database.selectAll(linesOf)).toEqual(ani.store.database.selectAll(linesOf));
  expect(budi.store.database.selectAll(linesOf)).toHaveLength(1);
});
