import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import { selectPeriodPreset } from '../core/periods.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { commissionRule, sellWorkOf } from '../testing/test-commissions.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addGoods, addProduct, addService, withVariants } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T09:00:00Z');
  store = openWorkshop();
});

const report = () => store.call.reports.buildWorkshopReport(selectPeriodPreset('today'));
const minuteOf = (time: string) => `2026-01-05T${time}:00.000Z`;

/** A vehicle that was fetched, with its sale. */
const addPickedUp = (saleId: string | null, details: object = {}, change: RowChange<'service_orders'> = {}) =>
  addOrder(store, {
    status: 'PICKED_UP',
    picked_up_at: minuteOf('08:00'),
    sale_id: saleId,
    details: { brand: 'Honda', ...details },
    ...change,
  });

function addEvents(orderId: string, events: readonly [time: string, status: string][]): void {
  for (const [time, status] of events) {
    insertRow(store.database, 'service_order_events', { id: uuidV7(), order_id: orderId, at: minuteOf(time), status });
  }
}

test('what was earned with vehicles is split into labour and parts, less what came back', async () => {
  await store.call.store.saveBusinessProfile({ taxRateBps: 1000, taxInclusive: false });
  const oil = addGoods(store, { name: 'Oli', sellPrice: 300, costPrice: 200, initialStockMilli: 9000 });
  const service = addService(store, 'Tune up', 50_000);
  const sale = await sell(store, [
    [oil, 3000],
    [service, 1000],
  ]);
  await takeBack(store, sale, { 0: 1000 });
  addPickedUp(sale.saleId);
  addPickedUp(null, { brand: ' honda ', vehicleType: 'CAR_BIG' });
  addPickedUp(null, { brand: null, vehicleType: null });
  addPickedUp(null, {}, { kind: 'WARRANTY' });
  expect(await report()).toMatchObject({
    pickedUp: 3,
    serviceRevenue: 50_000,
    partRevenue: 600,
    partCost: 400,
    topParts: [{ label: 'Oli', qtyMilli: 2000, revenue: 600, count: 1 }],
    topServices: [{ label: 'Tune up', qtyMilli: 1000, revenue: 50_000, count: 1 }],
    vehicleTypes: [
      { label: 'Lainnya', count: 1, revenue: 0 },
      { label: 'Mobil besar', count: 1, revenue: 0 },
      { label: 'Motor', count: 1, revenue: 50_600 },
    ],
    brands: [
      { label: 'Honda', count: 2, revenue: 50_600 },
      { label: 'Tanpa merek', count: 1, revenue: 0 },
    ],
    netAfterRefunds: 50_600,
  });
  await takeBack(store, sale, { 0: 2000 });
  expect(await report()).toMatchObject({ partRevenue: 0, topParts: [] });
});

test('mechanics stand with their vehicles and their time, and share what labour has brought', async () => {
  await store.call.store.saveBusinessProfile({ taxRateBps: 1100, taxInclusive: true });
  const budi = addStaff(store, 'Budi', 'PETUGAS');
  const dewi = addStaff(store, 'Dewi', 'PETUGAS');
  const oil = addGoods(store, { sellPrice: 70_000 });
  const [service, brakes] = [addService(store, 'Servis', 111_000), addService(store, 'Rem', 222_000)];
  const works: [variantId: string, staffUserId: string][] = [
    [service, budi],
    [oil, budi],
    [brakes, dewi],
  ];
  const lines = works.map(([variantId, staffUserId], key) => ({
    ...{ key: `${key}`, variantId, staffUserId, qtyMilli: 1000 },
  }));
  const sale = await sell(store, [], { lines, payments: [{ method: 'CASH', amount: 403_000 }] });
  const first = addPickedUp(sale.saleId);
  for (const staff_user_id of [budi, budi, dewi]) addOrderLine(store, first, { staff_user_id });
  addEvents(first, [
    ['02:00', 'IN_PROGRESS'],
    ['02:30', 'IN_PROGRESS'],
    ['03:15', 'READY'],
    ['04:00', 'IN_PROGRESS'],
    ['04:10', 'READY'],
    ['05:00', 'READY'],
  ]);
  const second = addPickedUp(null);
  addOrderLine(store, second, { staff_user_id: budi, unit_price: 0 });
  addEvents(second, [['05:00', 'READY']]);
  expect(await report()).toMatchObject({
    serviceRevenue: 300_000,
    mechanics: [
      { name: 'Dewi', vehicles: 1, serviceRevenue: 200_000, totalMinutes: 85, timedOrders: 1 },
      { name: 'Budi', vehicles: 2, serviceRevenue: 100_000, totalMinutes: 85, timedOrders: 2 },
    ],
  });
});

