import * as v from 'valibot';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appIdentity } from '../core/identity.ts';
import { readMeta, readSetting, writeMeta } from '../core/settings.ts';
import { loadSyncSettings, setSyncFlag, updateSyncSettings } from '../core/sync-settings.ts';
import { daysAgo } from '../core/time.ts';
import { type Answers, answerWith } from '../testing/scripted-server.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { clearOutbox } from './outbox.ts';
import { registerSyncHooks } from './sync-hooks.ts';
import { syncInBackground } from './sync-run.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
  writeMeta(store.database, 'registered_app_version', appIdentity.version);
  updateSyncSettings(store.database, { enabled: true, deviceId: 'd1', deviceCode: 'H1', cursor: 5, ownMark: 3 });
  setSyncFlag(store.database, 'enabled', '1');
});
afterEach(() => registerSyncHooks([]));

const ordinary: Answers = { push: () => ({ ownMark: 7, ignored: [] }), pull: () => ({ nextCursor: 9, ownMark: 8 }) };
const sync = (answers: Answers) => {
  const asked = answerWith(store, { ...ordinary, ...answers });
  return { asked, status: store.call.sync.syncNow() };
};
const settings = () => loadSyncSettings(store.database);
const customer = (id: string) => ({ id, name: id, created_at: '', updated_at: '2026-01-01T00:00:00.000Z' });
const change = (id: string) => ({ table: 'customers', id, op: 'UPSERT', updatedAt: '', data: customer(id) });

test('a run sends, fetches page by page, and remembers how far it is', async () => {
  addCustomer(store, 'Ani');
  const pages = [
    { changes: [change('a')], nextCursor: 6, hasMore: true },
    { nextCursor: 9, ownMark: 8 },
  ];
  const { asked, status } = sync({ pull: () => pages.shift() });
  expect(await status).toMatchObject({ pendingCount: 0, cursor: 9, ownMark: 8, lastError: null, isRunning: false });
  expect(asked).toMatchObject([
    { what: 'push', json: { ownMark: 3, changes: [{ table: 'customers', op: 'UPSERT' }] } },
    { what: 'pull', query: { cursor: '5', limit: '500', ownMark: '7' } },
    { what: 'pull', query: { cursor: '6', ownMark: '7' } },
    { what: 'config' },
  ]);
});

test.each<[what: string, answer: Answers[string], code: string]>([
  ['no connection', () => undefined, 'SYNC_UNREACHABLE'],
  ['the login page of a hotspot', () => ({}), 'BAD_ANSWER'],
  ['a refusal', () => 'HTTP_500', 'HTTP_500'],
])('%s leaves what was to be sent where it is', async (_, push, code) => {
  addCustomer(store, 'Ani');
  const { asked, status } = sync({ push });
  expect(await status).toMatchObject({ pendingCount: 1, cursor: 5, lastError: { code } });
  expect(asked).toHaveLength(1);
});

test('rows go packed once the server says that it unpacks, and plain again after a refusal, but not after a broken line', async () => {
  const packed: boolean[] = [];
  const sendTo = async (answer: () => Response) => {
    addCustomer(store, 'Ani');
    store.server.answer = async (address, { headers }) => {
      if (!address.endsWith('/push')) return Response.json({ nextCursor: 9 });
      packed.push(headers['content-encoding'] === 'gzip');
      return answer();
    };
    await store.call.sync.syncNow();
  };
  const unpack = () => Response.json({ unpacks: true });
  const breakLine = () => {
    throw new Error('out of reach');
  };
  const refuse = () => new Response('', { status: 415 });
  for (const answer of [refuse, unpack, breakLine, refuse, unpack, unpack]) await sendTo(answer);
  expect(packed).toEqual([false, false, true, true, false, false]);
});

