import { randomBytes } from 'node:crypto';
import { gzipSync } from 'node:zlib';
import { beforeEach, expect, test, vi } from 'vitest';
import type { JoinCodeAnswer } from '../../src/core/server-api/access.ts';
import type { Change, PullAnswer, PushAnswer } from '../../src/core/server-api/sync.ts';
import { daysAgo } from '../../src/core/time.ts';
import { database } from '../testing/test-database.ts';
import { openStore, startServer, type TestDevice } from '../testing/test-server.ts';

let first: TestDevice;
let second: TestDevice;
beforeEach(async () => {
  first = await openStore(startServer());
  second = await first.invite();
  await second.register('H2');
});

const packed = { 'content-encoding': 'gzip' };
const updatedAt = '2026-01-01T00:00:00.000Z';
const customer = (id: string): Change => ({
  table: 'customers',
  id,
  op: 'UPSERT',
  updatedAt,
  data: { id, updated_at: updatedAt },
});
const payment = (id: string): Change => ({ table: 'payments', id, op: 'UPSERT', updatedAt, data: { id } });

const push = (device: TestDevice, changes: unknown[], ownMark?: number) =>
  device.ask<PushAnswer>('POST', 'sync/push', { changes, ownMark });
const pull = (device: TestDevice, query: string) => device.ask<PullAnswer>('GET', `sync/pull?${query}`);
const idsOf = ({ changes }: PullAnswer) => changes.map(({ id }) => id);

test('a device code stays with the device that has sent something', async () => {
  const third = await first.invite();
  expect((await third.register('H2')).deviceId).not.toBe(second.id);
  await expect(push(second, [])).rejects.toThrow('DEVICE_NOT_REGISTERED');

  await push(third, [customer('a')]);
  await expect(second.register('H2')).rejects.toThrow('DEVICE_CODE_TAKEN');
  const { id } = second;
  expect(await second.register('H3')).toMatchObject({ deviceId: id, deviceCode: 'H3' });
});

test('a device hears whether others have filled the store before it', async () => {
  expect(await first.register('H1')).toMatchObject({ tenantCursor: 0 });
  await push(first, [customer('a')]);
  expect(await first.register('H1')).toMatchObject({ tenantCursor: 0 });
  const { nextCursor } = await pull(second, 'cursor=0&limit=500');
  expect(await second.register('H2')).toMatchObject({ tenantCursor: nextCursor });
});

test('a pull goes through the log in pages and ends at its end', async () => {
  await push(first, [customer('a'), payment('b'), customer('c')]);
  await push(second, [customer('d')]);
  const page = await pull(second, 'cursor=0&limit=2&ownMark=9999999999999');
  expect([idsOf(page), page.hasMore]).toEqual([['a', 'b'], true]);
  const rest = await pull(second, `cursor=${page.nextCursor}&limit=2&ownMark=9999999999999`);
  expect([idsOf(rest), rest.hasMore]).toEqual([['c'], false]);
  // The second phone's own row lies behind it.
  expect(await pull(second, `cursor=${rest.nextCursor}&limit=2`)).toMatchObject({
    changes: [],
    nextCursor: rest.nextCursor,
    hasMore: false,
  });
  expect(idsOf(await pull(second, 'cursor=0&limit=500&tables=payments,settings'))).toEqual(['b']);
});

test('a device gets back what it sent before it lost the answer or its memory', async () => {
  const { ownMark } = await push(first, [customer('a')]);
  await push(first, [customer('b'), payment('c')], Number(ownMark));
  // That answer got lost, so the mark is still the old one.
  expect(await push(first, [customer('d')], Number(ownMark))).toMatchObject({ ownMark });
  const page = await pull(first, `cursor=0&limit=500&ownMark=${ownMark}`);
  expect(page.changes.map(({ id, deviceId }) => [id, deviceId])).toEqual([
    ['b', undefined],
    ['c', first.id],
    ['d', undefined],
  ]);
  expect(idsOf(await pull(first, `cursor=0&limit=500&ownMark=${page.ownMark}`))).toEqual([]);
});

