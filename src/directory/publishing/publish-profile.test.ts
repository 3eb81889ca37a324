/*
 * Pins down when a store's profile is sent to the directory, what it contains and what the device
 * remembers afterwards. The tests change a store, publish, and then check the result code, the
 * push state or the page that the server code renders. Scripted answers serve where only the
 * device's side matters, and `SyncedDevices` where several devices share a store. The helpers read
 * `store` and `outletId` at the time of the call, so a test that changes to another store has to
 * assign these first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createPages } from '../../../server/directory/pages.ts';
import { findOutletPage } from '../../../server/directory/public-outlets.ts';
import { listedProfile } from '../../../server/testing/public-profile.ts';
import { database as serverDatabase } from '../../../server/testing/test-database.ts';
import { startServer } from '../../../server/testing/test-server.ts';
import { insertRow } from '../../core/database/rows.ts';
import { currentLocationId } from '../../core/location.ts';
import type { PublicProfileRequest } from '../../core/server-api/directory.ts';
import { type Answers, answerWith } from '../../testing/scripted-server.ts';
import { type Device, SyncedDevices } from '../../testing/synced-devices.ts';
import { addProduct, goods, unitId, withVariants } from '../../testing/test-products.ts';
import { addOutlet } from '../../testing/test-staff.ts';
import { openFreshDevice, openWorkshop, startRestored, type TestStore } from '../../testing/test-store.ts';
import type { MapProfile } from '../map-profile.ts';
import { buildPublicProfile } from './public-profile.ts';
import { publishPublicProfile, publishWhenDue } from './publish-profile.ts';
import { loadPublicProfilePushState } from './push-state.ts';

const hour = 3_600_000;

let store: TestStore;
let outletId: string;
beforeEach(() => {
  vi.setSystemTime('2026-03-05T03:00:00Z');
  store = openWorkshop();
  outletId = currentLocationId(store.database);
});

const list = (listed = true) => store.call.directory.saveMapProfile(outletId, { ...listedProfile, listed });
/**
 * Without `force` the push itself decides whether there is anything to send or whether it must
 * still wait; the code it returns is what most tests look at.
 */
const publish = async (force?: boolean) => (await publishPublicProfile(store.services, { force })).code;
const state = () => loadPublicProfilePushState(store.database);
/**
 * Moves the faked clock without running timers, so nothing is published until a test asks for it.
 */
const pass = (milliseconds: number) => vi.setSystemTime(Date.now() + milliseconds);

/**
 * A server that accepts the push. The 7 among the warnings is there on purpose: what isn't a
 * string must not reach the kept state.
 */
const taken: Answers = {
  store: () => ({ token: 't' }),
  'public-profile': () => ({
    results: [{ locationId: outletId, state: 'LISTED', citySlug: 'kota-bandung', slug: 'ani', warnings: ['Foto?', 7] }],
  }),
};

// Runs against the real server code, from the first registration to the page. The publish before
// `list` must do no harm, and taking the outlet off must both remove the page and empty the
// remembered outlets.
test('a workshop that nobody has connected to anything is on the map a minute after its owner says so', async () => {
  store.server.answer = startServer();
  await publishWhenDue(store.services);
  await list();
  await publishWhenDue(store.services);
  const { due, outlets } = state();
  const url = outlets[outletId]?.url ?? '';
  expect([due, url]).toEqual([false, expect.stringContaining('https://server.test/toko/kota-bandung/bengkel-maju-')]);
  const visit = async () => (await createPages(serverDatabase).request(new URL(url).pathname)).status;
  expect(await visit()).toBe(200);
  await list(false);
  await publishWhenDue(store.services);
  expect([await visit(), state().outlets]).toEqual([404, {}]);
});

// A second outlet makes the heading name the outlet beside the business. In the chat link the
// dashes go and the leading 0 becomes 62.
test('the page has the name and the number that the form shows', async () => {
  store.server.answer = startServer();
  store.database.execute("UPDATE locations SET phone = '0812-3456-7890'");
  addOutlet(store, 'Cimahi');
  await list();
  await publishWhenDue(store.services);
  const page = await createPages(serverDatabase).request(new URL(String(state().outlets[outletId]?.url)).pathname);
  const text = await page.text();
  expect(text).toContain('<h1>Bengkel Maju · Toko Utama</h1>');
  expect(text).toContain('https://wa.me/6281234567890');
});

