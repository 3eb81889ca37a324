/*
 * Checks which outlet a device works in, and what receipts then say of it. An outlet managed from
 * the device goes first, then the one it is tied to, then the main or oldest one. Each test starts
 * with a fresh workshop, whose only outlet is remembered as the main one.
 */
import { beforeEach, expect, test } from 'vitest';
import { addOutlet } from '../testing/test-staff.ts';
import { openFreshDevice, openWorkshop, type TestStore } from '../testing/test-store.ts';
import { businessInfoFor } from './business-info.ts';
import { clearManagedOutlet, currentLocationId, deviceLocationId, manageOutlet } from './location.ts';
import { currentLocationOrNull, outletLabel } from './outlets.ts';
import { writeSetting } from './settings.ts';
import { updateSyncSettings } from './sync-settings.ts';

let store: TestStore;
let main: string;
beforeEach(() => {
  store = openWorkshop();
  main = currentLocationId(store.database);
});

test('the outlet to which the device is tied goes before the main one, even when it was closed since', () => {
  const { database } = store;
  const east = addOutlet(store, 'Timur', { deleted_at: '2026-01-01T00:00:00.000Z', code: 'TMR' });
  // The lookup of a tied outlet doesn't ask whether it was deleted, so this one still counts.
  writeSetting(database, 'device.location', { locationId: east });
  expect(outletLabel(currentLocationOrNull(database) as { name: string; code: string })).toBe('Timur (TMR)');

  // Once syncing is on, the outlet in the sync settings decides and "device.location" is passed
  // over. An empty id there ties the device to nothing.
  updateSyncSettings(database, { enabled: true, locationId: '' });
  expect([deviceLocationId(database), currentLocationId(database)]).toEqual([null, main]);
  updateSyncSettings(database, { locationId: east });
  expect(currentLocationId(database)).toBe(east);
  // No row has this id, so the main outlet steps in.
  updateSyncSettings(database, { locationId: 'gone' });
  expect(currentLocationId(database)).toBe(main);
});

test('an outlet that is managed from here goes first while it is open', () => {
  const { database } = store;
  const east = addOutlet(store, 'Timur');
  manageOutlet(database, east);
  expect(currentLocationId(database)).toBe(east);
  database.execute('UPDATE locations SET active = 0 WHERE id = ?', [east]);
  expect(currentLocationId(database)).toBe(main);
  // The device still remembers the outlet as managed, so opening it again would put it first;
  // clearing is what brings the main one back.
  database.execute('UPDATE locations SET active = 1');
  clearManagedOutlet(database);
  expect(currentLocationId(database)).toBe(main);
});

test('without a main outlet the oldest counts, and without any there is nowhere to work', () => {
  const { database } = store;
  // With no default left, the order falls to the date of creation, and the outlet added next is
  // given the earlier one.
  database.execute("UPDATE locations SET is_default = 0, created_at = '2026-01-02'");
  const oldest = addOutlet(store, 'Timur', { created_at: '2026-01-01' });
  expect(currentLocationId(database)).toBe(oldest);

  const { database: empty } = openFreshDevice();
  expect(currentLocationOrNull(empty)).toBeNull();
  expect(() => currentLocationId(empty)).toThrow(
    expect.objectContaining({ code: 'SETUP_REQUIRED', message: 'Lokasi toko belum diatur' }),
  );
});

test('receipts name the outlet only where there are several', () => {
  const { database } = store;
  database.execute("UPDATE business_profile SET address = 'Jl. Merdeka 1', phone = '0811', receipt_footer = 'Salam'");
  expect(businessInfoFor(database, main)).toMatchObject({ name: 'Bengkel Maju', outletName: null });

  // The second outlet brings only an address. The phone and the footer still come from the
  // business.
  const east = addOutlet(store, 'Timur', { address: 'Jl. Timur 2' });
  expect(businessInfoFor(database, east)).toEqual({
    name: 'Bengkel Maju · Timur',
    outletName: 'Timur',
    address: 'Jl. Timur 2',
    addressToVisit: 'Jl. Timur 2',
    phone: '0811',
    receiptHeader: null,
    receiptFooter: 'Salam',
  });
  // Without an outlet the business name stands alone, though there are two by now. A device that
  // wasn't set up has an empty name and doesn't fail.
  expect(businessInfoFor(database, null).name).toBe('Bengkel Maju');
  expect(businessInfoFor(openFreshDevice().database, east).name).toBe('');
});
