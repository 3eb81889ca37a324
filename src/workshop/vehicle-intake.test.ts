import { beforeEach, expect, test, vi } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { updateWhere } from '../core/database/rows.ts';
import { clearManagedOutlet, manageOutlet } from '../core/location.ts';
import { customerCreditBalance } from '../customers/store-credit.ts';
import { standingAnswers } from '../service_orders/line-approvals.ts';
import { getServiceOrderRow, serviceOrderLines } from '../service_orders/order-records.ts';
import { findVehicleByPlate } from '../service_orders/vehicles/vehicle-records.ts';
import { workshopDetails } from '../service_orders/workshop-details.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { syncAs } from '../testing/test-outlets.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { storedData } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';
import { emptyIntake, intakeFromForm } from './intake-form.ts';
import { nextQueueNumber } from './queue.ts';
import type { VehicleIntakeRequest } from './vehicle-intake.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T02:00:00Z');
  store = openWorkshop();
});

/** Takes a vehicle in and gives its order. */
async function takeIn(change: Partial<VehicleIntakeRequest> = {}) {
  const request = intake(change);
  await store.call.workshop.postVehicleIntake(request);
  return getServiceOrderRow(store.database, request.id);
}
const vehicle = (plate = 'B 1234 XYZ') => findVehicleByPlate(store.database, plate);
const customerOf = (id: string) => store.database.selectOne('SELECT name, phone FROM customers WHERE id = ?', [id]);

test("a regular's vehicle comes in with its work, its customer's money and their word", async () => {
  const owner = addCustomer(store, 'Siti');
  const id = addVehicle(store, { customerId: owner, odometer: 11_000, note: 'Spion retak' });
  const [service, oil] = [
    addService(store, 'Servis ringan', 50_000),
    addGoods(store, { name: 'Oli', sellPrice: 45_000 }),
  ];
  const order = await takeIn({
    lines: [lineInput({ variantId: service }), lineInput({ variantId: oil, qtyMilli: 800 })],
    deposit: { amount: 20_000, method: 'CASH' },
    approveNow: true,
    note: ' Ditunggu ',
  });

  expect(order).toMatchObject({
    ...{ number: 'WO-20260105-0001', kind: 'WORKSHOP', customer_id: owner, status: 'APPROVED', note: 'Ditunggu' },
    ...{ estimate_total: 86_000, deposit_amount: 20_000, track_code: expect.stringMatching(/^.{8}$/) },
  });
  expect(workshopDetails(order)).toMatchObject({ vehicleId: id, plate: 'B 1234 XYZ', queueNo: '01', odometer: 12_000 });
  expect(vehicle()).toMatchObject({ odometer: 12_000, note: 'Spion retak', customer_id: owner });
  expect(serviceOrderLines(store.database, order.id).map(({ description }) => description)).toEqual([
    'Servis ringan',
    'Oli',
  ]);
  expect(standingAnswers(store.database, order.id)).toHaveLength(2);
  expect(customerCreditBalance(store.database, owner)).toBe(20_000);
  expect(accountBalance(store.database, accountForPaymentMethod(store.database, 'CASH'))).toBe(20_000);
});

test('nobody agrees to what has no price yet', async () => {
  const lines = [lineInput({ description: 'Spooring', needsPrice: true })];
  expect(await takeIn({ lines, approveNow: true })).toMatchObject({ status: 'RECEIVED' });
});

test('the shortest complaint that the check-in offers is one, in the form and when it is saved', async () => {
  const form = { ...emptyIntake('order', 'MOTOR', true), plate: 'B 1', odometer: '12.500', complaint: 'AC' };
  const order = await takeIn(intakeFromForm(form, { known: null, mode: 'MOTOR', mayTakeMoney: true }));
  expect(workshopDetails(order).complaint).toBe('AC');
});

test('what is sent twice comes in once', async () => {
  const request = intake({ ownerName: 'Budi', deposit: { amount: 20_000, method: 'TRANSFER' } });
  await store.call.workshop.postVehicleIntake(request);
  const after = storedData(store);
  await store.call.workshop.postVehicleIntake(request);
  expect(storedData(store)).toEqual(after);
});

test('a form that comes back after it was saved takes the next vehicle in, once', async () => {
  const { postVehicleIntake } = store.call.workshop;
  const saved = intake({ plate: 'B 1 A' });
  await postVehicleIntake(saved);
  const next = { ...saved, plate: 'B 2 B' };
  const orderId = await postVehicleIntake(next);
  expect(await postVehicleIntake(next)).toBe(orderId);
  expect(workshopDetails(getServiceOrderRow(store.database, orderId)).plate).toBe('B 2 B');
  expect(store.database.selectAll('SELECT id FROM service_orders')).toHaveLength(2);
});

