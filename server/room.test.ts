import { expect, test } from 'vitest';
import { daysAgo } from '../src/core/time.ts';
import { quotaOf } from './room.ts';
import { readSettings } from './settings.ts';
import { database } from './testing/test-database.ts';
import { openStore, startServer, type TestDevice } from './testing/test-server.ts';

/** What a new store and one that has long been here can do while so much of a disk of 20 GB is free. */
test.each([
  [3000, ['written', 'written']],
  [1900, ['SERVER_FULL', 'written']],
  [90, ['SERVER_FULL', 'SERVER_FULL']],
])('with %i MB left', async (megabytes, outcomes) => {
  await database.query('UPDATE stores SET bytes = 0');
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

/** What a new store can send when it and others that are new have taken so much of a disk of 60 GB. */
test.each([
  ['a first sync of 2 GB, and photos', 2.9, 10, 'written'],
  ['more than one network gets', 5.1, 10, 'SERVER_FULL'],
  ['more than all new stores get', 0, 20.1, 'SERVER_FULL'],
])('%s', async (_, ownGigabytes, allGigabytes, outcome) => {
  const server = startServer({}, async () => ({ bavail: 50_000, blocks: 60_000, bsize: 1_000_000 }));
  const device = await openStore(server);
  const neighbour = await openStore(server);
  const fill = `UPDATE stores SET opened_by = $2, bytes = $3 WHERE id = $1`;
  await database.query('UPDATE stores SET bytes = 0');
  await database.query(fill, [device.token.split('.')[0], 'here', 0]);
  await database.query(fill, [neighbour.token.split('.')[0], 'here', ownGigabytes * 1e9]);
  const [elsewhere] = (await openStore(server)).token.split('.');
  await database.query(fill, [elsewhere, 'elsewhere', (allGigabytes - ownGigabytes) * 1e9]);
  const push = async (letters: number) => {
    const body = new TextEncoder().encode('{"changes":[]}'.padEnd(letters));
    const answer = await device.send('POST', 'sync/push', body, { 'x-forwarded-for': `${ownGigabytes}` });
    return answer.ok ? 'written' : (await answer.json()).code;
  };
  // What a shop sells still gets in.
  expect([await push(7e6), await push(7e6), await push(7e6), await push(20_000)]).toEqual([
    ...['written', 'written', outcome],
    'written',
  ]);
});

test.each([
  ['20', 31, 20],
  ['20 GB', 31, 20],
  ['', 31, 16],
  ['20', 29, 8],
  ['5', 29, 5],
])('with STORE_GB "%s" a store may keep, after %i days, %i GB', (STORE_GB, days, gigabytes) => {
  expect(quotaOf(readSettings({ STORE_GB }), daysAgo(days))).toBe(gigabytes * 1e9);
});