test('only what has changed is sent, and once a week that the shop is still there', async () => {
  const asked = answerWith(store, taken);
  // Even a forced push sends nothing for a store that has never been listed, so this one isn't
  // among the requests counted at the end.
  expect(await publish(true)).toBe('NOT_LISTED');
  await list();
  expect(await publish()).toBe('SENT');
  // The address is put together from the server's own, the city slug and the outlet's slug.
  expect(state()).toMatchObject({
    sentAt: '2026-03-05T03:00:00.000Z',
    due: false,
    outlets: {
      [outletId]: {
        state: 'LISTED',
        url: 'https://server.test/toko/kota-bandung/ani',
        warnings: ['Foto?'],
        hiddenReason: null,
      },
    },
  });
  // One millisecond short of a week after the last push.
  pass(7 * 24 * hour - 1);
  expect(await publish()).toBe('UNCHANGED');
  // Forcing sends the same profile again and starts the week anew, which is why a whole week has
  // to pass before the next one goes out by itself.
  expect(await publish(true)).toBe('SENT');
  pass(7 * 24 * hour);
  expect(await publish()).toBe('SENT');
  // One more push takes the outlet off the directory.
  await list(false);
  // The directory has to hear of the removal once; after that there is nothing left to tell, and
  // forcing doesn't change this.
  expect(await publish()).toBe('SENT');
  expect(await publish(true)).toBe('NOT_LISTED');
  // The first push, the forced one, the weekly one and the removal; the refusals before and after
  // never reached the server.
  expect(asked.filter(({ what }) => what === 'public-profile')).toHaveLength(4);
});

// The backup is made before the listing, so the restored store knows nothing of it, while the
// directory still shows the page.
test('who goes back to a backup from before the listing is off the map again', async () => {
  const backup = await store.call.dataIo.makeBackup();
  pass(hour);
  await list();
  answerWith(store, taken);
  expect(await publish()).toBe('SENT');
  const listed = store.backupFiles.files.get(await store.call.dataIo.makeBackup()) as Blob;
  await expect(store.call.dataIo.restoreBackup(backup, null)).rejects.toMatchObject({ code: 'STARTED_AGAIN' });
  store = startRestored(store);
  answerWith(store, taken);
  // The first push after the restore takes the outlet off, and the second finds nothing listed.
  expect([await publish(), await publish()]).toEqual(['SENT', 'NOT_LISTED']);

  // A new phone has told the server nothing yet.
  store = openFreshDevice();
  await expect(store.call.dataIo.restoreBackup(listed, null)).rejects.toMatchObject({ code: 'STARTED_AGAIN' });
  store = startRestored(store);
  answerWith(store, taken);
  // Here the backup does contain the listing. It is sent once from the new phone, even though
  // nothing was edited there, and then counts as known.
  expect([await publish(), await publish()]).toEqual(['SENT', 'UNCHANGED']);
});

// No answer is scripted at first, so each push fails as unreachable.
test('after each failure the next try waits longer, unless somebody has changed something', async () => {
  await list();
  // The wait doubles from one hour and stops growing at 24. Each round checks both sides of the
  // limit: one millisecond early it still waits, and on the hour the next round's push is tried,
  // and fails again.
  for (const hours of [1, 2, 4, 8, 16, 24, 24]) {
    expect(await publish()).toBe('FAILED');
    pass(hours * hour - 1);
    expect(await publish()).toBe('WAIT');
    pass(1);
  }
  expect(state()).toMatchObject({ lastError: 'SYNC_UNREACHABLE', failures: 7, due: false });
  // Forcing skips the wait, and the new failure is stamped with the present time. With the clock
  // then set back a day, that failure lies in the future and must not block the unforced push.
  expect(await publish(true)).toBe('FAILED');
  // A clock that was ahead holds nothing up.
  pass(-24 * hour);
  answerWith(store, taken);
  expect(await publish()).toBe('SENT');
  expect(state()).toMatchObject({ failedAt: null, lastError: null, failures: 0 });
});

// Guards against a lost update: finishing a push must not clear a mark that was set after its
// content had been read.
test('what changes while the profile is on its way is sent next', async () => {
  await list();
  answerWith(store, {
    ...taken,
    'public-profile': () => {
      // Even an empty choice marks the profile as due, here while the request is still being
      // answered.
      store.call.directory.setPublicPriceItems([]);
      return {};
    },
  });
  await publishWhenDue(store.services);
  expect(state().due).toBe(true);
});