test('the order goes to whom the front desk names, and the vehicle with it', async () => {
  const siti = addCustomer(store, 'Siti', { phone: '0812-3456-789' });
  const named = async (change: Partial<VehicleIntakeRequest>) => {
    const order = await takeIn(change);
    return [order.customer_id, vehicle()?.customer_id];
  };
  const walkIn = 'customer-walk-in';
  expect(await named({})).toEqual([walkIn, null]);
  expect(await named({ ownerName: 'Siti A.', ownerPhone: '+62 812 3456 789' })).toEqual([siti, siti]);
  expect(await named({})).toEqual([siti, siti]);
  const [budi] = await named({ ownerName: ' Budi ', ownerPhone: '0857 111 222' });
  expect(customerOf(String(budi))).toEqual({ name: 'Budi', phone: '0857 111 222' });
  expect(await named({ customerId: siti, ownerName: 'Joko' })).toEqual([siti, siti]);
});

test('a vehicle comes in although its owner was deleted', async () => {
  const owner = addCustomer(store, 'Siti');
  addVehicle(store, { customerId: owner });
  updateWhere(store.database, 'customers', { deleted_at: '2026-01-01' }, 'id = ?', [owner]);
  expect((await takeIn()).customer_id).toBe('customer-walk-in');
  expect(vehicle()).toMatchObject({ customer_id: null });
});

test.each<[string, Partial<VehicleIntakeRequest>, string]>([
  ['no plate', { plate: ' ' }, 'Nomor plat wajib diisi'],
  ['a plate too long for the order', { plate: 'A1B2C3D4E5F' }, 'Nomor polisi / ID unit maksimal 20 karakter'],
  ['no kind', { type: '' }, 'Pilih jenis kendaraan'],
  ['no odometer', { odometer: null }, 'KM saat masuk wajib diisi'],
  ['an odometer that runs back', { odometer: 10 }, 'KM terakhir (11.000 km)'],
  ['a phone of nobody', { ownerPhone: '0899 000 111' }, 'Isi nama pemilik untuk nomor HP ini'],
  ['no complaint', { complaint: 'ab' }, 'Keluhan wajib diisi'],
  ['a promise in the past', { promisedAt: '2026-01-05T01:59:00.000Z' }, 'Tanggal janji selesai tidak boleh sebelum'],
  ['a stamp card that is off', { freeService: true }, 'belum penuh (kartu cap tidak aktif)'],
  ['a service of nowhere', { lines: [lineInput({ variantId: 'gone' })] }, 'tidak ditemukan di katalog'],
  [
    'a deposit from the balance',
    { deposit: { amount: 1, method: 'STORE_CREDIT' } },
    'tidak dapat dibayar dengan saldo',
  ],
])('an intake with %s leaves nothing behind', async (_, change, message) => {
  addVehicle(store, { odometer: 11_000 });
  const before = storedData(store);
  const owner = { ownerName: change.ownerPhone ? null : 'Budi' };
  await expect(takeIn({ ...owner, ...change })).rejects.toThrow(message);
  expect(storedData(store)).toEqual(before);
});

test('motorcycles wait in a queue that begins anew every day, at every outlet and on every device', async () => {
  const queueNo = async (change: Partial<VehicleIntakeRequest> = {}) => workshopDetails(await takeIn(change)).queueNo;
  expect([await queueNo(), await queueNo({ type: 'CAR_SMALL' }), await queueNo({ type: 'OTHER' })]).toEqual([
    '01',
    null,
    '02',
  ]);
  syncAs(store, 'H2');
  expect(await queueNo()).toBe('H2-03');
  manageOutlet(store.database, addOutlet(store, 'Cimahi'));
  expect(await queueNo()).toBe('H2-01');
  clearManagedOutlet(store.database);
  vi.setSystemTime('2026-01-05T17:00:00Z');
  expect(await queueNo()).toBe('H2-01');

  // A car wash has a queue of its own.
  expect(nextQueueNumber(store.database, 'CARWASH')).toBe('H2-01');
  expect(() => nextQueueNumber(store.database, 'LAUNDRY')).toThrow('Jenis order ini tidak memakai antrean');
});

test('mechanics take vehicles in, but no money and no word of a customer', async () => {
  workAs(store, addStaff(store, 'Joko', 'PETUGAS'));
  await takeIn({ lines: [lineInput({ description: 'Rem' })] });
  await expect(takeIn({ approveNow: true })).rejects.toMatchObject({ code: 'FORBIDDEN' });
  await expect(takeIn({ deposit: { amount: 1, method: 'CASH' } })).rejects.toMatchObject({ code: 'FORBIDDEN' });
  await expect(takeIn({ ownerName: 'Budi' })).rejects.toMatchObject({ code: 'FORBIDDEN' });
});
