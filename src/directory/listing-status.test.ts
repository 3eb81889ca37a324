/*
 * Checks the listing status of one outlet in a test store. What it tells of the last publication
 * follows the stored push state and the sync switch, and whether a review is asked follows the
 * consent version and the rights of the signed-in user. The setup gives each test a new workshop
 * whose outlet was saved as listed, at a set time. Steps within a test build on the ones before,
 * so their order matters.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { listedProfile } from '../../server/testing/public-profile.ts';
import { currentLocationId } from '../core/location.ts';
import { updateSyncSettings } from '../core/sync-settings.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { updatePublicProfilePushState } from './publishing/push-state.ts';

let store: TestStore;
let outletId: string;
beforeEach(async () => {
  vi.setSystemTime('2026-03-05T03:00:00Z');
  store = openWorkshop();
  outletId = currentLocationId(store.database);
  await store.call.directory.saveMapProfile(outletId, { ...listedProfile, listed: true });
});

const status = () => store.call.directory.loadListingStatus(outletId);

test('the owner reads where customers find the outlet, and how its last publication went', async () => {
  const { database } = store;
  // The outlet is listed by its own row, but its address comes from the push state, which holds
  // nothing for it yet.
  expect(await status()).toMatchObject({ isListed: true, url: null, warnings: [], lastPublication: null });

  const sentAt = '2026-03-05T03:01:00.000Z';
  const found = {
    state: 'LISTED',
    url: 'https://server.test/toko/bandung/ani',
    warnings: ['Foto?'],
    hiddenReason: null,
  };
  updatePublicProfilePushState(database, { sentAt, outlets: { [outletId]: found } });
  const sent = { url: found.url, warnings: ['Foto?'], lastPublication: { at: sentAt, problem: null } };
  expect(await status()).toMatchObject(sent);

  const failedAt = '2026-03-05T04:00:00.000Z';
  // The first two codes have a text of their own; the third has none and gets the general one.
  // Once there is a failure, its time is told instead of that of the earlier success.
  for (const [lastError, problem] of [
    ['STORE_DELETED', 'toko tidak aktif di server'],
    ['UNKNOWN_DEVICE', 'server tidak mengenal HP ini, masuk lagi di Pengaturan → Sinkronisasi'],
    ['SERVER_UNREACHABLE', 'belum tersambung ke internet atau server sibuk'],
  ] as const) {
    updatePublicProfilePushState(database, { failedAt, lastError });
    expect((await status()).lastPublication).toEqual({ at: failedAt, problem });
  }
  // Then the profile travels with everything else, and the sync screen tells how that goes.
  updateSyncSettings(database, { enabled: true });
  expect((await status()).lastPublication).toBeNull();
});

test('who agreed to less than is shown today is asked once to look at it', async () => {
  const { call, database } = store;
  const outlet = () => database.selectOne('SELECT public_consent_version, version FROM locations');
  expect((await status()).needsReview).toBe(false);
  // The missing consent version is what calls for a review. The row's version is set to 5 so that
  // the confirmations below can be counted.
  database.execute('UPDATE locations SET public_consent_version = NULL, version = 5');
  expect((await status()).needsReview).toBe(true);

  // The row is still the same, but a cashier may not change the profile and so isn't asked.
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect((await status()).needsReview).toBe(false);
  await expect(call.directory.confirmPublicConsent(outletId)).rejects.toMatchObject({ code: 'FORBIDDEN' });

  workAs(store, addStaff(store, 'Dewi', 'MANAGER'));
  // Only the first confirmation writes: the second returns false and leaves the row alone, which
  // is why the version ends at 6 and not at 7.
  expect(await call.directory.confirmPublicConsent(outletId)).toBe(true);
  expect(await call.directory.confirmPublicConsent(outletId)).toBe(false);
  expect(outlet()).toEqual({ public_consent_version: 2, version: 6 });
});