// The server builds the prices from synced rows by itself, so they are compared with what the
// device would have sent.
test('where devices share the store, the server publishes what they sync', async () => {
  const devices = new SyncedDevices();
  const phone = await devices.begin();
  store = phone.store;
  outletId = currentLocationId(store.database);
  const oil = addProduct(store, goods({ name: 'Oli', unitId: unitId(store, 'btl'), sellPrice: 60_000 }));
  const wash = addProduct(store, withVariants([{ name: 'Motor' }, { name: 'Mobil', sellPrice: 1 }], { name: 'Cuci' }));
  const stamps = { created_at: '2026-03-01', updated_at: '2026-03-01' };
  const [motor, mobil] = wash.variantIds as [string, string];
  const here = { location_id: outletId, ...stamps };
  // Motor gets a price of its own at this outlet, and Mobil a price change that has already
  // started, so both the server and the device must look further than the variants' own prices.
  insertRow(store.database, 'location_prices', { id: 'p', variant_id: motor, price: 15_000, ...here });
  insertRow(store.database, 'price_changes', {
    id: 'c',
    variant_id: mobil,
    price: 12_000,
    starts_at: '2026',
    ...stamps,
  });
  await list();
  await store.call.directory.setPublicPriceItems([wash.itemId, oil.itemId]);

  // Until the changes have left this device, there is nothing to publish.
  expect(await publish(true)).toBe('CLOUD');
  // The mark stays, so that the next `publishWhenDue` after the sync tries again.
  expect(state()).toMatchObject({ due: true, outlets: {} });
  await devices.sync(phone);
  await publishWhenDue(store.services);
  const { due, cloud, outlets } = state();
  expect([due, cloud, outlets[outletId]?.state]).toEqual([false, true, 'LISTED']);
  const slug = outlets[outletId]?.url?.split('/').at(-1) as string;
  const { prices } = (await findOutletPage(serverDatabase, slug)) ?? {};
  const known = publicOutlets().flatMap((outlet) => (outlet.listed ? outlet.prices : []));
  // The page shows no variant by itself.
  expect(prices).toEqual(
    known.map(({ itemId: _, variants, ...price }) => ({ ...price, variants: variants.slice(0, 1) })),
  );
  // The item's price is the lowest of its variants: of 15_000 for Motor and 12_000 for Mobil it is
  // 12_000, although the one variant kept on the page is Motor.
  expect(prices).toMatchObject([{ name: 'Cuci', price: 12_000, variants: [{ price: 15_000 }] }, { unit: 'Botol' }]);

  // That the shop is still there is said also while a sale waits to be sent.
  devices.time += 8 * 24 * hour;
  // Leaves a change on the phone that hasn't been synced, eight days after the last contact, when
  // the weekly sign of life is overdue.
  await devices.on(phone, () => addProduct(store, goods({ name: 'Busi' })));
  expect(await publish()).toBe('CLOUD');
  expect(state().lastHeartbeatAt).toBe(new Date(devices.time).toISOString());

  phone.isOnline = false;
  // Offline, the unforced push has no reason to call the server, as the sign of life was just
  // given. The forced one does call and fails, but what is known of the outlets must survive that.
  expect([await publish(), await publish(true)]).toEqual(['UNCHANGED', 'FAILED']);
  expect(state().outlets).toEqual(outlets);
});

test('a phone that was left out of the sync publishes nothing of its own until all others are', async () => {
  const devices = new SyncedDevices();
  const first = await devices.begin();
  const old = await devices.join();
  store = first.store;
  outletId = currentLocationId(store.database);
  // From here on the old phone keeps its own copy of the store, while the first still syncs the
  // shared one.
  await devices.on(old, ({ call }) => call.sync.disableSync());
  await devices.on(old, ({ call }) => call.directory.saveMapProfile(outletId, listedProfile));
  const publishOld = () => devices.on(old, ({ services }) => publishPublicProfile(services, { force: true }));
  // Not even forcing lets the detached copy overwrite what the shared store says.
  expect(await publishOld()).toEqual({ code: 'CLOUD' });
  await devices.on(first, ({ call }) => call.sync.disableSync());
  // With no device left in the sync, the phone may publish its own profile again.
  expect(await publishOld()).toEqual({ code: 'SENT' });
});

