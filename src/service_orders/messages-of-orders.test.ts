import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { writeSetting } from '../core/settings.ts';
import { updateSyncSettings } from '../core/sync-settings.ts';
import { runWhatsAppRelay } from '../sync/whatsapp-relay.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { syncAs } from '../testing/test-outlets.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

/** What WhatsApp does with a message; without it nobody is in reach. */
let outcome: 'SENT' | 'FAILED' | 'OFF' | undefined;
let sent: { to: string; body: string }[];
let store: TestStore;
let order: string;

/** The store has a number of its own, for which the server answers so. */
function giveNumber({ database, server }: TestStore): void {
  writeSetting(database, 'whatsapp.relay', { enabled: true, available: true });
  const { answer } = server;
  server.answer = async (url, request) => {
    if (url.endsWith('/devices/whatsapp')) return Response.json({ enabled: true, available: true });
    if (!url.endsWith('/whatsapp/send')) return answer(url, request);
    if (!outcome) throw new Error('no connection');
    if (outcome === 'OFF') return Response.json({ code: 'WHATSAPP_DISABLED' }, { status: 409 });
    const { messages } = JSON.parse(String(request.body)) as { messages: { id: string; to: string; body: string }[] };
    if (outcome === 'SENT') sent.push(...messages.map(({ to, body }) => ({ to, body })));
    return Response.json({ results: messages.map(({ id }) => ({ id, status: outcome })) });
  };
}

beforeEach(() => {
  vi.setSystemTime('2026-03-02T02:00:00Z');
  outcome = undefined;
  sent = [];
  store = openWorkshop();
  giveNumber(store);
  const customer_id = addCustomer(store, 'Siti', { phone: '0812-3456-7890' });
  order = addOrder(store, { customer_id, status: 'IN_PROGRESS' });
  addOrderLine(store, order);
});

const pass = async (minutes: number) => {
  for (let minute = 0; minute < minutes; minute++) {
    vi.setSystemTime(Date.now() + 60_000);
    await runWhatsAppRelay(store.services);
  }
};
const finish = () => store.call.serviceOrders.changeServiceOrderStatus(order, 'READY');
const isUntold = async () => (await store.call.workshop.loadServiceOrder(order)).details.untold;
const notes = () =>
  store.database
    .selectAll<{ note: string }>('SELECT note FROM service_order_events WHERE order_id = ? ORDER BY rowid', [order])
    .map(({ note }) => note);

test('a message that has waited for an hour leaves its order untold until it leaves, also with nobody signed in', async () => {
  await finish();
  const { session } = store.services;
  store.services.session = null;
  await pass(180);
  outcome = 'SENT';
  await pass(1);
  const isStuck = notes().slice(2);
  store.services.session = session;
  expect(isStuck).toEqual(['Pesan WhatsApp belum terkirim, pelanggan belum dikabari']);
  expect(await isUntold()).toBe(true);
  await pass(60);
  expect(sent).toMatchObject([{ to: '6281234567890' }]);
  expect(notes().slice(3)).toEqual(['Notifikasi pengambilan dikirim otomatis (WhatsApp) ke 6281234567890']);
  expect(await isUntold()).toBe(false);
});

test.each([
  ['notes that they were told', () => store.call.serviceOrders.noteCustomerTold(order)],
  ['writes to them', () => store.call.serviceOrders.sendPickupNotice(order)],
])('who %s while the sending is off drops the message that waits for it', async (_, tell) => {
  outcome = 'OFF';
  await finish();
  await runWhatsAppRelay(store.services);
  expect(await isUntold()).toBe(true);
  await tell();
  expect(await isUntold()).toBe(false);
  outcome = 'SENT';
  writeSetting(store.database, 'whatsapp.relay', { enabled: true });
  await pass(5);
  expect(sent).toEqual([]);
});

test('what WhatsApp refuses goes once more only to another number, or by hand', async () => {
  const { serviceOrders, customers } = store.call;
  outcome = 'FAILED';
  await finish();
  await runWhatsAppRelay(store.services);
  expect(await isUntold()).toBe(true);
  expect(await serviceOrders.sendPickupNotice(order)).toMatchObject({ queued: false, phone: '0812-3456-7890' });
  expect(await isUntold()).toBe(false);
  await serviceOrders.sendPickupNotice(order);
  await runWhatsAppRelay(store.services);
  const [customer] = store.database.selectAll<{ id: string }>("SELECT id FROM customers WHERE name = 'Siti'");
  await customers.updateCustomer(String(customer?.id), { name: 'Siti', phone: '0812-9999-9999' });
  outcome = 'SENT';
  expect(await serviceOrders.sendPickupNotice(order)).toMatchObject({ queued: true });
  await runWhatsAppRelay(store.services);
  expect(sent).toMatchObject([{ to: '6281299999999' }]);
  expect(await isUntold()).toBe(false);
});

