import { expect, test } from 'vitest';
import { database } from './testing/test-database.ts';
import { openStore, startServer } from './testing/test-server.ts';

const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1, 2, 3]);

test('a photo reaches the other devices until it is deleted', async () => {
  const device = await openStore(startServer());
  const other = await device.invite();
  const arrived = await device.ask('PUT', 'photos/payment/p1', jpeg);
  expect(await device.ask('PUT', 'photos/payment/p1', new Uint8Array([...jpeg, 4]))).toEqual(arrived);

  const answer = await other.send('GET', 'photos/payment/p1');
  expect([new Uint8Array(await answer.arrayBuffer()), answer.headers.get('content-type')]).toEqual([
    jpeg,
    'image/jpeg',
  ]);
  await expect(other.ask('GET', 'workshop/photos/p1')).rejects.toThrow('PHOTO_NOT_FOUND');
  expect(await other.ask('GET', 'workshop/photos/usage')).toMatchObject({ photos: 1, usedBytes: 7, warn: false });

  await other.ask('DELETE', 'photos/payment/p1');
  await expect(other.ask('DELETE', 'photos/payment/p1')).rejects.toThrow('PHOTO_NOT_FOUND');
});

test.each<[string, string, Uint8Array]>([
  ['PHOTO_ID_INVALID', '..%2Fp1', jpeg],
  ['FILE_REQUIRED', 'p1', new Uint8Array()],
  ['FILE_TOO_LARGE', 'p1', new Uint8Array(8 * 1024 * 1024 + 1)],
  ['FILE_TYPE_INVALID', 'p1', new TextEncoder().encode('<script>')],
])('%s', async (code, id, photo) => {
  const device = await openStore(startServer());
  await expect(device.ask('PUT', `workshop/photos/${id}`, photo)).rejects.toThrow(code);
});

test('photos go 90 days after the vehicle of their order, unless the workshop keeps them', async () => {
  const device = await openStore(startServer());
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
  const row = (table: string, id: string, data: object) => ({ table, id, op: 'UPSERT', updatedAt: daysAgo(0), data });
  const left = { status: 'PICKED_UP', picked_up_at: daysAgo(91), details_json: '{}' };
  const orders = {
    gone: left,
    kept: { ...left, details_json: '{"keepPhotos":true}' },
    lately: { ...left, picked_up_at: daysAgo(89) },
    ready: { status: 'READY', updated_at: daysAgo(91), details_json: '{}' },
  };
  const changes = Object.entries(orders).flatMap(([id, order]) => [
    row('service_orders', id, order),
    row('service_order_photos', id, { order_id: id }),
  ]);
  await device.ask('POST', 'sync/push', { changes });
  for (const id of Object.keys(orders)) await device.ask('PUT', `workshop/photos/${id}`, jpeg);
  const [storeId] = device.token.split('.');
  await database.query('UPDATE photos SET uploaded_at = $1 WHERE store_id = $2', [daysAgo(100), storeId]);

  await device.ask('PUT', 'workshop/photos/new', jpeg);
  const photos = await database.query('SELECT id FROM photos WHERE store_id = $1 ORDER BY id', [storeId]);
  expect(photos).toEqual(['kept', 'lately', 'new', 'ready'].map((id) => ({ id })));
  const ids = ['gone', 'kept', 'lost'];
  expect(await device.ask('POST', 'workshop/photos/missing', { ids })).toEqual({ ids: ['lost'] });
});

test('a store has so much room for photos and no more', async () => {
  const device = await openStore(startServer());
  await device.ask('PUT', 'workshop/photos/p1', jpeg);
  await database.query('UPDATE photos SET bytes = 2147483640 WHERE store_id = $1', [device.token.split('.')[0]]);
  await expect(device.ask('PUT', 'workshop/photos/p2', jpeg)).resolves.toBeTruthy();
  await expect(device.ask('PUT', 'workshop/photos/p3', jpeg)).rejects.toThrow('PHOTO_QUOTA_FULL');
  expect(await device.ask('GET', 'workshop/photos/usage')).toMatchObject({ photos: 2, warn: true });
});
