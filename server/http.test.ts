import { Hono } from 'hono';
import { expect, test, vi } from 'vitest';
import { createApi } from './api.ts';
import { callerNetwork, logRequest } from './http.ts';
import { readSettings } from './settings.ts';

test.each([
  ['203.0.113.7', '203.0.113.7'],
  ['::ffff:203.0.113.7', '203.0.113.7'],
  ['2001:db8:1:2::1', '2001:db8:1:2'],
  ['2001:0DB8:1:2:ffff:3::7', '2001:db8:1:2'],
  ['2001:db8::1', '2001:db8:0:0'],
])('who asks from %s counts as %s', async (address, network) => {
  const pages = new Hono().get('/', (context) => context.text(callerNetwork(context)));
  const connection = { incoming: { socket: { remoteAddress: '127.0.0.1' } } };
  const answer = await pages.request('/', { headers: { 'x-forwarded-for': `made-up, ${address}` } }, connection);
  expect(await answer.text()).toBe(network);
});

test('the log tells which call failed and where, and nothing of a shop', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue();
  const errors = vi.spyOn(console, 'error').mockReturnValue();
  const query = () => Promise.reject(new Error('invalid value "Budi 0812"'));
  const api = createApi({ database: { query, transaction: query }, settings: readSettings({}) });
  const headers = { authorization: 'Bearer s1.secret' };
  const answer = await new Hono().use(logRequest).route('/', api).request('/api/v1/sync/devices?q=Budi', { headers });

  expect([answer.status, await answer.json()]).toEqual([500, expect.objectContaining({ code: 'SERVER_ERROR' })]);
  expect(log.mock.lastCall).toEqual([expect.stringMatching(/^\S+ GET \/api\/\S+ 500 \d+ ms$/)]);
  expect(errors.mock.lastCall?.join()).toMatch(/^Error.* at /s);
  expect(JSON.stringify([log.mock.calls, errors.mock.calls])).not.toMatch(/Budi|secret/);
});