test('devices still hear of changes after the server went back to a backup', async () => {
  vi.setSystemTime('2026-01-01T08:00:00Z');
  await push(first, [customer('a')]);
  const { nextCursor } = await pull(second, 'cursor=0&limit=500');
  await database.query('UPDATE stores SET newest = 1 WHERE id = $1', [first.token.split('.')[0]]);
  vi.setSystemTime('2026-01-01T08:01:00Z');
  await push(first, [customer('b')]);
  expect(idsOf(await pull(second, `cursor=${nextCursor}&limit=500`))).toEqual(['b']);
});

test('one change that can’t be stored doesn’t hold back the others', async () => {
  const order = (id: string, data: object) => ({ ...customer(id), table: 'service_orders', data });
  const endless = order('a', { track_code: randomBytes(5000).toString('hex') });
  const { ignored } = await push(first, [{ ...customer('a'), id: 'a\0' }, 1, endless, customer('b')]);
  expect(ignored.map(({ reason }) => reason)).toEqual(['INVALID', 'INVALID', 'INVALID']);
  await push(first, [order('c', { note: 'a\0\ud800 \\u0000 😀' })]);
  expect((await pull(second, 'cursor=0&limit=500')).changes).toMatchObject([
    { id: 'b' },
    { id: 'c', data: { note: 'a\ufffd\ufffd \\u0000 😀' } },
  ]);
});

test('one device can’t keep the server busy for all others', async () => {
  await expect(push(first, Array(5001).fill(customer('a')))).rejects.toThrow('VALIDATION');
  const millions = `{"changes":[[${'{},'.repeat(500_000)}{}]]}`;
  expect((await first.send('POST', 'sync/push', new TextEncoder().encode(millions))).status).toBe(400);
  const large = new TextEncoder().encode('{"changes":[]}'.padEnd(7_000_000));
  const answersTo = async (body: Uint8Array, headers = {}) => {
    const answers = await Promise.all([1, 2, 3, 4, 5].map(() => first.send('POST', 'sync/push', body, headers)));
    return answers.map(({ status }) => status).sort();
  };
  expect(await answersTo(large)).toEqual([200, 200, 200, 200, 429]);
  expect(await answersTo(gzipSync(large), packed)).toEqual([200, 200, 200, 200, 429]);
});

test('a packed push that is broken or holds too much is refused, whatever it says of its size', async () => {
  const nothing = '{"changes":[]}';
  const tooLarge = gzipSync(nothing.padEnd(9_000_000));
  // Its end speaks of the last letter alone.
  const liar = Buffer.concat([tooLarge, gzipSync(' ')]);
  const sent = [tooLarge, liar, gzipSync(nothing).fill(0, 10, 20), new TextEncoder().encode(nothing)];
  const answers = await Promise.all(sent.map((body) => first.send('POST', 'sync/push', body, packed)));
  expect(answers.map(({ status }) => status)).toEqual([400, 400, 400, 400]);
});

test('a phone that sends a row of any length hears that it is too long, and goes on', async () => {
  await database.query('UPDATE stores SET created_at = $2 WHERE id = $1', [first.token.split('.')[0], daysAgo(31)]);
  const endless = { ...customer('a'), data: { id: 'a', notes: 'x'.repeat(9_000_000) } };
  expect((await push(first, [endless])).ignored).toEqual([{ table: 'customers', reason: 'INVALID' }]);
});

test('a row over a megabyte is left out, also when it grows piece by piece, and a page ends after two', async () => {
  const withNote = (id: string, column: string, length: number) => ({
    ...customer(id),
    data: { id, updated_at: updatedAt, [column]: 'x'.repeat(length) },
  });
  const { ignored } = await push(first, [withNote('a', 'notes', 1_000_000), withNote('b', 'notes', 600_000)]);
  expect(ignored).toEqual([{ table: 'customers', reason: 'INVALID' }]);
  const later = '2026-01-02T00:00:00.000Z';
  const more = { ...withNote('b', 'more', 600_000), updatedAt: later, changedAt: { more: later } };
  expect((await push(first, [more])).ignored).toMatchObject([{ reason: 'INVALID' }]);

  await push(
    first,
    ['c', 'd', 'e', 'f'].map((id) => withNote(id, 'notes', 600_000)),
  );
  const page = await pull(second, 'cursor=0&limit=500');
  expect([idsOf(page), page.hasMore]).toEqual([['b', 'c', 'd', 'e'], true]);
  expect(await pull(second, `cursor=${page.nextCursor}&limit=500`)).toMatchObject({
    changes: [{ id: 'f' }],
    hasMore: false,
  });
});

