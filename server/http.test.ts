import { Hono } from 'hono';
import { afterEach, expect, test, vi } from 'vitest';
import { createApi } from './api.ts';
import { logRequest } from './http.ts';
import { readSettings } from './settings.ts';

afterEach(() => {
  vi.restoreAllMocks();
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
