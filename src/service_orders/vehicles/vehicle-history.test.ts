import { beforeEach, expect, test } from 'vitest';
import { addCustomer } from '../../testing/test-customers.ts';
import { addLineApproval, addOrder, addOrderLine } from '../../testing/test-orders.ts';
import { addService } from '../../testing/test-products.ts';
import { sell, takeBack } from '../../testing/test-sales.ts';
import { addStaff } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { addVehicle } from '../../testing/test-vehicles.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const history = (vehicleId: string, limit?: number) => store.call.serviceOrders.vehicleServiceHistory(vehicleId, limit);

test('a vehicle remembers its visits, who did the work, and what came of them', async () => {
  const owner = addCustomer(store, 'Siti', { phone: '0812' });
  const vehicleId = addVehicle(store, { customerId: owner });
  const details = { vehicleId };
  const service = addService(store, 'Servis', 30_000);
  const sale = await sell(store, [[service, 2000]]);
  await takeBack(store, sale, { 0: 1000 });
  const joko = addStaff(store, 'Joko', 'PETUGAS', { deleted_at: '2026-01-01' });

  const first = addOrder(store, {
    ...{ details, customer_id: owner, status: 'PICKED_UP', sale_id: sale.saleId, received_at: '2026-03-01T02:00:00Z' },
  });
  addOrderLine(store, first, { description: 'Oli', unit_price: 3333, qty_milli: 1500, staff_user_id: joko });
  addOrderLine(store, first, { description: 'Rem', staff_user_id: joko });
  addLineApproval(store, addOrderLine(store, first, { description: 'Ban', unit_price: 200_000 }), 'DECLINED');
  addOrder(store, { details, status: 'CANCELLED', received_at: '2026-04-01T02:00:00Z' });
  addOrder(store, { details: { vehicleId: 'another' } });

  const { visits, ...totals } = await history(vehicleId);
  expect(totals).toMatchObject({ owner: { name: 'Siti' }, visitCount: 1, pickedUpCount: 1, totalPaid: 30_000 });
  expect(visits).toMatchObject([
    { status: 'CANCELLED', customerName: 'Pelanggan umum', services: '', mechanics: [], total: 0, paid: 0 },
    { id: first, total: 30_000, paid: 30_000, services: 'Oli, Rem', mechanics: ['Joko'] },
  ]);
  // Those that the list no longer shows count, too.
  expect(await history(vehicleId, 1)).toEqual({ ...totals, visits: visits.slice(0, 1) });
});

test('a vehicle that was washed here has a card, which a free wash begins anew', async () => {
  const vehicleId = addVehicle(store, {});
  const wash = addService(store, 'Cuci', 20_000);
  expect((await history(vehicleId)).washCard).toEqual({ stamps: 0, needed: 0, full: false });
  const addWash = (day: number, details: object = {}, variant_id: string | null = wash) => {
    const picked_up_at = `2026-01-0${day}`;
    const change = { kind: 'CARWASH', status: 'PICKED_UP', picked_up_at, details: { vehicleId, ...details } };
    addOrderLine(store, addOrder(store, change), { variant_id });
  };
  addWash(1);
  addWash(2, { freeWash: true });
  addWash(3);
  addWash(4, {}, null);
  addWash(5);
  expect((await history(vehicleId)).washCard).toEqual({ stamps: 2, needed: 10, full: false });
});
