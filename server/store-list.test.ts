import { expect, test, vi } from 'vitest';
import { daysAgo } from '../src/core/time.ts';
import { readSettings } from './settings.ts';
import { listStores, warnOfFullStores } from './store-list.ts';
import { publicProfileOf } from './testing/public-profile.ts';
import { database } from './testing/test-database.ts';
import { openStore, startServer, type TestDevice } from './testing/test-server.ts';

const sale = { table: 'sales', id: 's1', op: 'UPSERT', updatedAt: '2026-03-02T01:00:00Z', data: {} };

test.each<[shop: string, heardAt: string | null, work: (device: TestDevice) => Promise<unknown>]>([
  ['that sells', '2026-03-05T01:00:00.000Z', (device) => device.ask('POST', 'sync/push', { changes: [sale] })],
  ['that only looks', '2026-03-05T01:00:00.000Z', (device) => device.ask('GET', 'sync/pull?cursor=0&limit=9')],
  [
    'that only stands on the map',
    '2026-03-05T01:00:00.000Z',
    (device) => device.ask('POST', 'devices/public-profile', publicProfileOf('Bengkel')),
  ],
  ['that never came', null, async () => undefined],
])('the list tells when a shop %s was last heard, so that nobody removes one that lives', async (_, heardAt, work) => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  const device = await openStore(startServer());
  vi.setSystemTime('2026-03-05T01:00:00Z');
  await work(device);
  const [storeId] = device.token.split('.');
  expect((await listStores(database)).find(({ id }) => id === storeId)?.heardAt).toBe(heardAt);
});

test('who runs the server hears which shops will soon have no room', async () => {
  await database.query('UPDATE stores SET bytes = 0');
  const server = startServer();
  const named: string[] = [];
  vi.spyOn(console, 'warn').mockImplementation((line) => named.push(line));
  const stores = [];
  for (const [days, gigabytes] of [
    [31, 12.9],
    [31, 12.7],
    [0, 6.5],
  ] as const) {
    const device = await openStore(server);
    const profile = { ...sale, table: 'business_profile', data: { name: 'Maju' } };
    await device.ask('POST', 'sync/push', { changes: [profile] });
    const [storeId] = device.token.split('.');
    stores.push(storeId);
    const change = 'UPDATE stores SET created_at = $2, bytes = $3 WHERE id = $1';
    await database.query(change, [storeId, daysAgo(days), gigabytes * 1e9]);
  }
  await warnOfFullStores(database, readSettings({}));
  expect(named).toEqual([
    `${stores[0]} "Maju" has used 12.9 of 16 GB: see STORE_GB in docs/server.md`,
    `${stores[2]} "Maju" has used 6.5 of 8 GB: see STORE_GB in docs/server.md`,
  ]);
});
