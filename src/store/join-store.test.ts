/*
 * Checks how a further phone joins a store: the code, the download in pages, and what remains when
 * it breaks off. Each test starts with a first device that has a store; newPhone gives one that
 * was let in but has no data yet. The tests replace server.answer to cut the line or send bad
 * answers at a chosen page, then call joinStore again. Two outcomes are told apart throughout: a
 * broken connection keeps the rows and the place in the download, while other failures wipe the
 * store's rows and keep only the access.
 */
import * as v from 'valibot';
import { beforeEach, expect, test, vi } from 'vitest';
import { readSetting, writeSetting } from '../core/settings.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';
import { syncedTables } from '../sync/synced-tables.ts';
import { sharedRows } from '../testing/shared-rows.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addGoods } from '../testing/test-products.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { copyDevice, type TestStore } from '../testing/test-store.ts';

let devices: SyncedDevices;
let first: TestStore;
beforeEach(async () => {
  devices = new SyncedDevices();
  first = (await devices.begin()).store;
});

/**
 * Already let in, so joinStore can be called without showing a code first.
 */
const newPhone = async () => (await devices.letIn()).store;

/** Each page of the store is a request of its own. All but the first go here before, which may answer in its place. */
function interrupt({ server }: TestStore, nextPage: () => Response | undefined): void {
  // Kept aside because the new function calls it. Pages are made small, so that even a test store
  // needs several. When nextPage gives undefined, the real server answers; when it throws, the
  // request has failed.
  const { answer } = server;
  server.answer = async (address, request) =>
    (address.includes('/pull') && !address.includes('cursor=0&') && nextPage()) ||
    answer(address.replace('limit=500', 'limit=20'), request);
}

test('a second phone gets the whole store, keeps what is its own, and asks in which outlet it stands', async () => {
  const goods = await addGoods(first, { name: 'Oli', initialStockMilli: 5000 });
  // The second outlet is what makes the new phone ask where it stands; with one alone it would be
  // placed there.
  addOutlet(first, 'Depok');
  await first.call.sync.syncNow();
  const second = await newPhone();
  // Written before the join, to show that emptying the shared tables spares what belongs to the
  // phone.
  writeSetting(second.database, 'printer.mobile', { name: 'RPP02' });

  const { code } = await first.call.sync.makeJoinCode(false);
  // The code is accepted in lower case and with a space for the dash, as people type it. The same
  // goes for the device code " h2 ", which becomes H2.
  await second.call.store.showJoinCode(code.toLowerCase().replace('-', ' '));
  expect(await second.call.store.joinStore(' h2 ')).toBe('Bengkel Maju');
  expect(await second.call.app.loadRootState()).toMatchObject({ setupComplete: true, branchChoiceNeeded: true });
  expect(loadSyncSettings(second.database)).toMatchObject({ enabled: true, deviceCode: 'H2', joined: true });
  expect(readSetting(second.database, 'printer.mobile', v.looseObject({}))).toEqual({ name: 'RPP02' });
  const stock = 'SELECT variant_id, on_hand_milli FROM stock_levels';
  // Exact equality shows that the stock arrived once, neither missing nor counted double.
  expect(second.database.selectAll(stock)).toEqual([{ variant_id: goods, on_hand_milli: 5000 }]);
  await second.call.staff.signIn('ani', '1234');

  // The other direction: what the new phone makes after joining has to reach the first one.
  await addGoods(second, { name: 'Busi' });
  await devices.meet();
  expect(first.database.selectOne("SELECT 1 FROM items WHERE name = 'Busi'")).not.toBeNull();
});

test('a right that the owner has taken away stays away when a further phone starts again', async () => {
  const rightsOf = ({ database }: TestStore) =>
    database.selectOne<{ id: string; rights: string }>(
      "SELECT id, permissions_json AS rights FROM roles WHERE system_role = 'SUPERVISOR'",
    );
  await first.call.staff.saveRole(rightsOf(first)?.id ?? '', [], null, ['sales.void']);
  await first.call.sync.syncNow();
  const { store: second } = await devices.join();
  // The copy stands for the phone starting again. Joining marks the roles as current, so that a
  // start doesn't hand out rights which the owner has removed.
  expect(rightsOf(copyDevice(second))?.rights).not.toContain('sales.void');
});

