import { expect, test } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { getServiceOrderRow } from './order-records.ts';
import { moneyLine, readyNoticeText } from './ready-notice.ts';

const order = { kind: 'WORKSHOP', details_json: '{}', paid_full_at: null, prepaid_sale_id: null };
const free = { details_json: '{"freeService":true}' };
const settled = { paid_full_at: '2026' };

test.each([
  { figures: [0, 0, 0, 0], line: null },
  { figures: [150_000, 0, 150_000, 0], line: 'Total: Rp150.000' },
  { figures: [150_000, 50_000, 100_000, 0], line: 'Total: Rp150.000 | DP: Rp50.000 | Sisa: Rp100.000' },
  { figures: [150_000, 200_000, 0, 50_000], line: 'Total: Rp150.000 | DP: Rp200.000 | Sisa: Rp0' },
  { order: free, figures: [0, 0, 0, 0], line: 'Total: Rp0 (servis gratis)' },
  { order: settled, figures: [150_000, 150_000, 0, 0], line: 'Total: Rp150.000 | LUNAS' },
  {
    order: settled,
    figures: [200_000, 150_000, 50_000, 0],
    line: 'Total: Rp200.000 | Sudah dibayar: Rp150.000 | Kurang bayar: Rp50.000',
  },
  {
    order: settled,
    figures: [100_000, 150_000, 0, 50_000],
    line: 'Total: Rp100.000 | Sudah dibayar: Rp150.000 | Lebih bayar: Rp50.000',
  },
])('of $figures (billed, paid, due, overpaid) the customer reads "$line"', ({ order: change, figures, line }) => {
  const [billedTotal, paidAmount, dueAmount, overpaidAmount] = figures as [number, number, number, number];
  const status = dueAmount > 0 ? 'PARTIAL' : overpaidAmount > 0 ? 'OVERPAID' : 'PAID';
  expect(moneyLine({ ...order, ...change }, { status, billedTotal, paidAmount, dueAmount, overpaidAmount })).toBe(line);
});

test('what a customer would pay is told once all of it is decided', async () => {
  const store = openWorkshop();
  const { serviceOrders, workshop } = store.call;
  const customer_id = addCustomer(store, 'Siti', { phone: '0812-3456-7890' });
  const order = addOrder(store, { customer_id, status: 'IN_PROGRESS' });
  addLineApproval(store, addOrderLine(store, order, { unit_price: 10_000 }), 'APPROVED');
  const lineId = addOrderLine(store, order, { unit_price: 45_000 });
  const { notice } = await serviceOrders.changeServiceOrderStatus(order, 'READY');
  expect(notice?.text).not.toContain('Rp');
  await workshop.recordLineDecisions(order, [{ lineId, decision: 'APPROVED' }], 'PHONE', { isDone: true });
  expect((await serviceOrders.sendPickupNotice(order)).text).toContain('Total: Rp55.000');
});

test('no part is promised at a price that nobody has agreed to', async () => {
  const store = openWorkshop();
  const { changeOrderLines, changeServiceOrderStatus } = store.call.serviceOrders;
  const order = addOrder(store, { status: 'IN_PROGRESS' });
  const mirror = addOrderLine(store, order, { special_order: 1 });
  addLineApproval(store, mirror, 'APPROVED');
  await changeOrderLines(order, { change: [{ id: mirror, unitPrice: 90_000 }] });
  expect((await changeServiceOrderStatus(order, 'READY')).notice?.text).not.toContain('menyusul');
});

test('a branch without an address sends nobody to the main shop', async () => {
  const store = openWorkshop();
  const { call, database } = store;
  await call.store.saveBusinessProfile({ address: 'Jl. Melati 1' });
  const customer_id = addCustomer(store, 'Siti', { phone: '0812-3456-7890' });
  const main = addOrder(store, { customer_id, status: 'READY' });
  const branch = addOrder(store, { customer_id, status: 'READY', location_id: addOutlet(store, 'Bekasi') });
  const textOf = (order: string) => readyNoticeText(store.context, getServiceOrderRow(database, order)).text;
  expect(textOf(main)).toContain('Alamat: Jl. Melati 1');
  expect(textOf(branch)).not.toContain('Alamat');
});

test('two phones that finish a vehicle apart tell its customer once, and a later repair tells again', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const garage = await devices.join();
  const customer_id = addCustomer(counter.store, 'Siti', { phone: '0812-3456-7890' });
  const order = addOrder(counter.store, { customer_id, status: 'IN_PROGRESS' });
  await devices.meet();
  /** The server sends each message once, by its id. */
  const finish = async (phone: Device) => {
    await devices.on(phone, async ({ call, database }) => {
      writeSetting(database, 'whatsapp.relay', { enabled: true });
      await call.serviceOrders.changeServiceOrderStatus(order, 'READY');
    });
    return phone.store.database.selectOne('SELECT id FROM outgoing_messages ORDER BY created_at DESC');
  };
  garage.isOnline = false;
  const first = await finish(garage);
  expect(await finish(counter)).toEqual(first);
  await devices.meet();
  await devices.on(counter, ({ call }) => call.serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS'));
  expect(await finish(counter)).not.toEqual(first);
});
