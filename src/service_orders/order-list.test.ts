import { beforeEach, expect, test, vi } from 'vitest';
import { runWithoutForeignKeys } from '../core/database/transaction.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addLineApproval, addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { withoutTextIndex } from '../testing/without-text-index.ts';
import { orderTexts } from './order-indexes.ts';
import { listServiceOrders, loadOrderList } from './order-list.ts';
import type { OrderListFilter } from './order-list-filters.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
});

const [yesterday, tomorrow] = ['2026-01-04T03:00:00.000Z', '2026-01-06T03:00:00.000Z'];
const numbers = (filter: OrderListFilter, search = '') =>
  listServiceOrders(store.context, { filter, search, limit: 100 }).map(({ number }) => number);

test('each tab lists its orders, what is promised first before what is promised to nobody', () => {
  const add = (number: string, status: string, promised_at: string | null, kind = 'WORKSHOP') =>
    addOrder(store, { number, status, promised_at, kind });
  add('free', 'RECEIVED', null);
  add('tomorrow', 'WAITING_PARTS', tomorrow);
  add('late claim', 'IN_PROGRESS', yesterday, 'WARRANTY');
  add('late customer', 'READY', yesterday);
  add('gone', 'PICKED_UP', yesterday);
  add('given up', 'CANCELLED', yesterday);
  add('laundry', 'RECEIVED', null, 'LAUNDRY');
  expect({
    open: numbers('open'),
    ready: numbers('ready'),
    overdue: numbers('overdue'),
    done: numbers('done'),
    all: numbers('all').length,
  }).toEqual({
    open: ['late claim', 'tomorrow', 'free'],
    ready: ['late customer'],
    overdue: ['late claim'],
    done: ['gone', 'given up'],
    all: 6,
  });
  const { counts } = loadOrderList(store.context, { filter: 'done', search: 'gone', limit: 100 });
  expect(counts).toEqual({ open: 3, ready: 1, overdue: 1 });
});

test('an order is found by its number, its vehicle and its customer, also at the other outlets of who searches', async () => {
  const phone = '+62812 3456';
  const customer = addCustomer(store, 'Siti Aminah', { phone });
  const queueNo = 'H1-07';
  addOrder(store, { number: 'WO-77', customer_id: customer, details: { plate: 'D 5678 ABC', model: 'Beat', queueNo } });
  const product = { plate: null, complaint: undefined, problem: 'Rem blong', productName: 'Aki GS', serial: 'SN-9' };
  addOrder(store, { number: 'WRN-1', kind: 'WARRANTY', status: 'PICKED_UP', details: { ...product, queueNo } });
  const [far, forbidden] = [addOutlet(store, 'Cimahi'), addOutlet(store, 'Bogor')];
  addOrder(store, { number: 'far', location_id: far });
  addOrder(store, { number: 'forbidden', location_id: forbidden });
  const here = store.database.selectOne<{ id: string }>('SELECT id FROM locations WHERE is_default = 1')?.id;
  const allowed = { location_ids_json: JSON.stringify([here, far]) };
  workAs(store, addStaff(store, 'Budi', 'CASHIER', allowed));
  const search = async () => ({
    'no search': numbers('all'),
    number: numbers('all', 'wo-77'),
    plate: numbers('all', '5678'),
    'plate without blanks': numbers('all', 'd5678ab'),
    vehicle: numbers('all', ' beat '),
    customer: numbers('all', 'aminah'),
    'plate with hyphens': numbers('all', 'D-5678-ABC'),
    phone: numbers('all', '62812 3'),
    'phone as it is dialled': numbers('all', '0812-3456'),
    problem: numbers('all', 'rem b'),
    product: numbers('all', 'aki gs'),
    'serial number': numbers('all', 'sn-9'),
    'number in the queue': numbers('all', 'h1-07'),
    'part of it': numbers('all', 'h1-0'),
    outlets: numbers('all', 'B 1234'),
  });
  const found = {
    'no search': ['WRN-1', 'WO-77'],
    number: ['WO-77'],
    plate: ['WO-77'],
    'plate without blanks': ['WO-77'],
    vehicle: ['WO-77'],
    customer: ['WO-77'],
    'plate with hyphens': ['WO-77'],
    phone: ['WO-77'],
    'phone as it is dialled': ['WO-77'],
    problem: ['WRN-1'],
    product: ['WRN-1'],
    'serial number': ['WRN-1'],
    'number in the queue': ['WO-77'],
    'part of it': [],
    outlets: ['far'],
  };
  expect(await search()).toEqual(found);
  expect(await withoutTextIndex(store.database, orderTexts, search)).toEqual(found);
  store.database.execute("UPDATE customers SET name = 'Rina' WHERE name LIKE 'Siti%'");
  expect([numbers('all', 'aminah'), numbers('all', 'rina')]).toEqual([[], ['WO-77']]);
});

test('an order says what is wrong, and hides the phone from who may not see it', async () => {
  const customer_id = addCustomer(store, 'Siti', { phone: '081234567890' });
  addOrder(store, { customer_id, kind: 'WARRANTY', details: { complaint: undefined, problem: 'Bocor lagi' } });
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  expect(listServiceOrders(store.context, { filter: 'all', limit: 1 })).toMatchObject([
    { customerPhone: '0812•••••890', details: { complaint: 'Bocor lagi', plate: 'B 1234 XYZ' } },
  ]);
});

test('an order costs in the list what its own page says, and nothing for who takes no money', async () => {
  await store.call.store.saveBusinessProfile({ taxRateBps: 1100, taxInclusive: false });
  const asked = addOrder(store, { number: '1' });
  addLineApproval(store, addOrderLine(store, asked, { unit_price: 5000 }), 'DECLINED');
  addLineApproval(store, addOrderLine(store, asked, { unit_price: 30_000 }), 'APPROVED');
  addOrderLine(store, asked, { unit_price: 70_000 });
  const paid = addOrder(store, { number: '2', status: 'READY' });
  addOrderLine(store, paid, { unit_price: 50_000 });
  await store.call.serviceOrders.pickUpOrder(paid, pickup(55_500));
  // What was paid stays, whatever the tax is by now.
  await store.call.store.saveBusinessProfile({ taxRateBps: 0 });
  addOrder(store, { number: '3' });
  const totals = async () =>
    (await store.call.serviceOrders.loadOrderList({ filter: 'all', limit: 5 })).orders.map(({ total }) => total);
  expect(await totals()).toEqual([0, 55_500, 100_000]);
  for (const [index, id] of [paid, asked].entries()) {
    const { estimate } = await store.call.workshop.loadServiceOrder(id);
    expect(estimate.totals?.total).toBe((await totals())[index + 1]);
  }
  // The goods of one order are still on their way from another phone.
  const early = addOrder(store, { number: '4' });
  runWithoutForeignKeys(store.database, () => void addOrderLine(store, early, { variant_id: 'coming' }));
  expect(await totals()).toEqual([null, 0, 55_500, 100_000]);
  await expect(store.call.workshop.loadServiceOrder(early)).rejects.toMatchObject({ code: 'DATA_INCOMPLETE' });
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  expect(await totals()).toEqual([null, null, null, null]);
});
