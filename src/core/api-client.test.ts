import { expect, test } from 'vitest';
import { openFreshDevice } from '../testing/test-store.ts';
import { uploadFile } from './api-client.ts';

/** Sends a file to a server that gives this answer. */
function sendTo(answer: () => Response) {
  const { services, server } = openFreshDevice();
  server.answer = async () => answer();
  return uploadFile(services.serverAccess, '/x', { method: 'PUT' });
}

test.each([
  ['a JSON object', () => Response.json({ a: 1 }), { a: 1 }],
  ['a list', () => Response.json([1]), {}],
  ['nothing', () => new Response(null, { status: 204 }), {}],
  ['no JSON', () => new Response('ok'), {}],
])('an answer with %s', async (_, answer, result) => {
  expect(await sendTo(answer)).toEqual(result);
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
])('a refusal with %s', async (_, answer, code, message) => {
  await expect(sendTo(answer)).rejects.toMatchObject({ code, message });
});
