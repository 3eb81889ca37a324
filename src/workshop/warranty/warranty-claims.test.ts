import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../../core/database/rows.ts';
import type { RowChange } from '../../core/schema/contract.ts';
import { warrantyOrderReport } from '../../reports/warranty-report.ts';
import { getServiceOrderRow, serviceOrderLines } from '../../service_orders/order-records.ts';
import { workshopDetails } from '../../service_orders/workshop-details.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { lineInput } from '../../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine, pickup } from '../../testing/test-orders.ts';
import { addGoods, addService } from '../../testing/test-products.ts';
import { expectRefusals, sell, type TestSale, takeBack } from '../../testing/test-sales.ts';
import { addStaff } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { addVehicle } from '../../testing/test-vehicles.ts';
import { unfinishedWorkOf } from '../mechanics.ts';
import { warrantyBlockReason } from './claimable-lines.ts';
import type { WarrantyClaim } from './create-claim.ts';

test.each<[until: [string | null, number | null], km: number | null, reason: string | null]>([
  [[null, null], null, 'Item ini tidak bergaransi'],
  [['2026-03-01', null], 9_999_999, null],
  [['2026-02-28', 5000], 1, 'Garansi sudah lewat (berlaku s.d. 28/02/2026)'],
  [[null, 5000], 5000, null],
  [[null, 5000], 5001, 'Garansi sudah lewat (berlaku s.d. 5.000 km)'],
  [[null, 5000], null, null],
])('a warranty until %j holds on 1 March at %s km, or says "%s"', ([date, limit], km, reason) => {
  const until = { warranty_until_date: date, warranty_until_km: limit };
  expect(warrantyBlockReason(until, '2026-03-01', km)).toBe(reason);
});

let store: TestStore;
let vehicleId: string;
beforeEach(() => {
  vi.setSystemTime(new Date(2026, 2, 1, 10));
  store = openWorkshop();
  vehicleId = addVehicle(store, { plate: 'B 1 A', customerId: addCustomer(store, 'Siti'), odometer: 10_000 });
});

const addDoneOrder = (change: RowChange<'service_orders'> = {}) =>
  addOrder(store, { status: 'PICKED_UP', details: { vehicleId, estimateRev: 0 }, ...change } as never);
const addWarranty = (orderId: string, description: string, change: RowChange<'service_order_lines'> = {}) =>
  addOrderLine(store, orderId, { description, warranty_until_date: '2026-03-07', ...change });

test('work under warranty comes back as an order that costs nothing', async () => {
  const order = addDoneOrder();
  const brakes = addService(store, 'Servis rem', 90_000);
  const [first, second] = [
    addWarranty(order, 'Servis rem', { variant_id: brakes, unit_price: 90_000, qty_milli: 2000 }),
    addWarranty(order, 'Las', { warranty_until_date: null, warranty_until_km: 10_500 }),
  ];
  addWarranty(order, 'Tanpa garansi', { warranty_until_date: null });
  expect(await store.call.workshop.claimableLines(vehicleId, 10_600)).toMatchObject([
    { id: first, terms: 'WO-1 · s.d. 07/03/2026', blockReason: null },
    { id: second, blockReason: 'Garansi sudah lewat (berlaku s.d. 10.500 km)' },
  ]);
  const claim = { vehicleId, lineIds: [second, first], problem: ' Bunyi lagi ', odometer: 10_500 };
  const { id, number } = await store.call.workshop.createWarrantyClaim(claim);
  expect(number).toBe('WRN-20260301-0001');
  const row = getServiceOrderRow(store.database, id);
  expect(row).toMatchObject({ kind: 'WARRANTY', status: 'RECEIVED', estimate_total: 0, track_code: null });
  expect(workshopDetails(row)).toMatchObject({ vehicleId, plate: 'B 1 A', odometer: 10_500 });
  expect(JSON.parse(String(row.details_json))).toMatchObject({ problem: 'Bunyi lagi', claimLineIds: [second, first] });
  expect(serviceOrderLines(store.database, id)).toMatchObject([
    { description: 'Las', unit_price: 0 },
    { description: 'Servis rem', variant_id: brakes, unit_price: 0, qty_milli: 2000 },
  ]);
});

