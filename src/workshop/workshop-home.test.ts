import { beforeEach, expect, test, vi } from 'vitest';
import { currentLocationId } from '../core/location.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';
import { daysAgo, nowIso } from '../core/time.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addLineApproval, addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { boardCards, overdueCardCount } from './workshop-board.ts';

let store: TestStore;
beforeEach(() => {
  // One in the morning in Jakarta.
  vi.setSystemTime('2026-01-04T18:00:00Z');
  store = openWorkshop();
});

const home = () => store.call.workshop.loadWorkshopHome();

test("today's vehicles are those of this outlet since midnight, whatever has become of them but a cancellation", async () => {
  const add = (received_at: string, change = {}) => addOrder(store, { received_at, ...change });
  add('2026-01-04T16:59:59.999Z');
  add('2026-01-04T17:00:00.000Z');
  add('2026-01-04T17:30:00.000Z', { status: 'PICKED_UP' });
  add('2026-01-04T17:30:00.000Z', { status: 'CANCELLED' });
  add('2026-01-04T17:30:00.000Z', { location_id: addOutlet(store, 'Cimahi') });
  expect(await home()).toMatchObject({ today: { receivedToday: 2 }, jobs: { all: 2, queued: 2 } });
});

test('its counters are those of the board', async () => {
  const add = (status: string, change = {}) => addOrder(store, { status, ...change });
  const asked = add('ESTIMATE', { promised_at: '2026-01-04T17:59:00.000Z' });
  addOrderLine(store, asked);
  addLineApproval(store, addOrderLine(store, asked), 'APPROVED');
  addLineApproval(store, addOrderLine(store, add('APPROVED')), 'APPROVED');
  addLineApproval(store, addOrderLine(store, add('RECEIVED')), 'DECLINED');
  const changed = addOrderLine(store, add('IN_PROGRESS', { promised_at: '2026-01-04T18:01:00.000Z' }));
  addLineApproval(store, changed, 'APPROVED');
  store.database.execute('UPDATE service_order_approvals SET deleted_at = at WHERE line_id = ?', [changed]);
  const unpriced = add('WAITING_PARTS');
  addOrderLine(store, unpriced, { needs_price: true });
  addOrderLine(store, unpriced, { unit_price: 0 });
  addOrderLine(store, add('IN_PROGRESS', { kind: 'WARRANTY' }));
  add('READY', { promised_at: '2026-01-01T00:00:00.000Z' });
  add('PICKED_UP');
  const board = await store.call.workshop.loadWorkshopBoard();
  const { jobs } = await home();
  expect(jobs).toEqual({
    all: boardCards(board).length,
    queued: board.queued.length,
    inProgress: board.inProgress.length,
    awaitingApproval: boardCards(board).filter(({ awaitingApprovalCount }) => awaitingApprovalCount > 0).length,
    waitingForParts: board.waitingForParts.length,
    ready: board.ready.length,
    overdue: overdueCardCount(board),
  });
  expect(jobs).toMatchObject({ all: 7, awaitingApproval: 2, overdue: 1 });
});

test('the turnover beside them says when it is that of all outlets', async () => {
  expect((await home()).today).toMatchObject({ isOfAllOutlets: false });
  const east = addOutlet(store, 'Cimahi');
  expect((await home()).today).toMatchObject({ isOfAllOutlets: true });
  workAs(store, addStaff(store, 'Budi', 'ADMIN', { location_ids_json: JSON.stringify([east]) }));
  expect((await home()).today).toMatchObject({ isOfAllOutlets: false });
});

test('the turnover says until when it knows of other phones, once they have been silent for a while', async () => {
  const devices = new SyncedDevices();
  const heardAt = async (phone: Device) =>
    (await devices.on(phone, ({ call }) => call.workshop.loadWorkshopHome()))?.today?.othersHeardAt;
  const days = (count: number) => {
    devices.time += count * 86_400_000;
  };
  const till = await devices.begin();
  await devices.on(till, (shop) => addGoods(shop, {}));
  await devices.sync(till);
  days(1);
  expect(await heardAt(till)).toBeNull();

  const owner = await devices.join();
  expect(await heardAt(owner)).toBeNull();
  const { lastPullAt } = loadSyncSettings(owner.store.database);
  days(60);
  expect(await heardAt(owner)).toBe(lastPullAt);
  await devices.sync(owner);
  expect(await heardAt(owner)).toBeNull();
});

test('parts are announced once all that were ordered for a vehicle are here', async () => {
  const waiting = (number: string, ...arrived: (string | null)[]) => {
    const id = addOrder(store, { number, status: 'WAITING_PARTS' });
    return arrived.map((part_arrived_at) => addOrderLine(store, id, { special_order: true, part_arrived_at }));
  };
  const arrived = '2026-01-04T17:30:00.000Z';
  waiting('complete', arrived, arrived);
  waiting('one missing', arrived, null);
  const [, missing] = waiting('missing part declined', arrived, null);
  addLineApproval(store, String(missing), 'DECLINED');
  const [never] = waiting('all declined', null);
  addLineApproval(store, String(never), 'DECLINED');
  addOrderLine(store, addOrder(store, { number: 'from stock', status: 'WAITING_PARTS' }));
  // Nobody with an earlier version had to say that the customer was told.
  const fetched = addOrder(store, { status: 'PICKED_UP', picked_up_at: arrived, details: { untold: true } });
  addOrderLine(store, fetched, { special_order: true, part_owed: true, part_arrived_at: arrived });
  const { arrivedParts } = await home();
  expect(arrivedParts.map(({ number }) => number)).toEqual(['complete', 'missing part declined']);
});