test('a join that fails leaves nothing behind, and needs no second code', async () => {
  const second = await newPhone();
  const { joinStore, isLetIn, showJoinCode } = second.call.store;
  await expect(showJoinCode('AAAA-BBBB')).rejects.toMatchObject({ code: 'JOIN_CODE_WRONG', field: 'joinCode' });
  // Shift numbers are split at dashes to find the device's code, so a code with a dash in it could
  // never be found there.
  await expect(joinStore('H-2')).rejects.toThrow('Kode perangkat 2–4 huruf besar/angka, mis. H2');
  await expect(joinStore('H1')).rejects.toMatchObject({ code: 'DEVICE_CODE_TAKEN', field: 'deviceCode' });
  const { answer } = second.server;
  // The first page has come in by now, so there are rows to clean up. A 403 is no gap in the
  // connection, so the join ends at once instead of waiting.
  interrupt(second, () => Response.json({ code: 'FORBIDDEN' }, { status: 403 }));
  await expect(joinStore('H2')).rejects.toMatchObject({ code: 'FORBIDDEN' });
  for (const { name, filter } of syncedTables(second.database).values()) {
    // Tables with a filter also hold rows of the phone's own, so only those without one must be
    // empty.
    if (!filter) expect(second.database.selectOne(`SELECT * FROM "${name}"`), name).toBeNull();
  }
  expect(await second.call.app.loadRootState()).toMatchObject({ setupComplete: false });

  second.server.answer = answer;
  // The wipe leaves the token alone, which is why the next try needs no new code.
  expect(await isLetIn()).toBe(true);
  expect(await joinStore('H2')).toBe('Bengkel Maju');
  // Once there is a store, neither joining nor showing a code is possible any more.
  await expect(joinStore('H3')).rejects.toMatchObject({ code: 'ALREADY_SETUP' });
  await expect(showJoinCode('X')).rejects.toMatchObject({ code: 'ALREADY_SETUP' });
});

test('a phone that was shut out before it had joined asks for a new code, and joins with that', async () => {
  await devices.join();
  const phone = await newPhone();
  const { joinStore, isLetIn, showJoinCode } = phone.call.store;
  // Removing H2 also ends the access of the phone that is still waiting. Its next join is answered
  // as unauthenticated, which drops the token and points to the code field.
  await first.call.sync.removeStoreDevice('H2');
  await expect(joinStore('H3')).rejects.toMatchObject({ field: 'joinCode' });
  expect(await isLetIn()).toBe(false);
  await showJoinCode((await first.call.sync.makeJoinCode(false)).code);
  expect(await joinStore('H3')).toBe('Bengkel Maju');
});

/** Minutes of waiting are over in a moment. */
function waitFast(): void {
  // The real function is taken out first; the stub would otherwise call itself. A pause of 3000 ms
  // becomes 3 ms, while the join still counts the full 3000 towards its ten minutes.
  const { setTimeout } = globalThis;
  vi.stubGlobal('setTimeout', (run: () => void, ms = 0) => setTimeout(run, ms / 1000));
}

/** The server can be reached again. Gives what it is asked. */
function hearQuestions({ server }: TestStore, answer: TestStore['server']['answer']): string[] {
  // The list is handed out at once and goes on filling with each later request.
  const asked: string[] = [];
  server.answer = (address, request) => {
    asked.push(address);
    return answer(address, request);
  };
  return asked;
}

const outOfReach = () => {
  throw new Error('out of reach');
};

test.each([
  ['no connection', outOfReach],
  ['a hotspot that wants a login', () => new Response('<html>')],
  ['a server that is being updated', () => new Response('', { status: 502 })],
])('a download goes on where it was after minutes with %s', async (_, answer) => {
  const phone = await newPhone();
  let tries = 0;
  // The first 149 later pages fail. At 3 seconds of counted pause each, that is 447 seconds, about
  // seven and a half minutes and so within the ten that the join waits. From the 150th on the
  // server answers.
  interrupt(phone, () => (++tries < 150 ? answer() : undefined));
  waitFast();
  expect(await phone.call.store.joinStore('H2')).toBe('Bengkel Maju');
  // The one row more is the phone's own audit entry for joining, written after the download and
  // not yet known to the first phone.
  expect(sharedRows(phone.database).size).toBe(sharedRows(first.database).size + 1);
});

test('after ten minutes it rests, promises nothing, and goes on where it was when somebody asks for it', async () => {
  const phone = await newPhone();
  const { answer } = phone.server;
  interrupt(phone, outOfReach);
  waitFast();
  // The line never comes back. With at least 3 seconds counted for each try, the ten minutes are
  // used up after about 200 of them.
  await expect(phone.call.store.joinStore('H2')).rejects.toThrow(/selama 10 menit.*unduhan dilanjutkan/);
  expect(await phone.call.app.loadRootState()).toMatchObject({ setupComplete: false });
  // Before, only the later pages failed. Now registering fails as well, which comes before the
  // download, so the plain message appears without any waiting.
  phone.server.answer = outOfReach;
  const text = 'Server tidak bisa dihubungi. Periksa koneksi internet lalu coba lagi.';
  await expect(phone.call.store.joinStore('H2')).rejects.toThrow(text);
  await expect(phone.call.store.showJoinCode('AAAA-BBBB')).rejects.toThrow(text);

  const asked = hearQuestions(phone, answer);
  expect(await phone.call.store.joinStore('H2')).toBe('Bengkel Maju');
  // The first page asked for is not the start: the joining flag and the unchanged device id kept
  // the rows from being wiped.
  expect(asked.find((address) => address.includes('/pull'))).not.toContain('cursor=0&');
});