test('a product comes back without its vehicle, and lists show its name', async () => {
  const { call } = store;
  const claim = { customerId: addCustomer(store, 'Budi'), problem: 'Tidak menyimpan arus' };
  await expect(call.workshop.createProductClaim(claim)).rejects.toThrow('Isi nomor seri atau nama produk yang diklaim');
  const long = { ...claim, serial: 'x'.repeat(81) };
  await expect(call.workshop.createProductClaim(long)).rejects.toThrow('Nomor seri maksimal 80 karakter');
  const mechanic = addStaff(store, 'Joko', 'PETUGAS');
  const { id } = await call.workshop.createProductClaim({ ...claim, productName: ' Aki GS ', serial: 'SN-7' });
  expect(await call.workshop.loadServiceOrder(id)).toMatchObject({
    kind: 'WARRANTY',
    details: { plate: 'Aki GS · SN-7', vehicleId: null, complaint: 'Tidak menyimpan arus' },
  });
  expect(serviceOrderLines(store.database, id)).toMatchObject([{ description: 'Aki GS', unit_price: 0 }]);
  await call.workshop.loadWorkOrder(id);
  await call.workshop.loadKeyTag(id);
  await call.workshop.loadJobCard(id);
  const assigned = { assignee_user_id: mechanic };
  updateWhere(store.database, 'service_orders', assigned, 'id = ?', [id]);
  expect(unfinishedWorkOf(store.context, mechanic)).toEqual(['(WRN-20260301-0001)']);
  await call.serviceOrders.changeServiceOrderStatus(id, 'IN_PROGRESS');
  await call.serviceOrders.changeServiceOrderStatus(id, 'READY');
  await call.serviceOrders.pickUpOrder(id, pickup(0));
  expect((await call.workshop.loadServiceOrder(id)).status).toBe('PICKED_UP');
});

test('what is sold on a claim costs and is good for as much as on any order of such a vehicle', async () => {
  const { call } = store;
  await call.workshop.setWorkshopMode('BOTH');
  await call.workshop.saveWorkshopSettings({
    warranty: { MOTOR: { days: 7, km: 500 }, CAR: { days: 30, km: 1000 } },
  });
  const car = addVehicle(store, { plate: 'B 2 A', type: 'CAR_SMALL', customerId: addCustomer(store, 'Budi') });
  const line = addWarranty(addDoneOrder({ details: { vehicleId: car } } as never), 'Rem');
  const { id } = await call.workshop.createWarrantyClaim({
    ...{ vehicleId: car, lineIds: [line], problem: 'Bunyi', odometer: 20_000 },
  });
  expect((await call.workshop.loadServiceOrder(id)).details.vehicleType).toBe('CAR_SMALL');
  const add = [lineInput({ variantId: addService(store, 'Servis AC', 200_000) })];
  const [sold] = await call.serviceOrders.changeOrderLines(id, { add });
  await call.serviceOrders.changeServiceOrderStatus(id, 'IN_PROGRESS');
  await call.serviceOrders.changeServiceOrderStatus(id, 'READY');
  await call.serviceOrders.pickUpOrder(id, pickup(200_000));
  const claimable = await call.workshop.claimableLines(car, 20_000);
  expect(claimable.map(({ description, terms }) => [description, terms])).toEqual([
    ['Servis AC', expect.stringContaining('21.000 km atau 31/03/2026')],
    ['Rem', expect.anything()],
  ]);
  const again = { vehicleId: car, lineIds: [String(sold)], problem: 'Panas', odometer: null };
  await expect(call.workshop.createWarrantyClaim(again)).resolves.toBeDefined();
});

test('who gets money back for a part gets no new one for a claim that is still open', async () => {
  const { call, database } = store;
  const battery = addService(store, 'Aki', 300_000);
  const order = addOrder(store, { status: 'READY', details: { vehicleId } });
  const [first] = [1, 2].map(() =>
    addOrderLine(store, order, { variant_id: battery, description: 'Aki', unit_price: 300_000 }),
  );
  addOrderLine(store, order, { description: 'Pasang' });
  const { sale } = await call.serviceOrders.pickUpOrder(order, pickup(650_000));
  const saleId = String(sale?.saleId);
  const claim = { vehicleId, lineIds: [String(first)], problem: 'Mati', odometer: null };
  const { id, number } = await call.workshop.createWarrantyClaim(claim);

  const [one, other, work] = database.selectAll<{ id: string }>('SELECT id FROM sale_items ORDER BY rowid');
  const refund = (item?: { id: string }) =>
    call.sales.refundSale({
      ...{ saleId, method: 'CASH', reason: 'Mati', idempotencyKey: `refund-${item?.id}` },
      items: [{ saleItemId: String(item?.id), qtyMilli: 1000, restock: false }],
    });
  await expect(call.sales.voidSale(saleId, 'Mati')).rejects.toThrow(`"Aki" sedang diklaim garansinya (${number})`);
  const known = async () => (await call.workshop.lookUpPlate('B 1 A')).known?.history.warranties;
  expect(await known()).toEqual([{ orderId: order, work: 'Aki, Pasang', until: '08/03/2026' }]);
  await refund(work);
  expect(await known()).toMatchObject([{ work: 'Aki' }]);
  await refund(one);
  await expect(refund(other)).rejects.toThrow(`"Aki" sedang diklaim garansinya (${number})`);
  await call.workshop.cancelWorkshopOrder(id, { reason: 'Uang kembali', refundMethod: null, approval: null });
  await refund(other);
});

