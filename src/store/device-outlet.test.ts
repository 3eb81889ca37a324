/*
 * Checks how a device learns in which outlet it stands, and when it may move. Each test starts
 * with a fresh workshop of two open outlets, main and east, with the device in main. Tests give
 * the device a sync code, then change outlets and shifts directly in the database, as if another
 * device had done it, and read the outcome from loadRootState. The choice for anybody and the move
 * by the owner end in the same function, so both share its checks on the outlet and on open
 * shifts.
 */
import { beforeEach, expect, test } from 'vitest';
import { currentLocationId } from '../core/location.ts';
import { updateSyncSettings } from '../core/sync-settings.ts';
import { syncAs } from '../testing/test-outlets.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';

let store: TestStore;
let main: string;
let east: string;
beforeEach(() => {
  store = openWorkshop();
  main = currentLocationId(store.database);
  east = addOutlet(store, 'Timur');
});

test('a device says once where it stands, without anybody signed in', async () => {
  const { call } = store;
  // Neither a warehouse nor an inactive outlet may show up in the list of open stores below.
  addOutlet(store, 'Gudang', { type: 'WAREHOUSE' });
  addOutlet(store, 'Lama', { active: false });
  await call.staff.signOut();
  const isAsked = async () => (await call.app.loadRootState()).branchChoiceNeeded;
  // Two shops are open already, but without sync the question isn't put.
  expect(await isAsked()).toBe(false);
  syncAs(store, 'H2');
  // It joined while there was one outlet.
  updateSyncSettings(store.database, { locationId: main });
  // Having a location isn't enough: the question stays until branchChosen is set, which the choice
  // itself does.
  expect(await isAsked()).toBe(true);
  expect(await call.store.listOpenStores()).toMatchObject([
    { name: 'Toko Utama', isDevice: true },
    { name: 'Timur', isDevice: false },
  ]);

  await call.store.chooseDeviceOutlet(east);
  expect([await isAsked(), currentLocationId(store.database)]).toEqual([false, east]);
  await expect(call.store.chooseDeviceOutlet(main)).rejects.toThrow('Cabang HP ini sudah dipilih.');
  // Exactly one entry: the refused second choice wrote nothing. The user is null because nobody is
  // signed in.
  expect(
    store.database.selectAll(
      "SELECT user_id, before_json, after_json FROM audit_logs WHERE entity_id = 'sync.locationId'",
    ),
  ).toEqual([
    {
      user_id: null,
      before_json: JSON.stringify({ locationId: main }),
      after_json: JSON.stringify({ locationId: east }),
    },
  ]);
});

test('a device moves once its own shifts are closed, and asks who works there', async () => {
  const { call, database } = store;
  syncAs(store, 'H2');
  takePayment(store, { CASH: 1000 });
  await call.cash.openShift(0);
  database.execute('UPDATE locations SET active = 0 WHERE id = ?', [east]);
  const close = 'Tutup semua shift yang masih terbuka sebelum memindahkan lokasi perangkat.';
  // The third item of each entry changes the state for the next try. The inactive outlet is named
  // first although a shift is open, because the outlet is checked before the shifts. With H3 as
  // its code, the device no longer finds itself in the number of the shift opened as H2, so the
  // moves below are free.
  await expectRefusals(store, () => call.store.moveDeviceOutlet(east), [
    ['INVALID', 'Lokasi "Timur" tidak aktif', () => database.execute('UPDATE locations SET active = 1')],
    ['INVALID', close, () => syncAs(store, null)],
    // Without a code of its own, the device can't tell which shifts are its.
    ['INVALID', close, () => syncAs(store, 'H3')],
  ]);
  // Where it already stands, it can stay.
  await call.store.moveDeviceOutlet(main);
  // Staying is no move, so neither the open shift stops it nor is anybody signed out.
  expect(await call.app.loadRootState()).toMatchObject({ session: { name: 'Ani' } });

  await call.store.moveDeviceOutlet(east);
  // A real move signs out, as rights may differ in the other outlet.
  expect(await call.app.loadRootState()).toMatchObject({ session: null, outletName: 'Timur' });
  await call.staff.signIn('ani', testPin);
  await expect(call.store.moveDeviceOutlet('gone')).rejects.toThrow('Lokasi tidak ditemukan');
});

test('a device whose outlet is no shop any more asks where it is, once its shifts are closed', async () => {
  const { call, database } = store;
  syncAs(store, 'H2');
  await call.store.moveDeviceOutlet(east);
  await call.staff.signIn('ani', testPin);
  takePayment(store, { CASH: 1000 });
  await call.cash.openShift(0);
  // On another device.
  database.execute("UPDATE locations SET type = 'WAREHOUSE' WHERE id = ?", [east]);
  // The open shift holds the question back, so that whoever is signed in can still close it.
  expect(await call.app.loadRootState()).toMatchObject({ branchChoiceNeeded: false, session: { name: 'Ani' } });
  database.execute("UPDATE shifts SET status = 'CLOSED'");
  // With no open shift left the outlet counts as lost, and the session is gone too.
  expect(await call.app.loadRootState()).toMatchObject({ branchChoiceNeeded: true, session: null });
  await call.store.chooseDeviceOutlet(main);
  expect(await call.app.loadRootState()).toMatchObject({ branchChoiceNeeded: false });
  expect(currentLocationId(database)).toBe(main);
});

test('a device whose outlet is closed for a time learns that it comes back by itself', async () => {
  const { call, database } = store;
  syncAs(store, 'H2');
  await call.store.moveDeviceOutlet(east);
  const change = (sql: string) => database.execute(`UPDATE locations SET ${sql} WHERE id = ?`, [east]);
  change('active = 0');
  // Both hold at once: the device may be given another outlet, or wait for the named one.
  expect(await call.app.loadRootState()).toMatchObject({ branchChoiceNeeded: true, pausedOutletName: 'Timur' });
  change('active = 1');
  // The device's location was never cleared, so opening the outlet again is enough and no choice
  // is needed.
  expect(await call.app.loadRootState()).toMatchObject({ branchChoiceNeeded: false, pausedOutletName: null });
  expect(currentLocationId(database)).toBe(east);
  // An archived outlet is closed for good, so its name is no longer given, while the question
  // remains.
  change("active = 0, archived_at = '2026-01-01'");
  expect(await call.app.loadRootState()).toMatchObject({ branchChoiceNeeded: true, pausedOutletName: null });
});

test('a device that stops syncing stays where it is until somebody moves it', async () => {
  const { call, database } = store;
  syncAs(store, 'H2');
  await call.store.moveDeviceOutlet(east);
  await call.staff.signIn('ani', testPin);
  await call.sync.disableSync();
  // Switching sync off leaves the location in place; only the move below changes it.
  expect(currentLocationId(database)).toBe(east);
  await call.store.moveDeviceOutlet(main);
  expect(currentLocationId(database)).toBe(main);
});