test('whoever takes an outlet off the map is heard, also beside others who share the store, and all hear of it', async () => {
  const devices = new SyncedDevices();
  const owner = await devices.begin();
  store = owner.store;
  const main = currentLocationId(store.database);
  const east = addOutlet(store, 'Timur');
  const publishOn = (phone: Device) => devices.on(phone, ({ services }) => publishWhenDue(services));
  const save = (phone: Device, id: string, change: Partial<MapProfile>) =>
    devices.on(phone, ({ call }) => call.directory.saveMapProfile(id, { ...listedProfile, ...change }));
  await save(owner, main, {});
  await save(owner, east, {});
  const counter = await devices.join();
  await devices.sync(owner);
  await publishOn(owner);
  const urls = [main, east].map((id) => new URL(String(state().outlets[id]?.url)).pathname);
  const visits = () => Promise.all(urls.map(async (url) => (await createPages(serverDatabase).request(url)).status));
  expect(await visits()).toEqual([200, 200]);

  // Who has never published anything.
  await devices.sync(counter);
  // This phone has no push state of its own for the outlet, and the removal must reach the
  // directory all the same.
  await save(counter, main, { listed: false });
  await devices.sync(counter);
  await publishOn(counter);
  expect(await visits()).toEqual([404, 200]);

  await devices.on(owner, ({ call }) => call.sync.disableSync());
  // Lists the main outlet again after the owner has left the sync, so the owner's copy is out of
  // date from now on.
  await save(counter, main, {});
  await devices.sync(counter);
  await publishOn(counter);
  // Has not heard of that, and takes off another.
  await devices.on(owner, ({ database }) =>
    database.execute('UPDATE locations SET public_listed = 0 WHERE id = ?', [main]),
  );
  // The owner's copy now has both outlets off, but only this one was taken off by a save.
  await save(owner, east, { listed: false });
  await publishOn(owner);
  // Only the outlet that the owner took off goes; the stale row of the main outlet must not remove
  // a page that the others have put back.
  expect(await visits()).toEqual([200, 404]);
  await devices.sync(counter);
  // The owner no longer syncs, so the counter can learn of the removal only by way of the server.
  expect(counter.store.database.selectAll('SELECT id FROM locations WHERE public_listed = 1')).toEqual([{ id: main }]);
});

test('a page that the server has lost is back when sync was off and on again', async () => {
  const devices = new SyncedDevices();
  const phone = await devices.begin();
  store = phone.store;
  outletId = currentLocationId(store.database);
  await devices.on(phone, () => list());
  await devices.sync(phone);
  const publishIt = () => devices.on(phone, ({ services }) => publishWhenDue(services));
  await publishIt();
  const slug = String(state().outlets[outletId]?.url?.split('/').at(-1));
  // Removes the page behind the devices' backs; the last part of the slug is the key of its row.
  await serverDatabase.query('DELETE FROM public_outlets WHERE key = $1', [slug.split('-').at(-1)]);
  await devices.on(phone, ({ call }) => call.sync.disableSync());
  // Nothing in the profile has changed since the last push, so it is turning sync on again that
  // has to bring the page back, under the same slug.
  await devices.on(phone, ({ call }) => call.sync.enableSync('H1', true));
  await devices.sync(phone);
  await publishIt();
  expect(await findOutletPage(serverDatabase, slug)).not.toBeNull();
});

// Being told to leave publishing to the sync is no failure and counts as none, whereas a deleted
// store is kept as an error and stops the pushes.
test.each([
  ['USE_SYNC', 'CLOUD', { cloud: true, failures: 0 }],
  ['STORE_DELETED', 'STOPPED', { lastError: 'STORE_DELETED', failures: 1 }],
])('the server refuses with %s', async (refusal, code, kept) => {
  await list();
  answerWith(store, { ...taken, 'public-profile': () => refusal });
  expect(await publish()).toBe(code);
  expect(state()).toMatchObject(kept);
});

test('before there is a store, nothing is published', async () => {
  const { services } = openFreshDevice();
  expect(await publishPublicProfile(services, { force: true })).toEqual({ code: 'NO_STORE' });
});

/**
 * Builds the profile straight from the tables, without any push; the cast holds because the
 * workshop already has a business.
 */
const publicOutlets = () => (buildPublicProfile(store.database) as PublicProfileRequest).outlets;

