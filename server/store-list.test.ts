import { expect, test, vi } from 'vitest';
import { listStores } from './store-list.ts';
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
