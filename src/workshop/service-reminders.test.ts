import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { finishWork } from '../core/long-work.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { writeMeta, writeSetting } from '../core/settings.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addOrder } from '../testing/test-orders.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';
import { runServiceReminders } from './send-reminder.ts';
import { rememberReminders } from './sent-reminders.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-31T03:00:00Z');
  store = openWorkshop();
});

const list = async (includeAll = false) => (await store.call.workshop.dueServiceReminders({ includeAll })).reminders;
const visit = (vehicleId: string, received_at: string, odometer: number, status = 'PICKED_UP') =>
  addOrder(store, { received_at, status, details: { vehicleId, odometer } });
const messages = () => store.database.selectAll('SELECT "to", body FROM outgoing_messages');

test('vehicles are due by date, or by what their odometer must show by now', async () => {
  addVehicle(store, { plate: 'B 1' }, { next_service_date: '2026-02-01' });
  addVehicle(store, { plate: 'B 2' }, { next_service_date: '2026-01-01' });
  addVehicle(store, { plate: 'B 3' }, { next_service_date: '2025-12-01', deleted_at: '2026' });
  addVehicle(store, { plate: 'B 4' }, { next_service_date: '2026-05-01' });
  addVehicle(store, { plate: 'B 5' });
  const busy = addVehicle(store, { plate: 'B 6', brand: 'Honda', model: 'Beat' }, { next_service_km: 17_000 });
  visit(busy, '2026-01-01T03:00:00Z', 14_000);
  visit(busy, '2026-01-11T03:00:00Z', 15_000);
  visit(busy, '2026-01-12T03:00:00Z', 1, 'CANCELLED');

  expect((await list()).map(({ plate, status }) => [plate, status])).toEqual([
    ['B 2', 'OVERDUE'],
    ['B 6', 'OVERDUE'],
    ['B 1', 'SOON'],
  ]);
  expect((await list())[1]).toMatchObject({
    vehicleText: 'Honda Beat',
    due: '17.000 km',
    estimatedKm: 17_000,
    kmPerDay: 100,
  });
  expect((await list(true)).map(({ plate }) => plate)).toEqual(['B 2', 'B 6', 'B 1', 'B 4']);
  const page = await store.call.workshop.dueServiceReminders({ limit: 1 });
  expect([page.count, page.reminders.length]).toEqual([3, 1]);
});

test('a reminder counts as sent once it is on its way, and until the next service', async () => {
  const customerId = addCustomer(store, 'Siti', { phone: '0812-3456-789' });
  const schedule = { next_service_date: '2026-01-01', next_service_km: 12_000, service_advice: 'Ganti kampas' };
  const id = addVehicle(store, { customerId }, schedule);
  const { sendServiceReminder, noteReminderSent } = store.call.workshop;
  expect(await sendServiceReminder(id)).toEqual({
    phone: '0812-3456-789',
    text: [
      'Halo Siti,',
      'Kendaraan *B 1234 XYZ* sudah waktunya servis (12.000 km atau 01/01/2026).',
      'Saran mekanik kami: Ganti kampas',
      'Silakan datang ke Bengkel Maju. Terima kasih.',
    ].join('\n'),
  });
  expect(await list()).toMatchObject([{ isSent: false }]);
  await noteReminderSent(id);
  expect(await list()).toMatchObject([{ isSent: true }]);
  store.database.execute("UPDATE vehicles SET next_service_date = '2026-01-30'");
  expect(await list()).toMatchObject([{ isSent: false }]);

  const nobody = addVehicle(store, { plate: 'B 2' }, schedule);
  await expect(sendServiceReminder(nobody)).rejects.toThrow('Pemilik kendaraan belum punya nomor HP');
});

