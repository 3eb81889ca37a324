import { hexToBytes } from '@noble/hashes/utils.js';
import * as v from 'valibot';
import { beforeEach, expect, test } from 'vitest';
import { makeOperatorCode } from '../../server/access/join-codes.ts';
import { backUpStore, loseStore } from '../../server/testing/lost-store.ts';
import { database } from '../../server/testing/test-database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import { sendNewPhotos } from '../core/photos/photo-housekeeping.ts';
import type { Row } from '../core/schema/contract.ts';
import { readSetting, writeMeta, writeSetting } from '../core/settings.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';
import { orderPhotoKind } from '../service_orders/photos/order-photo-kind.ts';
import { pushContacts } from '../support/push-contacts.ts';
import { sharedRows } from '../testing/shared-rows.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openFreshDevice, startRestored } from '../testing/test-store.ts';
import { forgetOldPartChanges } from './part-changes.ts';

let devices: SyncedDevices;
let ani: Device;
let budi: Device;
let oil: string;
let storeId: string;
beforeEach(async () => {
  devices = new SyncedDevices();
  ani = await devices.begin();
  oil = addGoods(ani.store, { name: 'Oli', sellPrice: 50_000, initialStockMilli: 100_000 });
  storeId = String(loadSyncSettings(ani.store.database).storeId);
});

async function switchOffAndOn(device: Device, code: string): Promise<void> {
  await device.store.call.sync.disableSync();
  await device.store.call.sync.enableSync(code);
}

/** By a code from Ani's phone. */
async function comeBack({ store }: Device, deviceCode: string): Promise<void> {
  const { code } = await ani.store.call.sync.makeJoinCode(false);
  await store.call.sync.comeBackByCode(code);
  await store.call.sync.enableSync(deviceCode, true);
}

/** After one more sale on each phone, all have the same, and the sales of all. */
async function expectOneShop(sales: number): Promise<void> {
  for (const device of devices.all) await devices.on(device, (store) => sell(store, [[oil, 1000]]));
  await devices.meet();
  const [expected, ...others] = devices.all.map(({ store }) => sharedRows(store.database));
  for (const rows of others) expect(rows).toEqual(expected);
  expect([...(expected?.keys() ?? [])].filter((key) => key.startsWith('sales '))).toHaveLength(sales);
}

const linesOf = ({ store }: Device) => store.database.selectAll('SELECT id, order_id FROM service_order_lines');

test('after the server went back to a backup, all phones share one store, and what was removed stays away', async () => {
  const lines = ['Servis', 'Tune up'].map((name) => lineInput({ variantId: addService(ani.store, name, 100_000) }));
  await devices.on(ani, ({ call }) => call.workshop.postVehicleIntake(intake({ lines })));
  await devices.sync(ani);
  const goBack = await backUpStore(storeId);
  budi = await devices.join();
  await devices.on(ani, ({ call }) => {
    const [line] = linesOf(ani) as { id: string; order_id: string }[];
    return call.serviceOrders.changeOrderLines(String(line?.order_id), { remove: [String(line?.id)] });
  });
  await devices.sync(ani);
  await goBack();

  await switchOffAndOn(ani, 'H1');
  expect(await devices.sync(budi)).toMatchObject({ lastError: { code: 'UNAUTHENTICATED' } });
  await expect(switchOffAndOn(budi, 'H2')).rejects.toMatchObject({ code: 'UNKNOWN_DEVICE' });
  expect(await budi.store.call.sync.isStoreOnServer()).toBe(true);
  await comeBack(budi, 'H2');
  await devices.join();
  await expectOneShop(3);
  expect(devices.all.map((device) => linesOf(device).length)).toEqual([1, 1, 1]);
});

