import { beforeEach, expect, test, vi } from 'vitest';
import { addCustomer } from '../testing/test-customers.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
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
  return () => vi.useRealTimers();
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
  const phone = '0812 3456';
  const customer = addCustomer(store, 'Siti Aminah', { phone });
  addOrder(store, { number: 'WO-77', customer_id: customer, details: { plate: 'D 5678 ABC', model: 'Beat' } });
  addOrder(store, {
    number: 'WRN-1',
    kind: 'WARRANTY',
    details: { plate: 'F 1 A', complaint: undefined, problem: 'Rem blong' },
  });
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
    phone: numbers('all', '0812 3'),
    problem: numbers('all', 'rem b'),
    outlets: numbers('all', 'B 1234'),
  });
  const found = {
    'no search': ['WRN-1', 'WO-77'],
    number: ['WO-77'],
    plate: ['WO-77'],
    'plate without blanks': ['WO-77'],
    vehicle: ['WO-77'],
    customer: ['WO-77'],
    phone: ['WO-77'],
    problem: ['WRN-1'],
    outlets: ['far'],
  };
  expect(await search()).toEqual(found);
  expect(await withoutTextIndex(store.database, orderTexts, search)).toEqual(found);
  store.database.execute("UPDATE customers SET name = 'Rina' WHERE name LIKE 'Siti%'");
  expect([numbers('all', 'aminah'), numbers('all', 'rina')]).toEqual([[], ['WO-77']]);
});

test('a card says what the order costs and what is wrong, and hides the phone from who may not see it', () => {
  const customer_id = addCustomer(store, 'Siti', { phone: '081234567890' });
  const id = addOrder(store, {
    customer_id,
    kind: 'WARRANTY',
    details: { complaint: undefined, problem: 'Bocor lagi' },
  });
  addOrderLine(store, id, { unit_price: 1001, qty_milli: 500 });
  addOrderLine(store, id, { unit_price: 1001, qty_milli: 500 });
  addLineApproval(store, addOrderLine(store, id, { unit_price: 5000 }), 'DECLINED');
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  expect(listServiceOrders(store.context, { filter: 'all', limit: 1 })).toMatchObject([
    { total: 1002, customerPhone: '0812•••••890', details: { complaint: 'Bocor lagi', plate: 'B 1234 XYZ' } },
  ]);
});