test('the screen knows when the message has left, but not of one that still waits or went by hand', async () => {
  const leftAt = async () => (await store.call.workshop.loadServiceOrder(order)).automaticNoticeAt;
  await finish();
  expect(await leftAt()).toBeNull();
  outcome = 'SENT';
  await pass(1);
  expect(await leftAt()).toBe('2026-03-02T02:00:00.000Z');
  writeSetting(store.database, 'whatsapp.relay', { enabled: false });
  await pass(1);
  await store.call.serviceOrders.sendPickupNotice(order);
  writeSetting(store.database, 'whatsapp.relay', { enabled: true });
  expect(await leftAt()).toBeNull();
});

test('a vehicle on its way to another outlet is announced by nobody, and untold wherever it ends up', async () => {
  const { serviceOrders } = store.call;
  const branch = addOutlet(store, 'Bekasi');
  await finish();
  insertRow(store.database, 'service_order_transfers', {
    id: 'transfer',
    order_id: order,
    from_location_id: String(store.database.selectOne('SELECT location_id FROM service_orders')?.location_id),
    to_location_id: branch,
    reason: 'Penuh',
    paid_state: 'UNPAID',
    sent_at: '',
    created_at: '',
    updated_at: '',
  });
  outcome = 'SENT';
  await pass(1);
  await serviceOrders.cancelOrderTransfer('transfer');
  await pass(60);
  expect(sent).toEqual([]);
  expect(await isUntold()).toBe(true);
});

test('who was to hear of a part that came after the pickup is named again when the message fails', async () => {
  const { workshop } = store.call;
  updateWhere(store.database, 'service_orders', { status: 'PICKED_UP', picked_up_at: '2026-03-01' }, 'id = ?', [order]);
  const owed = (description: string) => addOrderLine(store, order, { description, special_order: 1, part_owed: 1 });
  const [mirror, battery] = [owed('Aki kering'), owed('Aki')];
  const untold = async () => (await workshop.loadServiceOrder(order)).untoldArrival?.parts ?? [];
  await workshop.markSpecialPartArrived(order, mirror);
  expect(await workshop.queuePartArrivedNotice(order, mirror)).toBe(true);
  await pass(61);
  expect(await untold()).toEqual(['Aki kering']);
  await workshop.markSpecialPartArrived(order, battery);
  outcome = 'SENT';
  await pass(60);
  expect(sent).toMatchObject([{ body: expect.stringContaining('Aki kering') }]);
  expect(await untold()).toEqual(['Aki']);
});

test.each<[string, () => unknown]>([
  ['is answered', () => store.call.workshop.approveEstimate(order, 'PHONE')],
  ['goes by hand, at another price', () => store.call.workshop.prepareEstimateSending(order, false)],
])('an estimate that WhatsApp doesn’t take is called untold until it %s, and leaves no more', async (_, settle) => {
  syncAs(store, 'H1');
  updateWhere(store.database, 'service_orders', { track_code: 'abc' }, 'id = ?', [order]);
  const question = async () => (await store.call.workshop.loadServiceOrder(order)).estimate.question;
  expect((await store.call.workshop.prepareEstimateSending(order, true)).queued).toBe(true);
  expect(await question()).toMatchObject({ isUntold: false });
  await pass(61);
  expect(await question()).toMatchObject({ isUntold: true });
  await settle();
  expect((await question())?.isUntold).not.toBe(true);
  // While others can't be heard nothing leaves that has waited.
  updateSyncSettings(store.database, { enabled: false });
  outcome = 'SENT';
  await pass(60);
  expect(sent).toEqual([]);
});

test('a part that has come is no news any more once the vehicle stands ready', async () => {
  const { workshop } = store.call;
  const part = addOrderLine(store, order, { special_order: 1 });
  await workshop.markSpecialPartArrived(order, part);
  await workshop.queuePartArrivedNotice(order, part);
  await pass(1);
  await finish();
  outcome = 'SENT';
  await pass(1);
  expect(sent).toMatchObject([{ body: expect.stringContaining('SIAP DIAMBIL') }]);
});

test('of the messages that an earlier version has given up or written twice, one leaves or is left to people', async () => {
  await finish();
  const [waiting] = store.database.selectAll<{ id: string }>('SELECT * FROM outgoing_messages');
  const copy = (id: string, change: object) =>
    insertRow(store.database, 'outgoing_messages', {
      ...(waiting as never as Record<string, never>),
      id,
      ...change,
    } as never);
  vi.setSystemTime('2026-03-20T02:00:00Z');
  copy('second tap', { created_at: '2026-03-02T02:10:00.000Z' });
  copy('third tap', { created_at: '2026-03-02T02:20:00.000Z', status: 'FAILED', error: '#5 Server tidak bisa' });
  outcome = 'SENT';
  await pass(1);
  expect(sent).toEqual([]);
  expect(await isUntold()).toBe(true);
  await store.call.sync.resendFailedMessages();
  expect(sent).toHaveLength(1);
  expect(await isUntold()).toBe(false);
});