test('a server that goes back to a backup while a phone sends it the whole store gets that anew', async () => {
  await devices.on(ani, (store) => {
    for (let number = 0; number < 1200; number++) addCustomer(store, `Pelanggan ${number}`);
  });
  await switchOffAndOn(ani, 'H1');
  const sendBatch = async () => {
    // Before it is sent, and after it was answered.
    let calls = 2;
    devices.disturb = () => {
      if (calls-- === 0) throw new Error('no connection');
    };
    expect((await devices.sync(ani))?.pendingCount).toBeGreaterThan(0);
  };
  await sendBatch();
  const goBack = await backUpStore(storeId);
  await sendBatch();
  await goBack();
  await devices.meet();
  budi = await devices.join();
  await devices.meet();
  expect(sharedRows(budi.store.database)).toEqual(sharedRows(ani.store.database));
});

test('what an updated phone fetches anew takes no setting back to a backup of the server', async () => {
  const { database } = ani.store;
  await devices.on(ani, () => writeSetting(database, 'cash', { autoCash: false }));
  await devices.sync(ani);
  const goBack = await backUpStore(storeId);
  await devices.on(ani, () => writeSetting(database, 'cash', { autoCash: true }));
  await devices.sync(ani);
  writeMeta(database, 'repull_tables', 'settings');
  await goBack();
  await devices.sync(ani);
  expect(readSetting(database, 'cash', v.looseObject({}))).toEqual({ autoCash: true });
});

test('a server that went back to a backup gets what it lacks by itself, and from a phone that only heard of it', async () => {
  budi = await devices.join();
  const orderId = uuidV7();
  await devices.on(ani, ({ call }) => call.workshop.postVehicleIntake(intake({ id: orderId })));
  await devices.meet();
  const goBack = await backUpStore(storeId);
  const photo = hexToBytes('ffd8ffe000044a46ffda00021234ffd9');
  await devices.on(ani, ({ call }) => call.serviceOrders.addOrderPhoto(orderId, photo));
  await devices.on(ani, (store) => sell(store, [[oil, 1000]]));
  const sendPhotos = (device: Device) =>
    devices.on(device, ({ services }) => sendNewPhotos(services, [orderPhotoKind]));
  await devices.sync(ani);
  await sendPhotos(ani);
  await devices.meet();
  const contacts = async () => {
    await devices.on(budi, ({ services }) => pushContacts(services));
    return database.query('SELECT id FROM contacts WHERE store_id = $1 ORDER BY id', [storeId]);
  };
  const people = await contacts();
  const { id } = budi.store.database.selectOne('SELECT id FROM service_order_photos') as { id: string };
  await budi.store.call.serviceOrders.fetchOrderPhoto(id);
  await goBack();

  // Ani's phone is gone, and Budi's has sent nothing since the backup.
  const rows = sharedRows(budi.store.database);
  const status = await devices.sync(budi);
  expect(status?.pendingCount).toBeGreaterThan(5);
  expect(status?.pendingCount).toBeLessThan(rows.size / 2);
  await devices.sync(budi);
  await sendPhotos(budi);
  expect(await contacts()).toEqual(people);
  const lent = await devices.join();
  const known = sharedRows(lent.store.database);
  expect([...rows.keys()].filter((row) => !known.has(row))).toEqual([]);
  await expect(lent.store.call.serviceOrders.fetchOrderPhoto(id)).resolves.toEqual(photo);
});

test.each([
  ['at once', false],
  ['after another phone has sold something there', true],
])('a phone that was joining when the server went back to a backup begins anew, %s', async (_, isOtherFirst) => {
  await devices.sync(ani);
  budi = await devices.join();
  const lent = await devices.letIn();
  const { cursor } = loadSyncSettings(budi.store.database);
  const goBack = await backUpStore(storeId);
  for (let sale = 0; sale < 6; sale++) await devices.on(ani, (store) => sell(store, [[oil, 1000]]));
  // In the backup the goods stand before the place that the new phone has reached.
  const { id } = ani.store.database.selectOne('SELECT id FROM items') as { id: string };
  await devices.on(ani, async ({ call }) => {
    const { form } = await call.catalog.loadProductEditor(id, false);
    return call.catalog.saveProductForm({ ...form, sellPrice: '25000' });
  });
  await devices.sync(ani);

  devices.mostRows = 20;
  devices.disturb = async (device) => {
    if (device !== lent || loadSyncSettings(lent.store.database).cursor <= cursor) return;
    devices.disturb = () => undefined;
    await goBack();
    if (isOtherFirst) {
      await devices.on(budi, (store) => sell(store, [[oil, 1000]]));
      await budi.store.call.sync.syncNow();
    }
  };
  await devices.on(lent, ({ call }) => call.store.joinStore('H3'));
  expect(lent.store.database.selectAll('SELECT id FROM items')).toEqual([{ id }]);
  await devices.meet();
  expect(sharedRows(lent.store.database)).toEqual(sharedRows(ani.store.database));
});

