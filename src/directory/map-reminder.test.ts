/*
 * Follows the map reminder in a test store: which outlets and users it concerns, when only the
 * switch is left to mention, and what brings it back after it was closed. Each test starts with
 * the owner signed in and one outlet that still lacks everything the map needs. The time stands
 * still until a test moves it, and that matters, because only something later than the closing
 * revives the reminder.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { listedProfile } from '../../server/testing/public-profile.ts';
import { currentLocationId } from '../core/location.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { usualMapAnswers } from './new-store-on-map.ts';

let store: TestStore;
let outletId: string;
let ownerId: string;
beforeEach(() => {
  vi.setSystemTime('2026-03-05T03:00:00Z');
  store = openWorkshop();
  outletId = currentLocationId(store.database);
  // Kept because workAs changes who is signed in, and a later step has to return to the owner.
  ownerId = store.context.session.userId;
});

const reminder = () => store.call.directory.loadMapReminder();

test('the owner is reminded of every open outlet that customers can’t find', async () => {
  expect(await reminder()).toMatchObject({
    severalOutlets: false,
    incomplete: [{ id: outletId, name: 'Toko Utama', missing: ['kategori', 'wilayah', 'titik lokasi'] }],
    pendingPoints: [],
  });
  // What isn't listed yet can be complete all the same.
  await store.call.directory.saveMapProfile(outletId, { ...listedProfile, listed: false });
  expect(await reminder()).toBeNull();

  // None of these three is an open store, so their missing details don't matter; "Timur" below is
  // one and brings the reminder back.
  addOutlet(store, 'Gudang', { type: 'WAREHOUSE' });
  addOutlet(store, 'Tutup', { active: false });
  addOutlet(store, 'Arsip', { archived_at: '2026-01-01T00:00:00.000Z' });
  expect(await reminder()).toBeNull();
  addOutlet(store, 'Timur');
  expect(await reminder()).toMatchObject({ severalOutlets: true, incomplete: [{ name: 'Timur' }] });

  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect(await reminder()).toBeNull();
});

test('who wanted the new store on the map is reminded of the switch once nothing else is missing, until it was there', async () => {
  const { putNewStoreOnMap, saveMapProfile } = store.call.directory;
  const save = (listed: boolean) => saveMapProfile(outletId, { ...listedProfile, listed });
  await putNewStoreOnMap(usualMapAnswers('MOTOR'));
  await save(false);
  // Nothing is missing any more, so the outlet is here only because the wish for it was noted.
  expect(await reminder()).toMatchObject({ incomplete: [{ missing: [] }] });
  // Being listed once leaves a consent version behind, and switching off doesn't clear it. From
  // then on the outlet counts as taken off, not as still waiting.
  await save(true);
  await save(false);
  expect(await reminder()).toBeNull();
});

test('once closed, the reminder comes back with the next point that somebody sends, and the next outlet', async () => {
  const { call } = store;
  // Moves the time on by a minute. Without it the closing and the next event would share one time,
  // and an equal time doesn't count as new.
  const pass = () => vi.setSystemTime(Date.now() + 60_000);
  pass();
  await call.directory.dismissMapReminder();
  expect(await reminder()).toBeNull();

  pass();
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  await call.directory.proposePendingPoint(outletId, { latE6: -6_914_744, lngE6: 107_609_810, accuracyM: 8 });
  workAs(store, ownerId);
  expect(await reminder()).toMatchObject({ pendingPoints: [{ locationId: outletId, senderName: 'Budi' }] });

  pass();
  await call.directory.dismissMapReminder();
  expect(await reminder()).toBeNull();
  pass();
  addOutlet(store, 'Timur');
  // One new outlet brings back the whole list, so the first outlet is in it again although it is
  // older than the closing.
  expect((await reminder())?.incomplete).toHaveLength(2);
});