test.each([
  ['a new store', 0, 8],
  ['a shop', 31, 16],
])('%s that has taken all of its room keeps what it has, and can still be read', async (_, days, gigabytes) => {
  await push(first, [customer('a')]);
  const almostFull = 'UPDATE stores SET created_at = $2, bytes = $3 WHERE id = $1';
  await database.query(almostFull, [first.token.split('.')[0], daysAgo(days), gigabytes * 1e9 - 100]);
  await expect(push(first, [customer('b')])).rejects.toThrow('STORE_FULL');
  expect(idsOf(await pull(second, 'cursor=0&limit=500'))).toEqual(['a']);
});

test('a phone whose clock stands in the year 10000 keeps no other from changing its rows', async () => {
  const at = '+010000-01-01T00:00:00.000Z';
  await push(first, [{ ...customer('a'), updatedAt: at, data: { id: 'a', updated_at: at } }]);
  await push(second, [{ ...customer('a'), data: { id: 'a', updated_at: updatedAt, name: 'Budi' } }]);
  expect((await pull(first, 'cursor=0&limit=500')).changes).toMatchObject([{ data: { name: 'Budi' } }]);
});

test('a lost device is shut out with its claims and all codes, and its own code stays its own', async () => {
  await second.ask('POST', 'sync/claims', { key: 'points:1' });
  const { code } = await second.ask<JoinCodeAnswer>('POST', 'sync/join-codes', { lasting: true });
  const remove = (deviceCode: string) => first.ask('POST', 'sync/devices/remove', { deviceCode });
  await remove('H2');
  await expect(push(second, [])).rejects.toThrow('UNAUTHENTICATED');
  await expect(second.ask('POST', 'access/token')).rejects.toThrow('UNAUTHENTICATED');
  await expect(second.ask('POST', 'access/join', { code, businessId: 'b1' })).rejects.toThrow('JOIN_CODE_WRONG');
  expect(await first.ask('POST', 'sync/claims', { key: 'points:1' })).toEqual({ granted: true });
  expect(await first.ask('GET', 'sync/devices')).toMatchObject({ list: [{ deviceCode: 'H1' }] });
  await expect((await first.invite()).register('H2')).rejects.toThrow('DEVICE_CODE_TAKEN');
  await expect(remove('H1')).rejects.toThrow('DEVICE_NOT_FOUND');
});

test('with a lost device goes who was let in and stopped there, but nobody who shares the store', async () => {
  const halfJoined = await second.invite();
  const other = await first.invite();
  await other.register('H3');
  await pull(other, 'cursor=0&limit=500');
  // Its code went to another one.
  await (await first.invite()).register('H3');
  const owner = await first.invite();
  await owner.ask('POST', 'sync/devices/remove', { deviceCode: 'H2' });
  await expect(halfJoined.register('H4')).rejects.toThrow('UNAUTHENTICATED');
  await first.register('H1');
  await other.register('H5');
  await owner.register('H6');
});

test('a claim keeps other devices away until it is released or runs out', async () => {
  const claim = (device: TestDevice, more = {}) => device.ask('POST', 'sync/claims', { key: 'points:1', ...more });
  vi.setSystemTime('2026-01-01T08:00:00Z');
  expect(await claim(first, { ttlSeconds: 60, holderName: 'Ani' })).toEqual({ granted: true });
  expect(await claim(second)).toEqual({ granted: false, deviceCode: 'H1', holderName: 'Ani' });
  await second.ask('POST', 'sync/claims/release', { key: 'points:1' });
  expect(await claim(second)).toMatchObject({ granted: false });

  await first.ask('POST', 'sync/claims/release', { key: 'points:1' });
  expect(await claim(second, { ttlSeconds: 60 })).toEqual({ granted: true });
  vi.setSystemTime('2026-01-01T08:01:01Z');
  expect(await claim(first)).toEqual({ granted: true });
});