test.each([
  [
    'was written to by hand before that',
    0,
    (phone: TestStore, id: string) => phone.call.serviceOrders.sendPickupNotice(id),
  ],
  ['was called after that', 2, (phone: TestStore, id: string) => phone.call.serviceOrders.noteCustomerTold(id)],
])('a message hangs on one phone: who %s from another one hears it once', async (_, hours, tell) => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const garage = await devices.join();
  giveNumber(garage.store);
  const customer_id = addCustomer(counter.store, 'Siti', { phone: '0812-3456-7890' });
  const vehicle = addOrder(counter.store, { customer_id, status: 'IN_PROGRESS' });
  await devices.meet();
  const relayAfter = async (passed: number) => {
    devices.time += passed * 3_600_000;
    await devices.on(garage, ({ services }) => runWhatsAppRelay(services));
  };
  await devices.on(garage, ({ call }) => call.serviceOrders.changeServiceOrderStatus(vehicle, 'READY'));
  await relayAfter(hours);
  await devices.meet();
  const { details } = await counter.store.call.workshop.loadServiceOrder(vehicle);
  expect(details.untold).toBe(hours > 0);
  garage.isOnline = false;
  await devices.on(counter, (phone) => tell(phone, vehicle));
  await devices.sync(counter);
  await relayAfter(2);
  garage.isOnline = true;
  outcome = 'SENT';
  await relayAfter(2);
  expect(sent).toEqual([]);
  const { sync, workshop } = garage.store.call;
  expect(await sync.loadMessageCounts()).toEqual({ pending: 0, sent: 0, failed: 0 });
  expect((await workshop.loadServiceOrder(vehicle)).details.untold).toBe(false);
});

test('two phones finish the same work: who was told by one of them is untold on neither, however long the other was away', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const garage = await devices.join();
  for (const { store: phone } of devices.all) giveNumber(phone);
  const customer_id = addCustomer(counter.store, 'Siti', { phone: '0812-3456-7890' });
  const vehicle = addOrder(counter.store, { customer_id, status: 'IN_PROGRESS' });
  await devices.meet();
  const relay = (phone: typeof garage) => devices.on(phone, ({ services }) => runWhatsAppRelay(services));
  const finishOn = (phone: typeof garage) =>
    devices.on(phone, ({ call }) => call.serviceOrders.changeServiceOrderStatus(vehicle, 'READY'));
  garage.isOnline = false;
  await finishOn(garage);
  devices.time += 2 * 3_600_000;
  await relay(garage);
  outcome = 'SENT';
  await finishOn(counter);
  await relay(counter);
  await devices.sync(counter);
  garage.isOnline = true;
  await relay(garage);
  await devices.meet();
  expect(sent).toHaveLength(1);
  for (const { store: phone } of devices.all) {
    expect((await phone.call.workshop.loadServiceOrder(vehicle)).details.untold).toBe(false);
  }
});

test('who has just been promised a message gets it while a weak line still tells that another vehicle was fetched', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const garage = await devices.join();
  const vehicleOf = (name: string) =>
    addOrder(counter.store, {
      customer_id: addCustomer(counter.store, name, { phone: '0812-3456-7890' }),
      status: 'IN_PROGRESS',
    });
  const [fetched, fresh] = [vehicleOf('Siti'), vehicleOf('Anton')];
  await devices.meet();
  giveNumber(garage.store);
  const finish = (phone: typeof garage, id: string) =>
    phone.store.call.serviceOrders.changeServiceOrderStatus(id, 'READY');
  garage.isOnline = false;
  await devices.on(garage, () => finish(garage, fetched));
  await devices.on(counter, async ({ call }) => {
    await finish(counter, fetched);
    await call.serviceOrders.pickUpOrder(fetched, pickup(0));
  });
  await devices.sync(counter);
  garage.isOnline = true;
  outcome = 'SENT';
  let isHeard = false;
  devices.disturb = () => vi.waitUntil(() => isHeard);
  vi.setSystemTime(devices.time + 600_000);
  await finish(garage, fresh);
  const run = runWhatsAppRelay(garage.store.services);
  await expect.poll(() => sent).toMatchObject([{ body: expect.stringContaining('Anton') }]);
  isHeard = true;
  await run;
  expect(sent).toHaveLength(1);
});
