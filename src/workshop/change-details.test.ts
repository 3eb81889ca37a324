import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { sumOf } from '../core/sum-of.ts';
import { getServiceOrderRow, serviceOrderLines } from '../service_orders/order-records.ts';
import type { WorkshopOrderDetails } from '../service_orders/workshop-details.ts';
import { saveWorkshopSettings } from '../store/workshop-settings.ts';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { addOrder, pickup } from '../testing/test-orders.ts';
import { addGoods, addProduct, unitId, withVariants } from '../testing/test-products.ts';
import { storedData } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { NotedDetails } from './change-details.ts';
import { validateOdometer } from './odometer.ts';

let store: TestStore;
let order: string;
beforeEach(() => {
  store = openWorkshop();
  insertRow(store.database, 'vehicles', {
    id: 'v',
    plate_key: 'B1',
    plate: 'B 1',
    odometer: 12_000,
    created_at: '',
    updated_at: '',
  });
  const kept = { estimateRev: 3, discount: { type: 'AMOUNT', value: 1 }, towTruck: true };
  order = addOrder(store, { details: { vehicleId: 'v', odometer: 12_000, bay: 'Lift 1', diagnosis: 'Busi', ...kept } });
});

const change = (details: Partial<NotedDetails>) => store.call.workshop.changeWorkshopDetails(order, details);
const details = () => JSON.parse(getServiceOrderRow(store.database, order).details_json);
const vehicle = () => store.database.selectOne('SELECT odometer, version FROM vehicles');

test('a change touches what it names, clears what it empties and keeps what others have stored', async () => {
  const before = details();
  await change({ bay: null, model: ' Beat ', plate: ' b 1234   xyz ' });
  expect(details()).toEqual({ ...before, bay: null, model: 'Beat', plate: 'B 1234 XYZ' });
  const after = storedData(store);
  await change({ model: 'Beat' });
  expect(storedData(store)).toEqual(after);
});

test('a new reading of the odometer reaches the vehicle, and one below the visit before says why', async () => {
  addOrder(store, { received_at: '2026-01-01', details: { vehicleId: 'v', odometer: 11_000 } });
  await change({ bay: 'Lift 2' });
  expect(vehicle()).toEqual({ odometer: 12_000, version: 1 });
  await change({ odometer: 12_500 });
  expect(vehicle()).toEqual({ odometer: 12_500, version: 2 });
  await expect(change({ odometer: 10 })).rejects.toMatchObject({
    code: 'INVALID',
    message: expect.stringContaining('KM terakhir (11.000 km)'),
  });
  await change({ odometer: 10, odometerReset: 'ganti' });
  expect(vehicle()).toEqual({ odometer: 10, version: 3 });
  expect(store.database.selectOne("SELECT note, after_json FROM audit_logs WHERE action = 'ODOMETER_RESET'")).toEqual({
    note: 'ganti',
    after_json: JSON.stringify({ odometer: 10, orderId: order }),
  });
  // The reason was for that reading, and for no other.
  await expect(change({ odometer: 5 })).rejects.toMatchObject({ code: 'INVALID' });
});

test('what follows from a mistyped reading is right with the right one', async () => {
  vi.setSystemTime('2026-03-01T03:00:00Z');
  saveWorkshopSettings(store.context, {
    reminder: { MOTOR: { km: 2000, months: 0 }, CAR: { km: 0, months: 0 } },
    warranty: { MOTOR: { days: 7, km: 500 }, CAR: { days: 0, km: 0 } },
  });
  const { workshop, serviceOrders } = store.call;
  const request = intake({ odometer: 120_000, lines: [lineInput({ description: 'Rem', unitPrice: 50_000 })] });
  order = request.id;
  await workshop.postVehicleIntake({ ...request, approveNow: true });
  await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
  await serviceOrders.changeServiceOrderStatus(order, 'READY');
  await change({ odometer: 12_000 });
  const { known } = await workshop.lookUpPlate('B 1234 XYZ');
  expect(known?.vehicle).toMatchObject({ odometer: 12_000, next_service_km: 14_000 });
  await serviceOrders.pickUpOrder(order, pickup(50_000));
  expect(serviceOrderLines(store.database, order)).toMatchObject([{ warranty_until_km: 12_500 }]);
});

