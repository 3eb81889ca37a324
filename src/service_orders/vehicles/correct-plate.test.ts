import { beforeEach, expect, test } from 'vitest';
import { addCustomer } from '../../testing/test-customers.ts';
import { addOrder } from '../../testing/test-orders.ts';
import { addStaff, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../../testing/test-store.ts';
import { addVehicle } from '../../testing/test-vehicles.ts';
import { getVehicle } from './vehicle-records.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const correct = (id: string, plate: string) => store.call.serviceOrders.correctPlate(id, plate);
const schedule = { next_service_date: '2026-07-01', next_service_km: 12_000, service_advice: 'Ganti kampas' };

test('a mistyped plate is put right with everything that is known of the vehicle', async () => {
  const owner = addCustomer(store, 'Budi');
  const known = { brand: 'Honda', vin: 'MH1', engineNo: 'JM1', odometer: 9000, customerId: owner };
  const wrong = addVehicle(store, { plate: 'B 1234 XY', ...known }, schedule);
  const orders = ['WORKSHOP', 'WARRANTY'].map((kind) => addOrder(store, { kind, details: { vehicleId: wrong } }));

  const { id, movedOrders } = await correct(wrong, 'b1234xyz');
  expect(movedOrders).toBe(2);
  expect(getVehicle(store.database, id)).toMatchObject({
    ...{ plate: 'B 1234 XYZ', brand: 'Honda', vin: 'MH1', engine_no: 'JM1', odometer: 9000, customer_id: owner },
    ...schedule,
  });
  const { visits } = await store.call.serviceOrders.vehicleServiceHistory(id);
  expect(visits.map((visit) => visit.id).toSorted()).toEqual(orders);
  expect(() => getVehicle(store.database, wrong)).toThrow('Kendaraan tidak ditemukan');
  const [order] = (await store.call.serviceOrders.loadOrderList({ filter: 'all', limit: 1 })).orders;
  expect(order?.details).toMatchObject({ vehicleId: id, plate: 'B 1234 XYZ' });

  expect(await correct(id, 'B-1234-XYZ')).toEqual({ id, movedOrders: 0 });
});

test('a vehicle that was entered twice becomes one, and keeps what stood under the right plate', async () => {
  const [budi, siti] = ['Budi', 'Siti'].map((name) => addCustomer(store, name));
  const right = addVehicle(
    store,
    { plate: 'B 2', type: 'OTHER', brand: 'Yamaha', odometer: 500, customerId: siti as string },
    { ...schedule, reminded_of: '2026-07-01|12000' },
  );
  const wrong = addVehicle(
    store,
    { plate: 'B 22', brand: 'Honda', color: 'Merah', odometer: 700, customerId: budi as string },
    { next_service_km: 99 },
  );
  expect((await correct(wrong, 'B 2')).id).toBe(right);
  expect(getVehicle(store.database, right)).toMatchObject({
    ...{ type: 'MOTOR', brand: 'Yamaha', color: 'Merah', odometer: 700, customer_id: budi },
    ...schedule,
    reminded_of: null,
  });
});

test('a cashier needs a supervisor, who then answers for it', async () => {
  const wrong = addVehicle(store, { plate: 'B 1' });
  const owner = store.context.session.userId;
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));
  await expect(correct(wrong, 'B 2')).rejects.toMatchObject({ code: 'APPROVAL_REQUIRED' });
  await store.call.serviceOrders.correctPlate(wrong, 'B 2', { username: 'ani', pin: testPin });
  const entry = store.database.selectOne("SELECT note, after_json FROM audit_logs WHERE action = 'CHANGE_PLATE'");
  expect(entry).toMatchObject({ note: 'Plat B 1 → B 2', after_json: expect.stringContaining(owner) });
});