test('a reminder that WhatsApp refuses says so, until somebody has written by hand', async () => {
  const id = addVehicle(
    store,
    { customerId: addCustomer(store, 'Siti', { phone: '0812-3456-789' }) },
    { next_service_date: '2026-01-01' },
  );
  writeSetting(store.database, 'whatsapp.relay', { enabled: true, available: true });
  expect(await store.call.workshop.sendServiceReminder(id)).toBeNull();
  updateWhere(store.database, 'outgoing_messages', { status: 'FAILED' }, 'ref_id = ?', [id]);
  expect(await list()).toMatchObject([{ isSent: true, isRefused: true }]);
  // With another text it goes out once more, and may arrive.
  vi.setSystemTime('2026-02-01T03:00:00Z');
  updateWhere(store.database, 'vehicles', { service_advice: 'Ganti kampas' }, 'id = ?', [id]);
  expect(await store.call.workshop.sendServiceReminder(id)).toBeNull();
  expect(await list()).toMatchObject([{ isSent: true, isRefused: false }]);
  updateWhere(store.database, 'outgoing_messages', { status: 'FAILED' }, 'ref_id = ?', [id]);
  expect(await list()).toMatchObject([{ isSent: true, isRefused: true }]);
  await store.call.workshop.noteReminderSent(id);
  expect(await list()).toMatchObject([{ isSent: true, isRefused: false }]);
});

test('who is written to ahead of time reads when to come, and to which outlet', async () => {
  const { call, database } = store;
  const branch = addOutlet(store, 'Bogor');
  const customerId = addCustomer(store, 'Siti', { phone: '0812-3456-789' });
  const id = addVehicle(store, { customerId }, { next_service_date: '2026-02-05' });
  addOrder(store, { location_id: branch, status: 'PICKED_UP', details: { vehicleId: id } });
  const text = async () => (await call.workshop.sendServiceReminder(id))?.text;
  expect(await text()).toBe(
    `Halo Siti,
Kendaraan *B 1234 XYZ* dijadwalkan servis lagi pada 05/02/2026.
Silakan datang ke Bengkel Maju · Bogor. Terima kasih.`,
  );
  database.execute('UPDATE locations SET active = 0 WHERE id = ?', [branch]);
  expect(await text()).toContain('Silakan datang ke Bengkel Maju. Terima kasih.');
});

test('a vehicle that stands in the workshop is not awaited', async () => {
  const vehicleId = addVehicle(store, {}, { next_service_date: '2026-01-01' });
  const order = addOrder(store, { status: 'READY', details: { vehicleId } });
  expect(await store.call.workshop.dueServiceReminders({})).toEqual({ reminders: [], count: 0 });
  const isAwaited = async (change: RowChange<'service_orders'>) => {
    updateWhere(store.database, 'service_orders', change, 'id = ?', [order]);
    return (await store.call.workshop.dueServiceReminders({})).count === 1;
  };
  // Somebody forgot to close that one.
  expect(await isAwaited({ received_at: '2025-11-30T00:00:00.000Z' })).toBe(true);
  expect(await isAwaited({ received_at: '2025-12-31T00:00:00.000Z' })).toBe(false);
  expect(await isAwaited({ status: 'PICKED_UP' })).toBe(true);
});

test('what an earlier version remembered of its reminders still counts', async () => {
  const schedule = { next_service_date: '2026-01-01', next_service_km: 12_000 };
  const [told, toldBefore] = ['B 1', 'B 2'].map((plate) => addVehicle(store, { plate }, schedule));
  writeMeta(store.database, 'service_reminders_sent', `${toldBefore}|2025-10-01|9000,${told}|2026-01-01|12000`);
  rememberReminders.run(store.database);
  expect(await list()).toMatchObject([
    { plate: 'B 1', isSent: true },
    { plate: 'B 2', isSent: false },
  ]);
});

test("the store's own number reminds once who is due, and nobody who stayed away for long, when the owner wants that", async () => {
  const customerId = addCustomer(store, 'Siti', { phone: '0812-3456-789' });
  const goneId = addCustomer(store, 'Budi', { phone: '0813-1111-222' });
  addVehicle(store, { plate: 'B 3', customerId: goneId }, { next_service_date: '2025-12-01' });
  addVehicle(store, { customerId }, { next_service_date: '2026-01-01' });
  addVehicle(store, { plate: 'B 2' }, { next_service_date: '2026-01-01' });
  const runOn = async (time: string) => {
    vi.setSystemTime(`${time}+07:00`);
    await finishWork(runServiceReminders(store.services));
  };
  writeSetting(store.database, 'whatsapp.relay', { enabled: true });
  await runOn('2026-02-01T08:00');
  expect(messages()).toEqual([]);
  writeSetting(store.database, 'workshop.autoReminder', { on: true });
  await runOn('2026-02-02T00:05');
  expect(messages()).toEqual([]);
  await runOn('2026-02-02T08:00');
  await runOn('2026-02-03T08:00');
  expect(messages()).toMatchObject([{ to: '628123456789' }]);
});

