import { expect, test, vi } from 'vitest';
import { loadUserSession } from '../../core/session.ts';
import { SyncedDevices } from '../../testing/synced-devices.ts';
import { addGoods } from '../../testing/test-products.ts';
import { addStaff } from '../../testing/test-staff.ts';
import { openFreshDevice, openWorkshop, startRestored, type TestStore, testPin } from '../../testing/test-store.ts';
import { backupName } from './backup-names.ts';

const workOn = async (store: TestStore, day: string) => {
  vi.setSystemTime(`${day}T03:00:00Z`);
  await addGoods(store, { name: `Oli ${day}` });
};
const onlyHereSince = async ({ call }: TestStore, day: string) => {
  vi.setSystemTime(`${day}T04:00:00Z`);
  const onlyHere = await call.dataIo.loadOnlyHereSince();
  return onlyHere && `${onlyHere.since.slice(0, 10)}${onlyHere.isOnServer ? ', on the server' : ''}`;
};

test('who may handle backups hears of three days of work that are on the phone alone, and later of two weeks', async () => {
  const store = openWorkshop();
  const { services, call } = store;
  expect(await onlyHereSince(store, '2026-02-28')).toBeNull();
  await workOn(store, '2026-03-01');
  const early = await call.dataIo.makeBackup();
  expect(await onlyHereSince(store, '2026-03-03')).toBeNull();
  expect(await onlyHereSince(store, '2026-03-04')).toBe('2026-03-01');
  await workOn(store, '2026-03-08');

  const owner = services.session;
  services.session = loadUserSession(store.database, addStaff(store, 'Budi', 'CASHIER'));
  expect(await onlyHereSince(store, '2026-03-15')).toBeNull();
  services.session = owner;

  await call.dataIo.makeBackup();
  expect(await onlyHereSince(store, '2026-03-22')).toBe('2026-03-01');
  // An old file holds no later work, and one with a wrong date may not count for years.
  await call.dataIo.noteBackupSent(early);
  await call.dataIo.noteBackupSent('kovani-20300101-080000.sqlite');
  expect(await onlyHereSince(store, '2026-03-21')).toBeNull();
  expect(await onlyHereSince(store, '2026-03-22')).toBe('2026-03-08');
  await call.dataIo.noteBackupSent(await call.dataIo.makeBackup());
  await call.dataIo.noteBackupSent(early);
  expect(await onlyHereSince(store, '2026-04-22')).toBeNull();
});

test.each(['rusak', 'sebelum-pulihkan', 'sebelum-gabung'] as const)(
  'a backup "%s" keeps no work safe',
  async (kind) => {
    const store = openWorkshop();
    await workOn(store, '2026-03-01');
    await store.call.dataIo.noteBackupSent(backupName(new Date(), kind));
    expect(await onlyHereSince(store, '2026-04-01')).toBe('2026-03-01');
  },
);

test('a shop that was only set up has nothing to lose', async () => {
  const store = openFreshDevice();
  const owner = { name: 'Ani', phone: null, username: 'ani', pin: testPin };
  vi.setSystemTime('2026-03-01T03:00:00Z');
  await store.call.workshop.setUpWorkshop({
    store: { name: 'Bengkel Maju', address: null, phone: null },
    owner,
    workshopMode: 'MOTOR',
    heardFrom: null,
  });
  await store.call.staff.signOut();
  await store.call.staff.signIn(owner.username, owner.pin);
  expect(await onlyHereSince(store, '2026-04-01')).toBeNull();
});

test('a restored store is known to lie elsewhere as far as it does', async () => {
  const store = openWorkshop();
  await workOn(store, '2026-03-01');
  const backup = await store.call.dataIo.makeBackup();
  await workOn(store, '2026-03-02');
  const file = await store.backupFiles.open(backup);
  await store.call.dataIo.noteBackupSent(await store.call.dataIo.makeBackup());
  const ownerOf = (restored: TestStore) => {
    const { id } = restored.database.selectOne('SELECT id FROM users') as { id: string };
    restored.services.session = loadUserSession(restored.database, id);
    return restored;
  };
  await expect(store.call.dataIo.restoreBackup(backup, null)).rejects.toThrow('the app has ended');
  expect(await onlyHereSince(ownerOf(startRestored(store)), '2026-04-01')).toBeNull();

  const newPhone = openFreshDevice();
  await expect(newPhone.call.dataIo.restoreBackup(file as Blob, null)).rejects.toThrow('the app has ended');
  const restored = ownerOf(startRestored(newPhone));
  expect(await onlyHereSince(restored, '2026-04-01')).toBeNull();
  await workOn(restored, '2026-04-02');
  expect(await onlyHereSince(restored, '2026-04-16')).toBe('2026-04-02');
});

test('what a server has is safe, also after the phone has left it', async () => {
  const devices = new SyncedDevices(Date.parse('2026-03-01T01:00:00Z'));
  const ani = await devices.begin();
  await devices.on(ani, (store) => addGoods(store, { name: 'Oli' }));
  await devices.meet();
  const budi = await devices.join();
  await devices.sync(ani);
  expect(await onlyHereSince(budi.store, '2026-04-01')).toBeNull();
  expect(await onlyHereSince(ani.store, '2026-04-01')).toBeNull();
  vi.setSystemTime('2026-03-01T02:00:00Z');
  await devices.on(ani, ({ call }) => call.sync.disableSync());
  expect(await onlyHereSince(ani.store, '2026-04-01')).toBeNull();
  await workOn(ani.store, '2026-04-02');
  expect(await onlyHereSince(ani.store, '2026-04-16')).toBe('2026-04-02');
});

test('the owner is asked for a code on paper while nothing but this phone leads to what the server has', async () => {
  const devices = new SyncedDevices(Date.parse('2026-03-01T01:00:00Z'));
  const ani = await devices.begin();
  const { call, services, database } = ani.store;
  const heardOn = async (day: string) => {
    devices.time = Date.parse(`${day}T03:00:00Z`);
    await devices.sync(ani);
    return onlyHereSince(ani.store, day);
  };
  await devices.on(ani, (store) => addGoods(store, { name: 'Oli' }));
  expect(await heardOn('2026-03-14')).toBeNull();
  expect(await heardOn('2026-03-15')).toBe('2026-03-01, on the server');
  const owner = services.session;
  services.session = loadUserSession(database, addStaff(ani.store, 'Dewi', 'ADMIN'));
  expect(await onlyHereSince(ani.store, '2026-03-15')).toBeNull();
  services.session = owner;

  await devices.on(ani, () => call.sync.makeJoinCode(true));
  expect(await onlyHereSince(ani.store, '2026-03-15')).toBeNull();
  await devices.join();
  // This makes the code worthless, too.
  await devices.on(ani, () => call.sync.removeStoreDevice('H2'));
  expect(await heardOn('2026-03-16')).toBe('2026-03-01, on the server');
  await devices.join();
  expect(await heardOn('2026-04-12')).toBeNull();
  expect(await heardOn('2026-04-14')).toBe('2026-03-01, on the server');
  await call.dataIo.noteBackupSent(await call.dataIo.makeBackup());
  expect(await heardOn('2026-04-15')).toBeNull();
});