test('after a long request without an answer half as much goes out at once, and more again after an answer', async () => {
  const sizes: number[] = [];
  let seconds = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => seconds * 1000);
  const sendOver = async (mostRows: number, runs: number, secondsInVain = 8) => {
    sizes.length = 0;
    const push: Answers[string] = ({ json: { changes } }) => {
      const size = (changes as unknown[]).length;
      sizes.push(size);
      if (size <= mostRows) return { ownMark: 7 };
      seconds += secondsInVain;
      return undefined;
    };
    for (let run = 0; run < runs; run++) await sync({ push }).status;
  };
  for (let count = 0; count < 240; count++) addCustomer(store, `Ani ${count}`);
  // Without any line a request fails at once, and what belongs together isn't torn apart.
  await sendOver(0, 2, 1);
  expect(sizes).toEqual([240, 240]);
  await sendOver(80, 5);
  expect(sizes).toEqual([240, 120, 60, 120, 60, 120, 60, 60]);
  expect(settings()).toMatchObject({ lastError: null, cursor: 9 });

  // Few rows stay together, however long a line has carried nothing.
  for (let count = 0; count < 14; count++) addCustomer(store, `Budi ${count}`);
  await sendOver(0, 5);
  await sendOver(80, 1);
  expect(sizes).toEqual([14]);
});

test('what the server has no room for waits here, and what others have done still comes', async () => {
  addCustomer(store, 'Ani');
  const { status } = sync({ push: () => 'STORE_FULL' });
  expect(await status).toMatchObject({ pendingCount: 1, cursor: 9, lastError: { code: 'STORE_FULL' } });
});

test('a run without news lets screens rest, but for who reads the status, was away for long or has lost the server', async () => {
  const hasTold = async (pull: Answers[string]) => {
    answerWith(store, { ...ordinary, pull });
    const changes = store.database.totalChangeCount();
    await syncInBackground(store.services);
    return store.database.totalChangeCount() !== changes;
  };
  const noNews = () => ({ nextCursor: 9, ownMark: 8 });
  const noConnection = () => undefined;
  await hasTold(noNews);
  expect(await hasTold(noNews)).toBe(false);
  await store.call.sync.loadSyncStatus();
  expect(await hasTold(noNews)).toBe(true);
  expect(await hasTold(noConnection)).toBe(true);
  expect(await hasTold(noConnection)).toBe(false);
  expect(await hasTold(noNews)).toBe(true);
  updateSyncSettings(store.database, { lastPullAt: daysAgo(1) });
  expect(await hasTold(noNews)).toBe(true);
});

test('what has waited for an hour is told while the device keeps trying in vain', async () => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  const { call } = store;
  const unsentAfter = async (minutes: number, answers?: Answers) => {
    vi.setSystemTime(Date.now() + minutes * 60_000);
    if (answers) await sync(answers).status;
    return call.sync.loadLongUnsent();
  };
  const lost: Answers = { push: () => undefined };
  await sync({}).status;
  addCustomer(store, 'Ani');
  expect(await unsentAfter(59, lost)).toBeNull();
  expect(await unsentAfter(2, lost)).toEqual({ count: 1, isShutOut: false });
  // Closed for the night, and opened again: its first run is still to come.
  expect(await unsentAfter(600)).toBeNull();
  expect(await unsentAfter(0, lost)).toEqual({ count: 1, isShutOut: false });
  expect(await unsentAfter(0, { push: () => 'UNAUTHENTICATED' })).toEqual({ count: 1, isShutOut: true });
  expect(await unsentAfter(0, {})).toBeNull();
});

test('who asks twice gets one run, and a device that works alone asks nobody', async () => {
  const { asked, status } = sync({});
  await Promise.all([status, store.call.sync.syncNow()]);
  expect(asked.filter(({ what }) => what === 'pull')).toHaveLength(1);
  asked.length = 0;
  updateSyncSettings(store.database, { enabled: false });
  await store.call.sync.syncNow();
  expect(asked).toEqual([]);
});

test('what the server can’t take is told, but not what it knows better', async () => {
  const refused = (...reasons: string[]) => ({
    ownMark: 7,
    ignored: reasons.map((reason) => ({ table: 'sales', reason })),
  });
  addCustomer(store, 'Ani');
  await sync({ push: () => refused('STALE', 'INVALID') }).status;
  expect(settings().lastIgnored).toEqual(['sales:INVALID']);
  addCustomer(store, 'Budi');
  await sync({ push: () => refused('STALE') }).status;
  expect(settings()).toMatchObject({ lastIgnored: ['sales:INVALID'] });
});

