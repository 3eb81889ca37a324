import * as v from 'valibot';
import { expect, test, vi } from 'vitest';
import { openFreshDevice } from '../testing/test-store.ts';
import { askServer } from './api-client.ts';
import { writeSetting } from './settings.ts';

/** A device whose server gives these answers, one after the other. */
function openServer(...answers: (() => Response)[]) {
  const { database, services, server } = openFreshDevice();
  const sent = vi.fn(async () => (answers.shift() as () => Response)());
  server.answer = sent;
  writeSetting(database, 'server.access', { token: 'secret' });
  return { database, serverAccess: services.serverAccess, sent };
}

const request = { method: 'GET', path: '/x' } as const;
const shape = v.object({ a: v.optional(v.number()), list: v.optional(v.array(v.number())) });

test.each([
  ['what is wanted, and more', () => Response.json({ a: 1, b: 2 }), { a: 1 }],
  ['something else', () => Response.json({ a: 'one' }), {}],
  ['a list', () => Response.json([1, 2]), { list: [1, 2] }],
  ['nothing', () => new Response(null, { status: 204 }), {}],
  ['no JSON', () => new Response('ok'), {}],
])('an answer with %s', async (_, answer, result) => {
  expect(await askServer(openServer(answer).serverAccess, request, shape)).toEqual(result);
});

const reset = () => new Response(new ReadableStream({ start: (body) => body.error(new Error('connection reset')) }));

test.each([
  ['the server’s own words', () => Response.json({ code: 'FULL', message: 'Penuh' }, { status: 409 }), 'FULL', 'Penuh'],
  [
    'a page instead of JSON',
    () => new Response('<html>', { status: 502 }),
    'HTTP_502',
    'Server menolak permintaan (HTTP 502).',
  ],
  [
    'empty texts',
    () => Response.json({ code: '', message: '' }, { status: 500 }),
    'HTTP_500',
    'Server menolak permintaan (HTTP 500).',
  ],
  [
    'a connection that breaks',
    reset,
    'SERVER_UNREACHABLE',
    'Server tidak bisa dihubungi. Periksa koneksi internet lalu coba lagi.',
  ],
  ['an answer that lacks what is needed', () => Response.json({}), 'BAD_ANSWER', 'Jawaban server tidak dikenal.'],
])('refused: %s', async (_, answer, code, message) => {
  const asked = askServer(openServer(answer).serverAccess, request, v.object({ id: v.string() }));
  await expect(asked).rejects.toMatchObject({ code, message });
});

test('a token that has run out is renewed once for a request', async () => {
  const expired = () => Response.json({ code: 'TOKEN_EXPIRED' }, { status: 401 });
  const { database, serverAccess, sent } = openServer(expired, () => Response.json({ a: 1 }), expired, expired);
  const ask = () => askServer(serverAccess, { method: 'POST', path: '/x', json: { b: 2 }, timeoutSeconds: 30 }, shape);
  serverAccess.renewToken = async () => writeSetting(database, 'server.access', { token: 'new' });

  expect(await ask()).toEqual({ a: 1 });
  const sentWith = (token: string) => [
    'https://server.test/x',
    {
      method: 'POST',
      headers: { accept: 'application/json', authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: '{"b":2}',
      timeoutSeconds: 30,
    },
  ];
  expect(sent.mock.calls).toEqual([sentWith('secret'), sentWith('new')]);
  await expect(ask()).rejects.toMatchObject({ code: 'TOKEN_EXPIRED' });
  expect(sent).toHaveBeenCalledTimes(4);
});