test('a store that was never sent can not be joined', async () => {
  const phone = await newPhone();
  // Without a profile the download itself succeeds, but there is no store name to give, which
  // counts as a failure.
  first.database.execute('DELETE FROM business_profile');
  await first.call.sync.syncNow();
  await expect(phone.call.store.joinStore('H2')).rejects.toMatchObject({ code: 'NO_STORE_DATA' });
});

/** A phone as it comes back after its battery died in the middle of the download. */
async function dieWhileJoining(): Promise<TestStore> {
  const phone = await newPhone();
  const { answer } = phone.server;
  let left: TestStore | undefined;
  // The copy is taken when the second page is asked for, so it holds the first page and the
  // joining flag. Later calls keep that first copy, and the phone itself downloads to the end.
  interrupt(phone, () => {
    left ??= copyDevice(phone);
    return undefined;
  });
  await phone.call.store.joinStore('H2');
  // Guards the helper itself: if one page held everything, nothing would have been interrupted.
  if (!left) throw new Error('the store came in one page');
  left.server.answer = answer;
  // Some of the store is there, yet the phone must not pass for one that is set up.
  expect(left.database.selectOne('SELECT 1 FROM roles')).not.toBeNull();
  expect(await left.call.app.loadRootState()).toMatchObject({ setupComplete: false });
  return left;
}

test('a phone that died while joining goes on where it was, also without a connection at first', async () => {
  // What was changed last comes last: until then the phone doesn't know this role, and mustn't make it by itself.
  const manager = first.database.selectOne<{ id: string }>("SELECT id FROM roles WHERE system_role = 'MANAGER'");
  await first.call.staff.saveRole(manager?.id ?? '', [], null, ['sales.void']);
  await first.call.sync.syncNow();
  const phone = await dieWhileJoining();
  const { answer } = phone.server;
  phone.server.answer = outOfReach;
  // A failure while registering comes before any wipe, so what was downloaded survives this try.
  await expect(phone.call.store.joinStore('H2')).rejects.toMatchObject({ code: 'SYNC_UNREACHABLE' });
  const asked = hearQuestions(phone, answer);
  expect(await phone.call.store.joinStore('H2')).toBe('Bengkel Maju');
  expect(asked.find((address) => address.includes('/pull'))).not.toContain('cursor=0&');
  const roles = 'SELECT * FROM roles ORDER BY id';
  // Whole rows are compared, ids included, so a role made by the phone itself would show up as a
  // difference.
  expect(phone.database.selectAll(roles)).toEqual(first.database.selectAll(roles));
});

test('with the code of another store it begins anew', async () => {
  const phone = await dieWhileJoining();
  const others = new SyncedDevices();
  const other = (await others.begin()).store;
  other.database.execute("UPDATE business_profile SET name = 'Bengkel Lain'");
  await other.call.sync.syncNow();
  const { code } = await other.call.sync.makeJoinCode(false);
  await phone.call.store.showJoinCode(code);
  // The other store gives another device id, so the half-downloaded rows are wiped before its own
  // come in.
  expect(await phone.call.store.joinStore('H2')).toBe('Bengkel Lain');
  // A row left over from the first store would make this count too high.
  expect(sharedRows(phone.database).size).toBe(sharedRows(other.database).size + 1);
});

test('or begins a store of its own, which has nothing to do with the other', async () => {
  const phone = await dieWhileJoining();
  const owner = { name: 'Budi', phone: null, username: 'budi', pin: '1234' };
  const store = { name: 'Bengkel Sendiri', address: null, phone: null };
  expect(await phone.call.workshop.setUpWorkshop({ store, owner, workshopMode: 'MOTOR', heardFrom: null })).toEqual([]);
  // Just one profile: what had been downloaded of the other store is gone.
  expect(phone.database.selectAll('SELECT name FROM business_profile')).toEqual([{ name: 'Bengkel Sendiri' }]);
  // As a device of the other store it would be asked whether the two shall become one.
  await phone.call.sync.enableSync('H1');
});