test('a vehicle that turns out to be a car costs what cars do, and its customer is asked again', async () => {
  const { priceList, workshop } = store.call;
  const prices = { MOTOR: 35_000, CAR_SMALL: 150_000 };
  await priceList.saveServicePackage({ itemId: null, name: 'Servis kopling', prices });
  await priceList.saveServicePackage({ itemId: null, name: 'Servis rantai', prices: { MOTOR: 15_000 } });
  await workshop.setWorkshopMode('BOTH');
  const { services } = await workshop.loadLinePicker({ vehicleType: 'MOTOR', search: 'servis' });
  const picked = services.map(({ variantId }) => lineInput({ variantId }));
  const request = intake({ lines: [...picked, lineInput({ description: 'Las', unitPrice: 9_000 })], approveNow: true });
  await workshop.postVehicleIntake(request);
  await workshop.changeWorkshopDetails(request.id, { vehicleType: 'CAR_SMALL' });
  const { estimate } = await workshop.loadServiceOrder(request.id);
  expect(estimate.lines.map(({ line, decision }) => [line.description, line.unit_price, decision?.text])).toEqual([
    ['Servis kopling - Mobil kecil', 150_000, 'Menunggu keputusan'],
    ['Servis rantai', 0, 'Perlu harga'],
    ['Las', 9_000, 'Disetujui · di tempat'],
  ]);
  expect((await workshop.lookUpPlate('B 1234 XYZ')).known?.vehicle.type).toBe('CAR_SMALL');
});

test('a package for a motorcycle that turns out to be a car brings what it does for cars, and leaves the rest', async () => {
  const { priceList, workshop } = store.call;
  await workshop.setWorkshopMode('BOTH');
  const prices = [
    { name: 'Motor', sellPrice: 60_000 },
    { name: 'Mobil kecil', sellPrice: 300_000 },
  ];
  const { variantIds } = addProduct(store, withVariants(prices, { name: 'Ganti oli', itemType: 'SERVICE' }));
  const [motor, car] = variantIds as [string, string];
  const [oil, plug, filter] = [
    addGoods(store, { name: 'Oli', sellPrice: 50_000, unitId: unitId(store, 'l') }),
    addGoods(store, { name: 'Busi', sellPrice: 15_000 }),
    addGoods(store, { name: 'Filter', sellPrice: 40_000 }),
  ];
  const save = (variantId: string, ...parts: [string, number][]) =>
    priceList.savePackageParts(variantId, {
      parts: parts.map(([id, qtyMilli]) => ({ variantId: id, qtyMilli })),
      isFixedPrice: true,
    });
  await save(motor, [oil, 800], [plug, 1000]);
  await save(car, [oil, 4000], [filter, 1000]);
  const picked = (await workshop.expandServicePackage(motor)).map(({ line }) => line);
  const request = intake({ lines: [...picked, lineInput({ variantId: plug })], approveNow: true });
  await workshop.postVehicleIntake(request);
  workAs(store, addStaff(store, 'Sari', 'CASHIER'));
  await workshop.changeWorkshopDetails(request.id, { vehicleType: 'CAR_SMALL' });
  const linesNow = async () =>
    (await workshop.loadServiceOrder(request.id)).estimate.lines.map(({ line, decision }) => [
      line.description,
      line.qty_milli,
      line.unit_price,
      decision?.text,
    ]);
  expect(await linesNow()).toEqual([
    ['Ganti oli - Mobil kecil', 1000, 60_000, 'Menunggu keputusan'],
    ['Oli', 4000, 50_000, 'Menunggu keputusan'],
    ['Busi', 1000, 15_000, 'Disetujui · di tempat'],
    ['Filter', 1000, 40_000, 'Menunggu keputusan'],
  ]);
  // Who brings their own oil does so for a motorcycle, too.
  const { estimate } = await workshop.loadServiceOrder(request.id);
  const ownOil = String(estimate.lines[1]?.line.id);
  await workshop.recordLineDecisions(request.id, [{ lineId: ownOil, decision: 'DECLINED' }], 'PHONE', {
    reason: 'bawa',
  });
  await workshop.changeWorkshopDetails(request.id, { vehicleType: 'MOTOR' });
  expect(await linesNow()).toEqual([
    ['Ganti oli - Motor', 1000, 5_000, 'Menunggu keputusan'],
    ['Oli', 4000, 50_000, 'Ditolak · telepon'],
    ['Busi', 1000, 15_000, 'Disetujui · di tempat'],
    ['Busi', 1000, 15_000, 'Menunggu keputusan'],
  ]);
});

