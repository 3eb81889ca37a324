import { afterEach, expect, test, vi } from 'vitest';
import { backUpStore } from '../../../server/testing/lost-store.ts';
import { loadSyncSettings } from '../../core/sync-settings.ts';
import { SyncedDevices } from '../../testing/synced-devices.ts';
import { addGoods } from '../../testing/test-products.ts';
import { sell, type TestSale } from '../../testing/test-sales.ts';
import { openWorkshop, startRestored, testPin } from '../../testing/test-store.ts';

afterEach(() => vi.useRealTimers());

test('a phone that goes back to its backup hears what it had sent since, and numbers on from there', async () => {
  const devices = new SyncedDevices();
  const ani = await devices.begin();
  const budi = await devices.join();
  const goods = { name: 'Oli', sellPrice: 50_000, initialStockMilli: 10_000 };
  const oil = (await devices.on(ani, (store) => addGoods(store, goods))) as string;
  const sellOne = () => devices.on(ani, (store) => sell(store, [[oil, 1000]])) as Promise<TestSale>;
  await sellOne();
  await devices.meet();
  const backup = (await devices.on(ani, ({ call }) => call.dataIo.makeBackup())) as string;

  const { saleId } = await sellOne();
  await devices.meet();
  expect(await devices.on(ani, ({ call }) => call.dataIo.restoreBackup(backup, null))).toBeNull();
  devices.goOnWith(ani, startRestored(ani.store));
  // Before it has met anybody.
  await sellOne();
  await devices.meet();
  expect(await devices.on(budi, ({ call }) => call.sales.voidSale(saleId, 'Salah'))).not.toBeNull();
  await devices.meet();

  const known = devices.all.map(({ store: { database } }) => ({
    sales: database.selectAll('SELECT number, status FROM sales ORDER BY number'),
    stock: database.selectOne('SELECT on_hand_milli FROM stock_levels WHERE variant_id = ?', [oil]),
  }));
  const numberOf = (count: number) => `INV-H1-20260302-000${count}`;
  expect(known[0]).toEqual({
    sales: [
      { number: numberOf(1), status: 'COMPLETED' },
      { number: numberOf(2), status: 'VOIDED' },
      { number: numberOf(3), status: 'COMPLETED' },
    ],
    stock: { on_hand_milli: 8000 },
  });
  expect(known[1]).toEqual(known[0]);
});

test('a phone that goes back to its backup before it could tell a server what that had lost tells it then', async () => {
  const devices = new SyncedDevices();
  const ani = await devices.begin();
  const goBack = await backUpStore(String(loadSyncSettings(ani.store.database).storeId));
  await devices.on(ani, (store) => addGoods(store, { name: 'Oli' }));
  await devices.sync(ani);
  const backup = (await devices.on(ani, ({ call }) => call.dataIo.makeBackup())) as string;
  await goBack();
  await devices.on(ani, ({ call }) => call.sync.disableSync());
  await devices.on(ani, ({ call }) => call.sync.enableSync('H1'));
  expect(await devices.on(ani, ({ call }) => call.dataIo.restoreBackup(backup, null))).toBeNull();
  devices.goOnWith(ani, startRestored(ani.store));
  await devices.sync(ani);
  const budi = await devices.join();
  expect(budi.store.database.selectAll("SELECT name FROM items WHERE name = 'Oli'")).toHaveLength(1);
});

test('a phone that restores the file of another one needs a code to share the store again, also once that is undone', async () => {
  const devices = new SyncedDevices();
  const first = openWorkshop();
  // From before the store was shared, as it lies in the owner's chats.
  const file = first.backupFiles.files.get(await first.call.dataIo.makeBackup()) as Blob;
  const ani = await devices.begin(() => first);
  const budi = await devices.join();
  const { dataIo } = budi.store.call;
  expect(await dataIo.loadRestoreQuestion(file)).toMatchObject({ sharesStore: true, leavesSharedStore: true });
  expect(await dataIo.loadRestoreQuestion(await dataIo.makeBackup())).toMatchObject({
    sharesStore: true,
    leavesSharedStore: false,
  });

  /** Gives what was there until then. */
  const restore = async (backup: Blob) => {
    const { files } = budi.store.backupFiles;
    expect(await devices.on(budi, ({ call }) => call.dataIo.restoreBackup(backup, null))).toBeNull();
    devices.goOnWith(budi, startRestored(budi.store));
    await expect(budi.store.call.sync.enableSync('H3')).rejects.toMatchObject({ code: 'UNKNOWN_DEVICE' });
    return [...files.values()].at(-1) as Blob;
  };
  await restore(await restore(file));
  const { code } = await ani.store.call.sync.makeJoinCode(false);
  await budi.store.call.sync.comeBackByCode(code);
  await budi.store.call.sync.enableSync('H3', true);
  await devices.on(ani, (store) => addGoods(store, { name: 'Oli' }));
  await devices.meet();
  expect(budi.store.database.selectAll("SELECT name FROM items WHERE name = 'Oli'")).toHaveLength(1);
});

test('a new phone with an old file that was let in and shut out again opens no second store', async () => {
  const devices = new SyncedDevices();
  const first = openWorkshop();
  const file = first.backupFiles.files.get(await first.call.dataIo.makeBackup()) as Blob;
  const ani = await devices.begin(() => first);
  await devices.join();
  const phone = await devices.letIn();
  expect(await devices.on(phone, ({ call }) => call.dataIo.restoreBackup(file, null))).toBeNull();
  devices.goOnWith(phone, startRestored(phone.store));
  phone.store.services.session = first.services.session;
  const { sync } = phone.store.call;
  await sync.comeBackByCode((await ani.store.call.sync.makeJoinCode(false)).code);
  await ani.store.call.sync.removeStoreDevice('H2');
  await expect(sync.enableSync('H3', true)).rejects.toMatchObject({ code: 'UNKNOWN_DEVICE' });
});

test('an owner’s new PIN, made with a backup file, holds on all phones once that one has come back to them', async () => {
  const devices = new SyncedDevices();
  const ani = await devices.begin();
  await ani.store.call.staff.signIn('ani', testPin);
  const file = ani.store.backupFiles.files.get(await ani.store.call.dataIo.makeBackup()) as Blob;
  await devices.sync(ani);
  const phone = await devices.letIn();
  const newPin = { ownerId: ani.store.context.session.userId, pin: '8642' };
  expect(await devices.on(phone, ({ call }) => call.dataIo.restoreBackup(file, null, newPin))).toBeNull();
  devices.goOnWith(phone, startRestored(phone.store));
  await phone.store.call.staff.signIn('ani', newPin.pin);
  await phone.store.call.sync.comeBackByCode((await ani.store.call.sync.makeJoinCode(false)).code);
  await phone.store.call.sync.enableSync('H3', true);
  await devices.meet();
  for (const { store } of devices.all) await store.call.staff.signIn('ani', newPin.pin);
});
