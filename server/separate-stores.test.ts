import { beforeAll, expect, test } from 'vitest';
import type { DeviceReport } from '../src/core/server-api/support.ts';
import { createApi } from './api.ts';
import { photoPaths } from './photos.ts';
import { readSettings } from './settings.ts';
import { listStores, removeStore } from './store-list.ts';
import { publicProfileOf } from './testing/public-profile.ts';
import { subscriptionTo } from './testing/subscription.ts';
import { database } from './testing/test-database.ts';
import { openStore, startServer, type TestDevice } from './testing/test-server.ts';

const deviceReport = (word: string): DeviceReport => ({
  ...{ appVersion: word, platform: word, arch: word, osRelease: word, app: word, model: word },
  health: {
    ...{ deviceCode: word, syncEnabled: true, lastSyncAt: word, lastSyncError: word },
    ...{ outboxCount: 0, dbSizeBytes: 0, lastBackupAt: word, uptimeSec: 0 },
  },
  errors: [{ hash: 'e1', at: word, level: 'ERROR', source: word, message: word, stack: word, count: 1 }],
});

/** Every call, with ids that all stores use alike. A store that makes them leaves its word wherever one can be left. */
const callsWith = (word: string): [call: string, body?: object][] => [
  ['POST /v1/access/store'],
  ['GET /v1/access/store/:id'],
  ['POST /v1/access/store/:id'],
  ['POST /v1/access/join', { code: word }],
  ['POST /v1/access/token'],
  ['POST /v1/sync/register', { deviceCode: 'H1', deviceName: word, locationId: word, role: word, appVersion: word }],
  ['POST /v1/sync/join-codes', { lasting: true }],
  ['GET /v1/sync/devices'],
  ['POST /v1/sync/devices/remove', { deviceCode: 'H2' }],
  ['POST /v1/sync/off', {}],
  [
    'POST /v1/sync/push',
    { changes: [{ table: 't', id: 'r1', op: 'UPSERT', updatedAt: '2026-01-01T00:00:00Z', data: { name: word } }] },
  ],
  ['GET /v1/sync/pull'],
  ['POST /v1/sync/claims/release', { key: 'points:1' }],
  ['POST /v1/sync/claims', { key: 'points:1', holderName: word }],
  ['GET /v1/sync/push-key'],
  ['POST /v1/sync/push-token', { token: subscriptionTo(word) }],
  ...Object.values(photoPaths).flatMap((path): [string, object?][] => [
    [`DELETE ${path}/:id`],
    [`PUT ${path}/:id`, new Uint8Array([0xff, 0xd8, 0xff, ...new TextEncoder().encode(word)])],
    [`GET ${path}/:id`],
    [`POST ${path}/missing`, { ids: ['r1'] }],
  ]),
  ['GET /v1/workshop/photos/usage'],
  [
    'POST /v1/devices/whatsapp',
    { enabled: true, mode: 'text', phoneNumberId: '1', accessToken: word, templateName: word, templateLang: word },
  ],
  ['GET /v1/devices/whatsapp'],
  ['POST /v1/devices/whatsapp/send', { messages: [{ id: 'm1', to: '62811', body: word }] }],
  ['POST /v1/devices/report', deviceReport(word)],
  [
    'POST /v1/devices/contacts',
    {
      contacts: [
        {
          ...{ kind: 'CUSTOMER', localId: 'c1', name: word, phone: word, email: word, memberNo: word },
          ...{ mergedInto: null, deleted: false, updatedAt: '2026-01-01T00:00:00Z' },
        },
      ],
    },
  ],
  [
    'POST /v1/support/tickets',
    {
      ...{ clientId: 'c1', category: 'OTHER', text: word, diag: null, reporterUserId: word, reporterName: word },
      ...{ whatsapp: word, attachmentIds: ['p1'] },
    },
  ],
  ['GET /v1/support/tickets'],
  ['POST /v1/support/tickets/:number/messages', { clientId: 'c2', text: word }],
  ['PUT /v1/support/tickets/:number/attachments/:id', new Uint8Array([0xff, 0xd8, 0xff])],
  ['POST /v1/support/tickets/:number/close', {}],
  ['POST /v1/support/tickets/:number/reopen', {}],
  ['POST /v1/devices/public-profile/synced', {}],
  ['POST /v1/devices/public-profile', publicProfileOf(word)],
  ['POST /v1/devices/public-profile/off', { locationIds: ['l1'] }],
  ['GET /v1/devices/email'],
  ['POST /v1/devices/email', { to: 'a@example.com', subject: word, message: word, replyTo: null, fromName: word }],
];

async function make([call, body]: [string, object?], device: TestDevice): Promise<string> {
  const [method = '', path = ''] = call
    .replace('/v1/', '')
    .replace(':id', 'p1')
    .replace(':number', theirTicket)
    .replace('pull', 'pull?cursor=0&limit=9')
    .split(' ');
  return Buffer.from(await (await device.send(method, path, body)).arrayBuffer()).toString();
}

let theirTicket = '';
let theirs: TestDevice;
let ours: TestDevice;
beforeAll(async () => {
  const server = startServer({ SECRET_KEY: 'k', WHATSAPP_URL: 'http://127.0.0.1:1' });
  theirs = await openStore(server);
  ours = await openStore(server);
  for (const call of callsWith('rahasia')) {
    const answer = await make(call, theirs);
    if (call[0] === 'POST /v1/support/tickets') theirTicket = JSON.parse(answer).number;
  }
});

/** All that the database holds of the other store. */
async function theirRows(): Promise<string> {
  const tables = await database.query<{ name: string }>(
    "SELECT table_name AS name FROM information_schema.columns WHERE column_name = 'store_id' ORDER BY table_name",
  );
  const [storeId] = theirs.token.split('.');
  const rows = tables.map(({ name }) => database.query(`SELECT * FROM ${name} WHERE store_id = $1`, [storeId]));
  return JSON.stringify(await Promise.all(rows));
}

test.each(callsWith('lain'))('%s neither reads nor changes another store', async (...call) => {
  const before = await theirRows();
  expect(before).toContain('rahasia');
  expect(await make(call, ours)).not.toContain('rahasia');
  expect(await theirRows()).toBe(before);
});

test('a store that is removed leaves only its problem reports, and all others as they were', async () => {
  const [storeId = '', ourId = ''] = [theirs, ours].map(({ token }) => token.split('.')[0]);
  const sizes = async () => (await listStores(database)).filter(({ id }) => id === storeId || id === ourId);
  const [ourStore, theirStore] = (await sizes()).sort((a) => (a.id === ourId ? -1 : 1));
  expect(theirStore?.bytes).toBeGreaterThan(1000);
  expect(await removeStore(database, storeId)).toBe(true);
  expect(await sizes()).toEqual([ourStore]);
  expect((await theirRows()).match(/"store_id"/g)).toHaveLength(1);
  expect(await removeStore(database, storeId)).toBe(false);
});

test('no call is left out', () => {
  const { routes } = createApi({ database, settings: readSettings({}) });
  const calls = new Set(routes.filter(({ method }) => method !== 'ALL').map(({ method, path }) => `${method} ${path}`));
  const open = ['health', 'store/track/v1/config', 'geo/v1/areas/:id/subareas', 'geo/v1/countries', 'geo/v1/search'];
  expect(
    [...open.map((path) => `GET /api/${path}`), ...callsWith('').map(([call]) => call.replace(' ', ' /api'))].sort(),
  ).toEqual([...calls].sort());
});
