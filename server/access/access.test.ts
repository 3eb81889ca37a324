/*
 * Checks through requests to a test server how devices get, renew and lose their access tokens,
 * and what the different join codes let in. Tests that depend on time move the clock by hand with
 * `vi.setSystemTime`, so months pass at once and the order of those calls is part of what is
 * checked. A `TestDevice` sends whatever token it holds at that moment, so putting another one
 * into `token` decides who is asking. Refusals of its requests come back as rejected promises that
 * carry the server's error code.
 */
import { expect, test, vi } from 'vitest';
import type { JoinAnswer, JoinCodeAnswer, TokenAnswer } from '../../src/core/server-api/access.ts';
import { database } from '../testing/test-database.ts';
import { openStore, startServer, TestDevice } from '../testing/test-server.ts';
import { makeOperatorCode } from './join-codes.ts';

const now = Date.parse('2026-01-01T08:00:00Z');
const minute = 60_000;
/**
 * 31 days, so one month after `now` is 2026-02-01T08:00Z, and twelve are 372 days, a little more
 * than a year.
 */
const month = 31 * 24 * 60 * minute;

test('a token that has run out gives way to the next, also when an answer gets lost', async () => {
  vi.setSystemTime(now);
  const device = await openStore(startServer());
  const renew = async () => (await device.ask<TokenAnswer>('POST', 'access/token')).token;
  const old = device.token;
  // While the token is still good, renewing gives the same one back.
  expect(await renew()).toBe(old);

  vi.setSystemTime(now + month);
  await expect(device.ask('GET', 'sync/devices')).rejects.toThrow('TOKEN_EXPIRED');
  // This answer is dropped as if it got lost: the device still holds the old token, and the next
  // call must be able to renew with it once more.
  await renew();
  device.token = await renew();
  expect(await device.register('H1')).toMatchObject({ deviceId: device.id });

  // By now the new token has been used, and the old one no longer even renews.
  device.token = old;
  await expect(renew()).rejects.toThrow('UNAUTHENTICATED');
});

test('a device that was silent for three months needs a code, and is the same again', async () => {
  vi.setSystemTime(now);
  const server = startServer();
  const owner = await openStore(server);
  const lost = await owner.invite();
  const { deviceId } = await lost.register('H2');
  const profile = { table: 'business_profile', id: 'b1', op: 'UPSERT', updatedAt: '', data: { id: 'b1' } };
  await owner.ask('POST', 'sync/push', { changes: [profile] });
  // The owner comes back after 93 days and can still renew. The other device, silent for 124 days
  // by the next step, can't.
  vi.setSystemTime(now + 3 * month);
  owner.token = (await owner.ask<TokenAnswer>('POST', 'access/token')).token;
  await owner.register('H1');
  vi.setSystemTime(now + 4 * month);
  await expect(lost.ask('POST', 'access/token')).rejects.toThrow('UNAUTHENTICATED');
  owner.token = (await owner.ask<TokenAnswer>('POST', 'access/token')).token;
  const { code } = await owner.ask<JoinCodeAnswer>('POST', 'sync/join-codes', { lasting: false });
  lost.token = (await lost.ask<TokenAnswer>('POST', 'access/join', { code, businessId: 'b1' })).token;
  expect(await lost.register('H2')).toMatchObject({ deviceId });
});

test('a code lets one further device in, for ten minutes', async () => {
  vi.setSystemTime(now);
  const server = startServer();
  const owner = await openStore(server);
  const ask = () => owner.ask<JoinCodeAnswer>('POST', 'sync/join-codes', { lasting: false });
  const join = (code: string) => new TestDevice(server).ask<TokenAnswer>('POST', 'access/join', { code });

  const { code, goodUntil } = await ask();
  expect([code, goodUntil]).toEqual([expect.stringMatching(/^\w{4}-\w{4}$/), '2026-01-01T08:10:00.000Z']);
  // A code typed by hand may differ in case, space and hyphen: "ABCD-EFGH" is sent as " abcd
  // efgh".
  const guest = new TestDevice(server, (await join(` ${code.toLowerCase().replace('-', ' ')}`)).token);
  await guest.register('H2');
  expect(await owner.ask('GET', 'sync/devices')).toMatchObject({ list: [{ deviceCode: 'H1' }, { deviceCode: 'H2' }] });
  await expect(join(code)).rejects.toThrow('JOIN_CODE_WRONG');

  const late = await ask();
  // Exactly at `goodUntil` the code is already refused.
  vi.setSystemTime(now + 10 * minute);
  await expect(join(late.code)).rejects.toThrow('JOIN_CODE_WRONG');
});