test('a phone that has the store fetches none of it again when the server goes back to before it could remember', async () => {
  budi = await devices.join();
  const goBack = await backUpStore(storeId);
  await switchOffAndOn(budi, 'H2');
  await devices.meet();
  await goBack();
  const places: number[] = [];
  devices.disturb = () => places.push(loadSyncSettings(budi.store.database).cursor);
  expect(await devices.sync(budi)).toMatchObject({ lastError: null });
  expect(Math.min(...places)).toBeGreaterThan(0);
});

test('what was removed stays away, though only a phone that never had it still knows', async () => {
  budi = await devices.join();
  const lines = ['Servis', 'Tune up'].map((name) => lineInput({ variantId: addService(ani.store, name, 100_000) }));
  await devices.on(ani, ({ call }) => call.workshop.postVehicleIntake(intake({ lines })));
  await devices.sync(ani);
  const goBack = [await backUpStore(storeId), devices.backUp(ani)];
  const [line] = linesOf(ani) as { id: string; order_id: string }[];
  await devices.on(ani, ({ call }) =>
    call.serviceOrders.changeOrderLines(String(line?.order_id), { remove: [String(line?.id)] }),
  );
  for (const device of [ani, budi]) await devices.sync(device);

  for (const restore of goBack) await restore();
  await switchOffAndOn(ani, 'H1');
  await switchOffAndOn(budi, 'H2');
  await expectOneShop(2);
  expect(devices.all.map((device) => linesOf(device).length)).toEqual([1, 1]);
});

test('a store that the server has lost is opened anew by one phone, and the others come to it', async () => {
  budi = await devices.join();
  await devices.meet();
  await loseStore(storeId);
  for (const { store } of devices.all) {
    await expect(store.call.sync.enableSync('H1')).rejects.toMatchObject({ code: 'UNKNOWN_DEVICE' });
    expect(await store.call.sync.isStoreOnServer()).toBe(false);
  }
  await ani.store.call.sync.reopenStore(true);
  await ani.store.call.sync.enableSync('H1');
  await expect(budi.store.call.sync.reopenStore(true)).rejects.toMatchObject({ code: 'STORE_EXISTS' });
  await comeBack(budi, 'H2');
  await expectOneShop(2);
});

test('a new phone with the backup of a lost one adds what only that one knew, and changes nothing that is newer', async () => {
  budi = await devices.join();
  const customer = addCustomer(ani.store, 'Joko');
  await devices.meet();
  await devices.on(ani, (store) => sell(store, [[oil, 1000]]));
  const { call, backupFiles } = ani.store;
  const backup = backupFiles.files.get(await call.dataIo.makeBackup()) as Blob;
  await devices.on(budi, ({ call }) => call.customers.updateCustomer(customer, { name: 'Pak Joko', phone: null }));
  await devices.sync(budi);

  const phone = openFreshDevice();
  await expect(phone.call.dataIo.restoreBackup(backup, null)).rejects.toMatchObject({ code: 'STARTED_AGAIN' });
  const lost = { ...ani };
  devices.goOnWith(ani, startRestored(phone));
  await expect(ani.store.call.sync.enableSync('H3')).rejects.toMatchObject({ code: 'UNKNOWN_DEVICE' });
  const { code } = await budi.store.call.sync.makeJoinCode(true);
  await ani.store.call.sync.comeBackByCode(code);
  // Its documents would get the numbers of those that the lost phone wrote after the backup.
  await expect(ani.store.call.sync.enableSync('H1', true)).rejects.toMatchObject({ code: 'DEVICE_CODE_TAKEN' });
  await ani.store.call.sync.enableSync('H3', true);
  await expectOneShop(3);
  expect(ani.store.database.selectOne('SELECT name FROM customers WHERE id = ?', [customer])).toEqual({
    name: 'Pak Joko',
  });
  lost.store.database.close();
});

