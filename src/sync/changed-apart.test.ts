import { beforeEach, expect, test } from 'vitest';
import { backUpStore } from '../../server/testing/lost-store.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';
import { vehicleIdFromPlate } from '../service_orders/vehicles/vehicle-records.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addStaff } from '../testing/test-staff.ts';
import type { TestStore } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';

let devices: SyncedDevices;
let mechanic: Device;
/** Its clock is five minutes ahead, and it hears of nothing but at the end. */
let counter: Device;
let order: string;
let line: string;
let customer: string;
let role: string;
let sari: string;
beforeEach(async () => {
  devices = new SyncedDevices();
  mechanic = await devices.begin();
  await devices.on(mechanic, async (store) => {
    role = await store.call.staff.saveRole(null, [], 'CASHIER');
    sari = addStaff(store, 'Sari', 'CASHIER', { role_id: role });
    customer = addCustomer(store, 'Tono', { phone: '081200001111' });
    order = addOrder(store, { status: 'APPROVED', customer_id: customer });
    line = addOrderLine(store, order);
    addVehicle(store, { plate: 'B 1' });
  });
  await devices.sync(mechanic);
  counter = await devices.join(5 * 60_000);
});

const addLine = ({ call }: TestStore) =>
  call.serviceOrders.changeOrderLines(order, { add: [lineInput({ description: 'Busi', unitPrice: 20_000 })] });

type Change = (store: TestStore) => unknown;

const changes: [what: string, onOne: Change, onOther: Change, row: string, sql: string][] = [
  [
    'work that has begun, and a further part',
    ({ call }) => call.serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS'),
    addLine,
    'IN_PROGRESS 2',
    'SELECT status, (SELECT count(*) FROM service_order_lines) FROM service_orders',
  ],
  [
    'an order that was cancelled, and a further part',
    ({ call }) => call.workshop.cancelWorkshopOrder(order, { reason: 'Pindah', refundMethod: 'CASH', approval: null }),
    addLine,
    'CANCELLED',
    'SELECT status FROM service_orders',
  ],
  [
    'advice for the next visit, and another complaint',
    ({ call }) => call.workshop.saveNextService(order, { date: null, km: 14_500, advice: 'Ganti ban' }),
    ({ call }) => call.workshop.changeWorkshopDetails(order, { complaint: 'Rem bunyi' }),
    'Ganti ban Rem bunyi',
    "SELECT details_json ->> '$.nextService.advice', details_json ->> '$.complaint' FROM service_orders",
  ],
  [
    'a customer’s new number, and a note about them',
    ({ call }) => call.customers.updateCustomer(customer, { name: 'Tono', phone: '081299998888', notes: null }),
    ({ call }) => call.customers.updateCustomer(customer, { name: 'Tono', phone: '081200001111', notes: 'Ramah' }),
    '081299998888 Ramah',
    'SELECT phone, notes FROM customers',
  ],
  [
    'a line that was taken off, and its new mechanic',
    ({ call }) =>
      call.serviceOrders.changeOrderLines(order, { remove: [line], add: [lineInput({ description: 'Aki' })] }),
    ({ call }) => call.serviceOrders.changeOrderLines(order, { change: [{ id: line, staffUserId: null }] }),
    'Aki',
    'SELECT description FROM service_order_lines',
  ],
  [
    'a cashier who was switched off, and another position of the role',
    ({ call }) => {
      const off = { name: 'Sari', phone: null, roleId: role, courier: false, active: false, newPin: null };
      return call.staff.updateStaff(sari, off);
    },
    ({ call }) => call.staff.saveRole(role, [], 'GUDANG'),
    '0 Gudang (2)',
    "SELECT u.active, r.name FROM users u JOIN roles r ON r.id = u.role_id WHERE u.name = 'Sari'",
  ],
  [
    'a vehicle that was fetched, with nothing to pay, and work on it that goes on',
    async ({ call }) => {
      await call.serviceOrders.changeOrderLines(order, { remove: [line] });
      await call.serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
      await call.serviceOrders.changeServiceOrderStatus(order, 'READY');
      await call.serviceOrders.pickUpOrder(order, pickup(0));
    },
    ({ call }) => call.serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS'),
    'PICKED_UP',
    'SELECT status FROM service_orders',
  ],
  [
    'a plate that was put right, and the next visit under the old one',
    ({ call }) => call.serviceOrders.correctPlate(vehicleIdFromPlate('B 1'), 'B 2'),
    ({ call }) => call.workshop.postVehicleIntake(intake({ plate: 'B 1' })),
    'B 1,B 2',
    'SELECT group_concat(plate) FROM (SELECT plate FROM vehicles WHERE deleted_at IS NULL ORDER BY plate)',
  ],
];

async function expectBoth(row: string, sql: string): Promise<void> {
  await devices.meet();
  const rows = devices.all.map(({ store }) =>
    store.database.selectAll(sql).map((each) => Object.values(each).join(' ')),
  );
  expect(rows).toEqual([[row], [row]]);
}

test.each(changes)('both are there: %s', async (_, onOne, onOther, row, sql) => {
  await devices.on(mechanic, onOne);
  await devices.on(counter, onOther);
  await expectBoth(row, sql);
});

test.each(changes)('both are there after the server went back to a backup: %s', async (_, onOne, onOther, row, sql) => {
  const goBack = await backUpStore(String(loadSyncSettings(mechanic.store.database).storeId));
  await devices.on(mechanic, onOne);
  await devices.sync(mechanic);
  await devices.on(counter, onOther);
  await goBack();
  await expectBoth(row, sql);
});

test('a phone whose clock is ahead tells a server that went back to a backup only what it has changed', async () => {
  const goBack = await backUpStore(String(loadSyncSettings(mechanic.store.database).storeId));
  const change = (device: Device, phone: string, notes: string | null) =>
    devices.on(device, ({ call }) => call.customers.updateCustomer(customer, { name: 'Tono', phone, notes }));
  await change(counter, '081200001111', 'Ramah');
  await devices.sync(counter);
  await goBack();
  await change(counter, '081200001111', 'Ramah sekali');
  await change(mechanic, '081299998888', null);
  await expectBoth('081299998888 Ramah sekali', 'SELECT phone, notes FROM customers');
});