test('commissions stand beside the work, also of who has none', async () => {
  const [budi, dewi] = [addStaff(store, 'Budi', 'PETUGAS'), addStaff(store, 'Dewi', 'CASHIER')];
  const service = addService(store, 'Tune up', 50_000);
  await store.call.commissions.saveCommissionRule(null, commissionRule());
  const sale = await sellWorkOf(store, budi, service);
  addOrderLine(store, addPickedUp(sale.saleId), { staff_user_id: budi });
  await sellWorkOf(store, dewi, service, service);
  expect((await report()).mechanics).toMatchObject([
    { name: 'Budi', vehicles: 1, serviceRevenue: 50_000, commission: 5000 },
    { name: 'Dewi', vehicles: 0, serviceRevenue: 0, commission: 10_000 },
  ]);
});

test('customers who declined, claims, and parts that run low are listed', async () => {
  const budi = addStaff(store, 'Budi', 'PETUGAS');
  addGoods(store, { name: 'Busi', minStockMilli: 5000, initialStockMilli: 2000 });
  addGoods(store, { name: 'Aki', minStockMilli: 5000, initialStockMilli: 6000 });
  const sizes = [{ name: '1 L', initialStockMilli: 9000 }, { name: '4 L' }];
  addProduct(store, withVariants(sizes, { minStockMilli: 2000 }));
  const order = addOrder(store);
  const brakes = addOrderLine(store, order, { description: 'Kampas rem', staff_user_id: budi });
  addLineApproval(store, brakes, 'DECLINED', { at: minuteOf('02:00') });
  const belt = addOrderLine(store, order, { description: 'V-belt' });
  addLineApproval(store, belt, 'DECLINED', { at: minuteOf('02:00') });
  addLineApproval(store, belt, 'APPROVED', { at: minuteOf('03:00') });
  addOrder(store, { kind: 'WARRANTY', details: { claimLineIds: [brakes, belt, '?'] } });
  addOrder(store, { kind: 'WARRANTY', details: { claimLineIds: [] } });
  addOrder(store, { status: 'CANCELLED' });
  // Cancelled yesterday, and written to today.
  const at = '2026-01-04T09:00:00.000Z';
  const order_id = addOrder(store, { status: 'CANCELLED', received_at: at });
  insertRow(store.database, 'service_order_events', { id: uuidV7(), order_id, at, status: 'CANCELLED' });
  expect(await report()).toMatchObject({
    received: 1,
    cancelled: 1,
    lowStock: [
      { name: 'Busi', onHandMilli: 2000, minStockMilli: 5000 },
      { name: 'Oli mesin - 4 L', onHandMilli: 0 },
    ],
    declinedWork: [{ orderNumber: 'WO-1', plate: 'B 1234 XYZ', description: 'Kampas rem', value: 50_000 }],
    warranty: {
      claimedOrders: 1,
      totalValue: 100_000,
      perStaff: [
        { name: 'Belum ditentukan', count: 1, value: 50_000 },
        { name: 'Budi', count: 1, value: 50_000 },
      ],
    },
  });
});

test('with several outlets the orders and what was earned with them are those of this one', async () => {
  const east = addOutlet(store, 'Timur');
  addPickedUp(null);
  addPickedUp(null, {}, { location_id: east });
  await store.call.commissions.saveCommissionRule(null, commissionRule());
  const service = addService(store, 'Tune up', 50_000);
  const { saleId } = await sellWorkOf(store, addStaff(store, 'Budi', 'PETUGAS'), service, service);
  store.database.execute('UPDATE sales SET location_id = ? WHERE id = ?', [east, saleId]);
  await sellWorkOf(store, addStaff(store, 'Dewi', 'PETUGAS'), service);
  expect(await report()).toMatchObject({ pickedUp: 1, mechanics: [{ name: 'Dewi', commission: 5000 }] });
  store.database.execute("UPDATE locations SET active = 0 WHERE name = 'Timur'");
  expect((await report()).pickedUp).toBe(2);
});

test('who may not see prices of purchase sees no profit, and who has no orders no report', async () => {
  const { database } = store;
  const see = async (permissions: string[]) => {
    database.execute("UPDATE roles SET permissions_json = ? WHERE system_role = 'CASHIER'", [
      JSON.stringify(permissions),
    ]);
    workAs(store, addStaff(store, `Kasir ${permissions.length}`, 'CASHIER'));
    return report();
  };
  expect(await see(['reports.view', 'services.operate'])).toMatchObject({ partCost: null });
  await expect(see(['reports.view'])).rejects.toMatchObject({ code: 'FORBIDDEN' });
});