test('a lost phone hears nothing more of the store, and comes back as another device when it is found', async () => {
  budi = await devices.join();
  await devices.meet();
  const { sync } = ani.store.call;
  expect(await sync.loadStoreDevices()).toHaveLength(2);
  await sync.removeStoreDevice('H2');
  expect(await sync.loadStoreDevices()).toMatchObject([{ deviceCode: 'H1' }]);
  await devices.on(budi, (store) => sell(store, [[oil, 1000]]));
  expect(await devices.sync(budi)).toMatchObject({ lastError: { code: 'UNAUTHENTICATED' } });

  await expect(comeBack(budi, 'H2')).rejects.toMatchObject({ code: 'DEVICE_CODE_TAKEN' });
  await budi.store.call.sync.enableSync('H3', true);
  await expectOneShop(3);
  workAs(ani.store, addStaff(ani.store, 'Joko', 'ADMIN'));
  await expect(sync.removeStoreDevice('H3')).rejects.toMatchObject({ code: 'FORBIDDEN' });
});

test('a phone that was silent for months comes back with a code, loses nothing, and takes nothing back', async () => {
  const siti = addCustomer(ani.store, 'Siti', { phone: '0811' });
  const changeSiti = (device: Device, change: Partial<Row<'customers'>>) =>
    devices.on(device, ({ database }) => updateWhere(database, 'customers', change, 'id = ?', [siti]));
  budi = await devices.join();
  await devices.meet();
  await changeSiti(ani, { phone: '0822' });
  await changeSiti(budi, { address: 'Jl. Mawar 1' });
  await devices.on(budi, (store) => sell(store, [[oil, 1000]]));
  for (let month = 0; month < 5; month++) {
    devices.time += 31 * 86_400_000;
    await devices.sync(ani);
  }
  await devices.on(budi, ({ database }) => forgetOldPartChanges(database));
  expect(await devices.sync(budi)).toMatchObject({
    lastError: { code: 'UNAUTHENTICATED' },
    pendingCount: expect.any(Number),
  });
  const { deviceId } = loadSyncSettings(budi.store.database);
  await comeBack(budi, 'H2');
  expect(loadSyncSettings(budi.store.database).deviceId).toBe(deviceId);
  await expectOneShop(3);
  const known = ani.store.database.selectOne('SELECT phone, address FROM customers WHERE id = ?', [siti]);
  expect(known).toEqual({ phone: '0822', address: 'Jl. Mawar 1' });
});

test('the only phone of a shop that has rested for months gets back to its place by a code from the operator', async () => {
  const { deviceId } = loadSyncSettings(ani.store.database);
  devices.time += 121 * 86_400_000;
  expect(await devices.sync(ani)).toMatchObject({ lastError: { code: 'UNAUTHENTICATED' } });
  await ani.store.call.sync.comeBackByCode(String((await makeOperatorCode(database, storeId))?.code));
  await ani.store.call.sync.enableSync('H1', true);
  expect(loadSyncSettings(ani.store.database)).toMatchObject({ deviceId, storeId });
  // Whoever is signed in here, an owner's PIN is none of their business.
  expect(await ani.store.call.staff.listOwnersForNewPin()).toEqual([]);
  await devices.sync(ani);
});

test('a phone that was never away stays who it is, whichever code it enters', async () => {
  budi = await devices.join();
  const before = loadSyncSettings(budi.store.database).deviceId;
  await comeBack(budi, 'H2');
  expect(loadSyncSettings(budi.store.database).deviceId).toBe(before);
  // What the phones do in the background ends before their stores are closed.
  for (const device of devices.all) await devices.sync(device);
});