test('who was served on another phone a moment ago isn’t reminded', async () => {
  const devices = new SyncedDevices(Date.parse('2026-03-02T03:00:00Z'));
  const counter = await devices.begin();
  const office = await devices.join();
  await devices.on(counter, (device) => {
    const customerId = addCustomer(device, 'Siti', { phone: '0812-3456-789' });
    addVehicle(device, { customerId }, { next_service_date: '2026-03-01' });
  });
  await devices.meet();
  await devices.on(counter, ({ database }) =>
    updateWhere(database, 'vehicles', { next_service_date: '2026-09-01' }, '1', []),
  );
  const remind = async (isOnline: boolean) => {
    office.isOnline = isOnline;
    await devices.on(office, ({ services }) => finishWork(runServiceReminders(services)));
    return office.store.database.selectAll('SELECT "to" FROM outgoing_messages');
  };
  writeSetting(office.store.database, 'whatsapp.relay', { enabled: true });
  writeSetting(office.store.database, 'workshop.autoReminder', { on: true });
  expect(await remind(false)).toEqual([]);
  await devices.sync(counter);
  expect(await remind(true)).toEqual([]);
});

test('a clock that once stands a year ahead reminds nobody', async () => {
  const { database, services } = store;
  const customerId = addCustomer(store, 'Siti', { phone: '0812-3456-789' });
  addVehicle(store, { customerId }, { next_service_date: '2026-07-01' });
  writeSetting(database, 'whatsapp.relay', { enabled: true });
  writeSetting(database, 'workshop.autoReminder', { on: true });
  for (const time of ['2026-01-31T03:00:00Z', '2027-01-31T03:00:00Z', '2026-02-01T03:00:00Z']) {
    vi.setSystemTime(time);
    await finishWork(runServiceReminders(services));
  }
  expect(messages()).toEqual([]);
});

test('who has bought a vehicle is reminded though the seller was, who hears no more from any phone', async () => {
  const devices = new SyncedDevices(Date.parse('2026-03-02T03:00:00Z'));
  const counter = await devices.begin();
  const office = await devices.join();
  const ids = await devices.on(counter, (device) => {
    const [seller = '', buyer = ''] = ['0812-3456-789', '0813-1111-222'].map((phone) =>
      addCustomer(device, phone, { phone }),
    );
    const vehicleId = addVehicle(device, { customerId: seller }, { next_service_date: '2026-03-01' });
    return { seller, buyer, vehicleId };
  });
  const { seller = '', buyer = '', vehicleId = '' } = ids ?? {};
  await devices.meet();
  writeSetting(office.store.database, 'whatsapp.relay', { enabled: true });
  const sell = (device: typeof office, owner: string) =>
    devices.on(device, ({ call }) => call.serviceOrders.changeVehicleOwner(vehicleId, owner));
  const remind = () => devices.on(office, ({ call }) => call.workshop.sendServiceReminder(vehicleId));
  const waitingInOffice = async () => {
    const { reminders } = await office.store.call.workshop.dueServiceReminders({});
    return [reminders[0]?.isSent, ...office.store.database.selectAll('SELECT "to" FROM outgoing_messages')];
  };

  office.isOnline = false;
  await remind();
  await sell(counter, buyer);
  await devices.sync(counter);
  expect(await waitingInOffice()).toEqual([true, { to: '628123456789' }]);
  office.isOnline = true;
  await devices.sync(office);
  expect(await waitingInOffice()).toEqual([false]);

  await remind();
  await devices.sync(office);
  expect(await waitingInOffice()).toEqual([true, { to: '628131111222' }]);
  await sell(office, seller);
  expect(await waitingInOffice()).toEqual([false]);
});