test('with the code on paper a new phone gets the store back when no other is left', async () => {
  vi.setSystemTime(now);
  const server = startServer();
  const makeCode = (device: TestDevice) => device.ask<JoinCodeAnswer>('POST', 'sync/join-codes', { lasting: true });
  const join = async (code: string) =>
    new TestDevice(server, (await new TestDevice(server).ask<TokenAnswer>('POST', 'access/join', { code })).token);

  const { code } = await makeCode(await openStore(server));
  vi.setSystemTime(now + 12 * month);
  await join(code);
  // The inner join runs first, so the lasting code has now worked twice. The new code that this
  // phone then makes puts an end to the old one.
  await makeCode(await join(code));
  await expect(join(code)).rejects.toThrow('JOIN_CODE_WRONG');
});

test('only a code from the operator lets an owner make a new PIN, on one empty phone and for ten minutes', async () => {
  vi.setSystemTime(now);
  const server = startServer();
  const owner = await openStore(server);
  const storeId = String(owner.token.split('.')[0]);
  const ask = async () => (await makeOperatorCode(database, storeId))?.code;
  const join = async (code: string | undefined, businessId?: string) =>
    (await new TestDevice(server).ask<JoinAnswer>('POST', 'access/join', { code, businessId })).mayRenewOwnerPin;

  // Asking again makes the earlier code worthless, though nobody has used it.
  const replaced = await ask();
  const code = await ask();
  for (const lasting of [true, false]) {
    // Whoever may make these can't keep the owner out with them either.
    expect(await join((await owner.ask<JoinCodeAnswer>('POST', 'sync/join-codes', { lasting })).code)).toBe(false);
  }
  expect(await join(code)).toBe(true);
  for (const worthless of [code, replaced]) await expect(join(worthless)).rejects.toThrow('JOIN_CODE_WRONG');
  // A phone that names a business it already holds isn't empty: it gets in, but without the right
  // to a new PIN.
  expect(await join(await ask(), 'b1')).toBe(false);
  const late = await ask();
  vi.setSystemTime(now + 10 * minute);
  await expect(join(late)).rejects.toThrow('JOIN_CODE_WRONG');
  expect(await makeOperatorCode(database, 'no store')).toBeNull();
});

test('who guesses codes is slowed down, and nobody else', async () => {
  const server = startServer();
  const neighbour = await openStore(server);
  const guess = async (address: string) => {
    // Both addresses come with the same made-up first entry, so only the last one can tell them
    // apart.
    const headers = { 'x-forwarded-for': `made-up, ${address}` };
    const request = { method: 'POST', headers, body: '{"code":"AAAA-AAAA"}', timeoutSeconds: 1 };
    return (await server('https://server.test/api/v1/access/join', request)).status;
  };
  const answers: number[] = [];
  for (let tries = 0; tries < 301; tries++) answers.push(await guess('203.0.113.1'));
  // Tries 0 to 299 are answered otherwise, and index 300, the 301st, is the first with 429. The
  // other address still gets the plain refusal, 403.
  expect([answers.indexOf(429), await guess('203.0.113.2')]).toEqual([300, 403]);
  // A mobile network has one address for many.
  const renewed = await neighbour.send('POST', 'access/token', undefined, { 'x-forwarded-for': '203.0.113.1' });
  expect(renewed.status).toBe(200);
});