test('a server that has forgotten the device learns of it, and of all that it had', async () => {
  clearOutbox(store.database);
  const known = new Set<string>();
  const ifKnown = (answer: object) => () => (known.has('H1') ? answer : 'DEVICE_NOT_REGISTERED');
  const { asked, status } = sync({
    register: ({ json }) => {
      known.add(String(json.deviceCode));
      return { deviceId: 'd2' };
    },
    push: ifKnown({ ownMark: 1 }),
    pull: ifKnown({ nextCursor: 2 }),
  });
  expect(await status).toMatchObject({ lastError: null, deviceId: 'd2', cursor: 2 });
  expect(asked.map(({ what }) => what)).toEqual(['pull', 'register', 'pull', 'config']);
  expect((await store.call.sync.loadSyncStatus()).pendingCount).toBeGreaterThan(20);
});

test('a new version of the app is told to the server once', async () => {
  writeMeta(store.database, 'registered_app_version', '0.0.1');
  await sync({ register: () => undefined }).status;
  expect(readMeta(store.database, 'registered_app_version')).toBe('0.0.1');
  const { asked, status } = sync({ register: () => ({ deviceId: 'd1' }) });
  await status;
  await store.call.sync.syncNow();
  expect(asked.filter(({ what }) => what === 'register')).toHaveLength(1);
});

test('tables that are shared only now are fetched from the beginning', async () => {
  writeMeta(store.database, 'repull_tables', 'customers,units');
  const { asked, status } = sync({
    pull: ({ query }) => (query.tables ? { changes: [change('old')], nextCursor: 2 } : { nextCursor: 9 }),
  });
  await status;
  expect(asked[0]?.query).toEqual({ cursor: '0', heardUpTo: '0', limit: '500', tables: 'customers,units' });
  expect(store.database.selectOne("SELECT name FROM customers WHERE id = 'old'")).toEqual({ name: 'old' });
  expect([readMeta(store.database, 'repull_tables'), settings().cursor]).toEqual([null, 9]);
});

test('each room has its turn, though another fails, and hears what others have changed', async () => {
  const heard: unknown[] = [];
  const fail = () => {
    throw new Error('broken');
  };
  registerSyncHooks([
    { beforePush: fail, afterPull: fail },
    { beforePush: () => void heard.push('before'), afterPull: (_, changed) => void heard.push([...changed]) },
  ]);
  const own = { ...change('b'), deviceId: 'd1' };
  await sync({ pull: () => ({ changes: [change('a'), own], nextCursor: 9 }) }).status;
  expect(heard).toEqual(['before', [['customers', 1]]]);
});

test('what a pull makes a device correct leaves in the same run, after each room has seen it', async () => {
  const done: string[] = [];
  const correctOnce = () => {
    if (done.length === 1) done.push(addCustomer(store, 'Ani'));
  };
  registerSyncHooks([{ beforePush: () => void done.push('before'), afterPull: correctOnce }]);
  const { asked, status } = sync({});
  expect(await status).toMatchObject({ pendingCount: 0 });
  expect(done).toEqual(['before', expect.anything(), 'before']);
  await store.call.sync.syncNow();
  expect(asked.map(({ what }) => what)).toEqual(['pull', 'push', 'config', 'pull']);
});

test('after a long absence one run follows the other until all is here', async () => {
  let cursor = 5;
  const pull = () => ({ changes: [change(`${++cursor}`)], nextCursor: cursor, hasMore: cursor < 250 });
  const asked = answerWith(store, { ...ordinary, pull });
  await syncInBackground(store.services);
  expect(settings().cursor).toBe(250);
  expect(asked.filter(({ what }) => what === 'config')).toHaveLength(1);
  setSyncFlag(store.database, 'joining', '1');
  asked.length = 0;
  await syncInBackground(store.services);
  expect(asked).toEqual([]);
});

test('the address of the order pages is kept without its last strokes, and asked for seldom', async () => {
  vi.setSystemTime('2026-01-01T00:00:00Z');
  const addresses = ['https://toko.test//', 'ftp://x'];
  const config = () => ({ publicBaseUrl: addresses.shift() });
  const asked = answerWith(store, { ...ordinary, config });
  for (const time of ['00:00', '00:29', '00:30']) {
    vi.setSystemTime(`2026-01-01T${time}:00Z`);
    await store.call.sync.syncNow();
  }
  expect(asked.filter(({ what }) => what === 'config')).toHaveLength(2);
  const shape = v.object({ baseUrl: v.string() });
  expect(readSetting(store.database, 'serviceOrders.track', shape)).toEqual({ baseUrl: 'https://toko.test' });
});
