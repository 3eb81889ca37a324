import { beforeEach, expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { writeSetting } from '../core/settings.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { syncAs } from '../testing/test-outlets.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { setWorkshopMode } from './workshop-mode.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const roadOf = async (order: string) => (await store.call.workshop.loadServiceOrder(order)).road;

test.each<[change: RowChange<'service_orders'>, steps: string[]]>([
  [{ status: 'RECEIVED' }, []],
  [{ status: 'RECEIVED', kind: 'WARRANTY' }, ['start']],
  [{ status: 'APPROVED' }, ['start']],
  [{ status: 'IN_PROGRESS' }, ['ready', 'parts']],
  [{ status: 'WAITING_PARTS' }, ['ready', 'resume']],
  [{ status: 'READY' }, ['rework']],
  [{ status: 'PICKED_UP' }, []],
  [{ status: 'CANCELLED' }, []],
])('with %o the next steps are %j, for mechanics too', async (change, steps) => {
  const order = addOrder(store, change);
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  expect((await roadOf(order)).steps).toEqual(steps);
  updateWhere(store.database, 'service_orders', { location_id: addOutlet(store, 'Cimahi') }, 'id = ?', [order]);
  expect((await roadOf(order)).steps).toEqual([]);
});

test('who takes money hands the vehicle over', async () => {
  expect((await roadOf(addOrder(store, { status: 'READY' }))).steps).toEqual(['pickup', 'remind', 'rework']);
});

test('only who was really told may be on the way to the vehicle', async () => {
  const { changeServiceOrderStatus, noteCustomerTold } = store.call.serviceOrders;
  const finish = async (phone: string | null) => {
    const order = addOrder(store, { status: 'IN_PROGRESS', customer_id: addCustomer(store, 'Siti', { phone }) });
    await changeServiceOrderStatus(order, 'READY');
    return order;
  };
  expect((await roadOf(await finish(null))).isTold).toBe(false);
  const byHand = await finish('0812-3456-7890');
  expect((await roadOf(byHand)).isTold).toBe(false);
  await noteCustomerTold(byHand);
  expect((await roadOf(byHand)).isTold).toBe(true);

  writeSetting(store.database, 'whatsapp.relay', { enabled: true });
  const byItself = await finish('0812-3456-7890');
  expect((await roadOf(byItself)).isTold).toBe(false);
  updateWhere(store.database, 'outgoing_messages', { status: 'SENT' }, 'ref_id = ?', [byItself]);
  expect((await roadOf(byItself)).isTold).toBe(true);
});

test('an estimate goes on once everything has its price and its answer', async () => {
  const order = addOrder(store, { status: 'ESTIMATE' });
  const steps = async () => (await roadOf(order)).steps;
  expect(await steps()).toEqual([]);
  const [line, finding] = [addOrderLine(store, order), addOrderLine(store, order, { needs_price: 1 })];
  addLineApproval(store, line, 'DECLINED');
  expect(await steps()).toEqual([]);
  updateWhere(store.database, 'service_order_lines', { needs_price: 0 }, 'id = ?', [finding]);
  expect(await steps()).toEqual([]);
  addLineApproval(store, finding, 'APPROVED');
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  expect(await steps()).toEqual(['start']);
});

test('lifts, the next service and the page are offered where there is something to offer', async () => {
  setWorkshopMode(store.context, 'CAR');
  syncAs(store, 'H2');
  const customer_id = addCustomer(store, 'Siti');
  const track_code = 'abc';
  const details = { vehicleId: 'v', vehicleType: 'CAR_SMALL', odometer: 1000 };
  expect(await roadOf(addOrder(store, { customer_id, track_code, details }))).toMatchObject({
    lifts: ['Lift 1', 'Lift 2'],
    inspection: '',
    nextService: { km: 6000 },
    customerPage: { link: 'https://server.test/c/abc' },
  });
  expect(await roadOf(addOrder(store, { track_code, status: 'CANCELLED' }))).toMatchObject({
    lifts: [],
    inspection: null,
    nextService: null,
    customerPage: null,
  });
});