test.each([
  { packages: 1, shared: [0, 0], litres: 4 },
  { packages: 2, shared: [0, 0], litres: 8 },
  { packages: 2, shared: [0, 1, 0], litres: 8 },
])('$packages packages, split at $shared, bring a car $litres litres', async ({ packages, shared, litres }) => {
  const { priceList, workshop } = store.call;
  await workshop.setWorkshopMode('BOTH');
  const prices = [{ name: 'Motor' }, { name: 'Mobil kecil' }];
  const { variantIds } = addProduct(store, withVariants(prices, { name: 'Ganti oli', itemType: 'SERVICE' }));
  const [motor, car] = variantIds as [string, string];
  const oil = addGoods(store, { name: 'Oli' });
  await priceList.savePackageParts(motor, { parts: [{ variantId: oil, qtyMilli: 1000 }] });
  await priceList.savePackageParts(car, { parts: [{ variantId: oil, qtyMilli: 4000 }] });
  const picked = (await workshop.expandServicePackage(motor)).map(({ line }) => ({ ...line, unitPrice: 9_000 }));
  const id = await workshop.postVehicleIntake(intake({ lines: Array(packages).fill(picked).flat() }));
  const linesOf = (variantId: string) =>
    serviceOrderLines(store.database, id).filter(({ variant_id }) => variant_id === variantId);
  for (const place of shared) await workshop.splitLine(id, String(linesOf(motor)[place]?.id), null);
  await workshop.changeWorkshopDetails(id, { vehicleType: 'CAR_SMALL' });
  expect(sumOf(linesOf(oil).map(({ qty_milli }) => qty_milli))).toBe(litres * 1000);
});

test('a customer can be promised another time, but none before the vehicle came', async () => {
  const { received_at } = getServiceOrderRow(store.database, order);
  await store.call.workshop.changeWorkshopDetails(order, { promisedAt: '2999-01-01T00:00:00.000Z' });
  expect(getServiceOrderRow(store.database, order)).toMatchObject({ promised_at: '2999-01-01T00:00:00.000Z' });
  await expect(
    store.call.workshop.changeWorkshopDetails(order, { promisedAt: `1999${received_at.slice(4)}` }),
  ).rejects.toMatchObject({ field: 'promisedAt' });
});

test.each<[Partial<WorkshopOrderDetails>, string]>([
  [{ plate: ' ' }, 'Nomor polisi / ID unit wajib diisi'],
  [{ plate: 'x'.repeat(21) }, 'Nomor polisi / ID unit maksimal 20 karakter'],
  [{ vehicleType: 'TRUCK' }, 'Jenis kendaraan tidak valid'],
  [{ color: 'x'.repeat(41), complaint: ' ab ' }, 'Keluhan wajib diisi'],
  [{ color: 'x'.repeat(41), year: 1899 }, 'Tahun tidak valid'],
  [{ color: 'x'.repeat(41) }, 'Warna maksimal 40 karakter'],
  [{ odometer: 10_000_000 }, 'KM tidak valid'],
])('%o is refused: %s', async (wrong, message) => {
  const before = storedData(store);
  await expect(change(wrong)).rejects.toMatchObject({ code: 'INVALID', message });
  expect(storedData(store)).toEqual(before);
});

test('only a workshop notes such details', async () => {
  updateWhere(store.database, 'service_orders', { kind: 'LAUNDRY' }, 'id = ?', [order]);
  await expect(change({ bay: null })).rejects.toMatchObject({ message: 'Detail order tidak sesuai jenis order' });
});

test.each([
  [{ km: null }, null],
  [{ km: null, isRequired: true }, 'KM saat masuk wajib diisi'],
  [{ km: -1 }, 'KM harus angka bulat 0 atau lebih'],
  [{ km: 9_999_999 }, null],
  [{ km: 10_000_000 }, 'KM terlalu besar (maks. 9.999.999)'],
  [{ km: 500, last: 500 }, null],
  [
    { km: 499, last: 1500 },
    'KM tidak boleh lebih kecil dari KM terakhir (1.500 km). Centang "Odometer diganti/rusak" bila memang begitu.',
  ],
  [{ km: 499, last: 500, isReset: true, reason: ' ab ' }, 'Tulis alasan odometer diganti/rusak'],
  [{ km: 499, last: 500, isReset: true, reason: 'ganti' }, null],
])('an odometer at %o: %s', (reading, problem) => {
  expect(validateOdometer(reading)).toBe(problem);
});