test('warehouses and closed outlets are on no map', () => {
  const listed = { public_listed: true };
  addOutlet(store, 'Gudang', { ...listed, type: 'WAREHOUSE' });
  addOutlet(store, 'Timur', { ...listed, active: false });
  addOutlet(store, 'Barat', { ...listed, archived_at: '2026-01-01' });
  addOutlet(store, 'Utara', { ...listed, deleted_at: '2026-01-01' });
  const open = addOutlet(store, 'Selatan', listed);
  // Six outlets exist with the main one, and only the deleted one is left out; those that can't be
  // listed still get an entry.
  expect(publicOutlets()).toHaveLength(5);
  // The main outlet is missing as well, because this test never lists it.
  expect(publicOutlets().flatMap(({ locationId, listed }) => (listed ? [locationId] : []))).toEqual([open]);
});

test('customers call an outlet at its own number, or else at that of the business', async () => {
  await list();
  store.database.execute("UPDATE business_profile SET phone = '0812'");
  const phone = () => publicOutlets().flatMap((outlet) => (outlet.listed ? outlet.profile.phone : []));
  expect(phone()).toEqual(['0812']);
  addOutlet(store, 'Timur');
  // The new outlet isn't listed and so adds no number, and having two outlets doesn't keep the
  // business number from standing in.
  expect(phone()).toEqual(['0812']);
  store.database.execute("UPDATE locations SET phone = '0813' WHERE id = ?", [outletId]);
  expect(phone()).toEqual(['0813']);
});

test('the outlet’s page shows the prices of that outlet', async () => {
  const { database, call } = store;
  await list();
  const oil = addProduct(store, goods({ name: 'Oli', unitId: unitId(store, 'btl'), sellPrice: 60_000 }));
  const service = addProduct(
    store,
    withVariants(
      [
        { name: ' Bebek ', sellPrice: 75_000 },
        { name: 'Sport', sellPrice: 120_000 },
        { name: 'Vespa', sellPrice: 10_000 },
      ],
      { name: 'Servis', itemType: 'SERVICE' },
    ),
  );
  addProduct(store, goods({ name: 'Busi', sellPrice: 20_000 }));
  const [bebek, sport, vespa] = service.variantIds as [string, string, string];
  const now = '2026-03-01T00:00:00.000Z';
  const stamps = { created_at: now, updated_at: now };
  const at = { location_id: outletId, ...stamps };
  // A price of 0 is a real price, not a missing one, and must be shown.
  insertRow(database, 'location_prices', { id: 'p', variant_id: bebek, price: 0, ...at });
  // Vespa would be cheaper than Sport, but this outlet doesn't offer it, so it may appear neither
  // as a variant nor in the lowest price.
  insertRow(database, 'outlet_services', { id: `${vespa}:${outletId}`, variant_id: vespa, available: false, ...at });
  const change = (id: string, price: number, starts_at: string, outlets: string | null = null) =>
    insertRow(database, 'price_changes', {
      id,
      variant_id: sport,
      price,
      starts_at,
      location_ids_json: outlets,
      ...stamps,
    });
  // Of these four changes for Sport, two don't apply: c3 is for another outlet and c4 starts a day
  // after the present time. Of c1 and c2, which start together, the one that names this outlet is
  // expected to win, hence 140_000.
  change('c1', 130_000, now);
  change('c2', 140_000, now, JSON.stringify([outletId]));
  change('c3', 1, '2026-03-04T00:00:00.000Z', '["elsewhere"]');
  change('c4', 2, '2026-03-06T00:00:00.000Z');

  expect(await call.directory.setPublicPriceItems([service.itemId, oil.itemId])).toBe(2);
  // The service costs the lower of 0 and 140_000 and shows Bebek without the spaces around its
  // name. Oil has a single variant, so its list stays empty and the price says it all.
  expect(publicOutlets()).toMatchObject([
    {
      prices: [
        {
          itemId: service.itemId,
          name: 'Servis',
          unit: null,
          price: 0,
          variants: [
            { name: 'Bebek', price: 0 },
            { name: 'Sport', price: 140_000 },
          ],
        },
        { itemId: oil.itemId, name: 'Oli', unit: 'Botol', price: 60_000, variants: [] },
      ],
    },
  ]);
  // Busi has a price as well, but the owner didn't choose it, so not even its name may leave the
  // device.
  expect(JSON.stringify(publicOutlets())).not.toContain('Busi');
});
