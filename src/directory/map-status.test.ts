/*
 * Checks which outlet stands for the business on the map, and which outlets a user may look after.
 * Both answers depend on the rights of the signed-in user, so the same store answers differently
 * after workAs. The warehouses are there to show that they don't count as stores, even when the
 * device works in one.
 */
import { expect, test } from 'vitest';
import { listedProfile } from '../../server/testing/public-profile.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('the business stands on the map with its only outlet, or with the one at which somebody works', async () => {
  const store = openWorkshop();
  const { call, database } = store;
  const outletId = currentLocationId(database);
  const status = (id: string | null = null) => call.directory.loadMapStatus(id);
  const warehouse = addOutlet(store, 'Gudang', { type: 'WAREHOUSE' });
  manageOutlet(database, warehouse);
  await call.directory.saveMapProfile(outletId, listedProfile);
  // The device works in the warehouse, yet the shop is meant: with a single open store the current
  // location plays no part.
  expect(await status()).toEqual({
    outletId,
    outletName: 'Toko Utama',
    severalOutlets: false,
    isListed: true,
    text: 'Tampil di peta Kovani',
  });

  const east = addOutlet(store, 'Timur');
  // With two stores the current location decides, but it is still the warehouse, which is neither
  // of them.
  expect(await status()).toBeNull();
  manageOutlet(database, east);
  expect(await status()).toMatchObject({ outletId: east, severalOutlets: true, isListed: false });
  // A given id skips that choice, so even a warehouse gets its status.
  expect(await status(warehouse)).toMatchObject({ text: 'Gudang tidak tampil di peta' });
  expect(await status('gone')).toBeNull();

  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect(await status()).toBeNull();
});

test('a manager looks after the public pages of the outlets that they lead', async () => {
  const store = openWorkshop();
  const east = addOutlet(store, 'Timur');
  addOutlet(store, 'Gudang', { type: 'WAREHOUSE' });
  expect(await store.call.directory.listMapOutlets()).toEqual([currentLocationId(store.database), east]);
  // Managers may change profiles, but only within their own outlets, so the main one drops out
  // here.
  workAs(store, addStaff(store, 'Budi', 'MANAGER', { location_ids_json: JSON.stringify([east]) }));
  expect(await store.call.directory.listMapOutlets()).toEqual([east]);
  workAs(store, addStaff(store, 'Candra', 'CASHIER'));
  expect(await store.call.directory.listMapOutlets()).toEqual([]);
});