test('who takes money hears for two days what was done on a vehicle before its phone knew that it was fetched', async () => {
  const plug = addGoods(store, { name: 'Busi', sellPrice: 40_000, initialStockMilli: 9000 });
  const busi = { variant_id: plug, description: 'Busi', unit_price: 40_000 };
  const fetched = async (number: string) => {
    const order = addOrder(store, { number, status: 'READY' });
    const [lineId] = [addOrderLine(store, order, busi), addOrderLine(store, order, { unit_price: 20_000 })];
    const discount = { discount: { type: 'AMOUNT', value: 10_000 }, reason: 'Langganan' } as const;
    const { sale } = await store.call.serviceOrders.pickUpOrder(order, pickup(50_000, { discount }));
    return { order, lineId, saleId: String(sale?.saleId) };
  };
  const late = await fetched('WO-7');
  addOrderLine(store, late.order, busi);
  addOrderLine(store, late.order, { description: 'Cek rem', unit_price: 0 });
  const more = await fetched('WO-8');
  store.database.execute('UPDATE service_order_lines SET qty_milli = 3000 WHERE id = ?', [more.lineId]);
  const noted = await fetched('WO-9');
  addLineApproval(store, noted.lineId, 'APPROVED');
  addOrderLine(store, noted.order, busi);
  const finding = { description: 'Ban tipis', unit_price: 0, needs_price: true };
  addOrderLine(store, noted.order, finding);
  const declined = await fetched('declined');
  for (const line of [busi, finding]) addLineApproval(store, addOrderLine(store, declined.order, line), 'DECLINED');
  // What is found on a claim needs no price before the vehicle is fetched.
  const claim = addOrder(store, { kind: 'WARRANTY', number: 'claim', status: 'READY' });
  addOrderLine(store, claim, finding);
  await store.call.serviceOrders.pickUpOrder(claim, pickup(0));
  const dearer = await fetched('other price');
  store.database.execute('UPDATE service_order_lines SET unit_price = 50000 WHERE id = ?', [dearer.lineId]);
  const sale_id = 'not here yet';
  const paid = addOrder(store, { number: 'sale to come', status: 'PICKED_UP', picked_up_at: nowIso(), sale_id });
  addOrderLine(store, paid, busi);

  const unbilled = async () => (await home()).unbilled;
  const owner = store.context.session.userId;
  expect(await unbilled()).toEqual([
    { id: late.order, number: 'WO-7', plate: 'B 1234 XYZ', names: ['Busi'], amount: 40_000 },
    { id: more.order, number: 'WO-8', plate: 'B 1234 XYZ', names: ['Busi'], amount: 80_000 },
    { id: noted.order, number: 'WO-9', plate: 'B 1234 XYZ', names: ['Busi', 'Ban tipis'], amount: 40_000 },
  ]);
  workAs(store, addStaff(store, 'Joko', 'PETUGAS'));
  expect(await unbilled()).toEqual([]);
  workAs(store, owner);
  vi.setSystemTime(daysAgo(-2));
  expect(await unbilled()).toEqual([]);
});

test.each([
  ['OWNER', { sees: ['today', 'jobs'] }],
  ['SUPERVISOR', { sees: ['jobs'] }],
  ['GUDANG', { sees: [] }],
] as const)('%s sees what belongs to the role', async (role, { sees }) => {
  addOrder(store);
  workAs(store, addStaff(store, 'Budi', role));
  const { today, jobs } = await home();
  expect(Object.entries({ today, jobs }).flatMap(([name, value]) => (value ? [name] : []))).toEqual(sees);
});

test('who may answer hears which sales wait for them, from whatever day, until they have', async () => {
  const { call, database } = store;
  const goods = addGoods(store, { sellPrice: 50_000 });
  const owner = store.context.session.userId;
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));
  const sale = await sell(store, [[goods, 1000]], { payments: [{ method: 'TRANSFER', amount: 50_000 }] });
  await call.sales.requestSaleVoid(sale.saleId, 'Salah barang');
  expect((await home()).sales).toEqual({ voidRequests: [], toCheckCount: 0 });

  vi.setSystemTime('2026-02-04T18:00:00Z');
  const managerOf = (locationId: string) =>
    addStaff(store, locationId, 'MANAGER', { location_ids_json: JSON.stringify([locationId]) });
  workAs(store, managerOf(addOutlet(store, 'Timur')));
  expect((await home()).sales).toEqual({ voidRequests: [], toCheckCount: 0 });
  const request = { id: sale.saleId, number: sale.number, requestedBy: 'Dewi' };
  for (const userId of [managerOf(currentLocationId(database)), owner]) {
    workAs(store, userId);
    expect((await home()).sales).toEqual({ voidRequests: [request], toCheckCount: 1 });
  }
  for (const period of ['MONEY', 'ANSWER'] as const) {
    const { transactions } = await call.sales.loadTransactions({ period, search: '', branch: 'ALL', limit: 10 });
    expect(transactions.map(({ id }) => id)).toEqual([sale.saleId]);
  }

  await call.sales.declineSaleVoid(sale.saleId);
  const payment = database.selectOne<{ id: string }>('SELECT id FROM payments');
  await call.sales.markPaymentReceived(String(payment?.id));
  expect((await home()).sales).toEqual({ voidRequests: [], toCheckCount: 0 });
});