test('of two tyres one is claimed, and the other can go back for its money', async () => {
  const { call, database } = store;
  const tyre = addGoods(store, { name: 'Ban', sellPrice: 300_000 });
  database.execute('UPDATE items SET warranty_days = 30');
  const order = addOrder(store, { status: 'READY', details: { vehicleId } });
  const tyres = { variant_id: tyre, description: 'Ban', unit_price: 300_000, qty_milli: 2000 };
  const line = addOrderLine(store, order, tyres);
  const { sale } = await call.serviceOrders.pickUpOrder(order, pickup(600_000));
  expect(await call.workshop.claimableLines(vehicleId, null)).toMatchObject([{ id: line, pieces: 2 }]);

  const claim = (qtyMilli: number) =>
    call.workshop.createWarrantyClaim({
      ...{ vehicleId, lineIds: [line], qtyMilli: { [line]: qtyMilli }, problem: 'Benjol', odometer: null },
    });
  await expect(claim(3000)).rejects.toThrow('Isi 1 sampai 2');
  const { id } = await claim(1000);
  expect(serviceOrderLines(database, id)).toMatchObject([{ qty_milli: 1000 }]);
  expect(warrantyOrderReport(database, ['2026', '2027'])).toMatchObject({ totalValue: 300_000 });

  const sold = { ...sale, itemIds: [String(database.selectOne('SELECT id FROM sale_items')?.id)] } as TestSale;
  await expect(takeBack(store, sold, { 0: 2000 })).rejects.toThrow('"Ban" sedang diklaim garansinya');
  await takeBack(store, sold, { 0: 1000 });
});

test('a product that is claimed without its vehicle keeps its sale, until the claim is over', async () => {
  const { call } = store;
  const [battery, bulb] = [addGoods(store, { name: 'Aki' }), addGoods(store, { name: 'Lampu' })];
  const sale = await sell(store, [
    [battery, 1000],
    [bulb, 1000],
  ]);
  const claim = { customerId: addCustomer(store, 'Budi'), problem: 'Mati', productName: 'Aki', variantId: battery };
  const { id, number } = await call.workshop.createProductClaim({ ...claim, saleNumber: sale.number });
  await takeBack(store, sale, { 1: 1000 });
  await expect(takeBack(store, sale, { 0: 1000 })).rejects.toThrow(`"Aki" sedang diklaim garansinya (${number})`);
  await call.workshop.cancelWorkshopOrder(id, { reason: 'Uang kembali', refundMethod: null, approval: null });
  await takeBack(store, sale, { 0: 1000 });
});

test('what keeps a claim from being taken is told, and leaves everything as it was', async () => {
  const [order, other] = [addDoneOrder({ status: 'READY' }), addDoneOrder()];
  const owed = { special_order: 1, part_owed: 1 };
  const line = addWarranty(order, 'Rem', { warranty_until_date: '2026-02-28', ...owed });
  const foreign = addWarranty(other, 'Las');
  addLineApproval(store, line, 'DECLINED');
  const claim: WarrantyClaim = { vehicleId: '?', lineIds: [], problem: ' ab ', odometer: 9_999 };
  const mend = (part: Partial<WarrantyClaim>) => () => Object.assign(claim, part);
  const set = (sql: string) => () => store.database.execute(sql);
  await expectRefusals(store, () => store.call.workshop.createWarrantyClaim(claim), [
    ['INVALID', 'Pilih item yang diklaim', mend({ lineIds: ['?', line] })],
    ['INVALID', 'Keluhan / kerusakan wajib diisi', mend({ problem: 'Bunyi' })],
    ['NOT_FOUND', 'Kendaraan tidak ditemukan', mend({ vehicleId })],
    ['NOT_FOUND', 'Item yang diklaim tidak ditemukan', mend({ lineIds: [line, foreign] })],
    ['INVALID', 'Klaim garansi hanya untuk item dari satu nota', mend({ lineIds: [line] })],
    [
      'INVALID',
      'Item ini bukan dari servis kendaraan ini yang sudah diambil',
      set("UPDATE service_orders SET status = 'PICKED_UP'"),
    ],
    ['INVALID', '"Rem" tidak ditagih di nota ini', set('DELETE FROM service_order_approvals')],
    ['INVALID', 'Rem: Part ini belum datang', set("UPDATE service_order_lines SET part_arrived_at = '2026-02-01'")],
    [
      'INVALID',
      'Rem: Garansi sudah lewat (berlaku s.d. 28/02/2026)',
      set("UPDATE service_order_lines SET warranty_until_date = '2026-03-01'"),
    ],
    [
      'INVALID',
      expect.stringContaining('KM tidak boleh lebih kecil dari KM terakhir (10.000 km)') as never,
      mend({ odometer: null }),
    ],
  ]);
  await store.call.workshop.createWarrantyClaim(claim);
  await store.call.workshop.createWarrantyClaim({ ...claim, odometer: 500, odometerReset: 'Diganti' });
});
