import { expect, test } from 'vitest';
import { daysAgo } from '../src/core/time.ts';
import { database } from './testing/test-database.ts';
import { openStore, startServer, type TestDevice } from './testing/test-server.ts';

/** What a new store and one that has long been here can do while so much of a disk of 20 GB is free. */
test.each([
  [3000, ['written', 'written']],
  [1900, ['SERVER_FULL', 'written']],
  [90, ['SERVER_FULL', 'SERVER_FULL']],
])('with %i MB left', async (megabytes, outcomes) => {
  const server = startServer({}, async () => ({ bavail: megabytes, blocks: 20_000, bsize: 1_000_000 }));
  const stores = [await openStore(server), await openStore(server)] as [TestDevice, TestDevice];
  await database.query('UPDATE stores SET created_at = $2 WHERE id = $1', [stores[1].token.split('.')[0], daysAgo(31)]);
  const write = (device: TestDevice) =>
    device.ask('PUT', 'workshop/photos/p1', new Uint8Array([0xff, 0xd8, 0xff])).then(
      () => 'written',
      ({ message }) => message,
    );
  expect([await write(stores[0]), await write(stores[1])]).toEqual(outcomes);
  for (const device of stores) await device.ask('GET', 'sync/pull?cursor=0&limit=500');
});
