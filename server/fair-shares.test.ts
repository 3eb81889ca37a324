import { setTimeout as pause } from 'node:timers/promises';
import { Hono } from 'hono';
import { expect, test } from 'vitest';
import { nowIso } from '../src/core/time.ts';
import { createApi } from './api.ts';
import { FairShares } from './fair-shares.ts';
import { createOrderPages } from './order-page/routes.ts';
import { readSettings } from './settings.ts';
import { database } from './testing/test-database.ts';
import { openStore, startServer } from './testing/test-server.ts';

test('who has kept the server busy lets others go first, but needn’t wait when there is nobody else', async () => {
  const shares = new FairShares();
  const order: string[] = [];
  const server = new Hono()
    .use((context, next) => shares.take(context, null, next))
    .get('/:name/:milliseconds', async (context) => {
      await pause(Number(context.req.param('milliseconds')));
      order.push(context.req.param('name'));
      return context.body(null);
    });
  const connection = { incoming: { socket: { remoteAddress: '127.0.0.1' } } };
  const ask = async (name: string, milliseconds = 0) =>
    server.request(`/${name}/${milliseconds}`, { headers: { 'x-forwarded-for': name.slice(0, -1) } }, connection);
  await ask('greedy1', 300);
  await ask('greedy2', 300);
  await ask('modest1');
  await Promise.all([ask('greedy3'), ask('modest2').then(() => ask('modest3'))]);
  expect(order).toEqual(['greedy1', 'greedy2', 'modest1', 'modest2', 'modest3', 'greedy3']);
});

test('whoever sends little gets in, however many strangers have sent much that never ends', async () => {
  const shares = new FairShares();
  const server = new Hono()
    .onError((error, context) => context.text(error.message, 429))
    .post('/', (context) => shares.take(context, null, async () => undefined).then(() => context.text('taken')));
  const send = async (address: string, body: BodyInit) => {
    const request = { method: 'POST', body, duplex: 'half', headers: { 'x-forwarded-for': address } };
    const connection = { incoming: { socket: { remoteAddress: '127.0.0.1' } } };
    return (await server.request('/', request, connection)).text();
  };
  const megabytes = new Uint8Array(2_000_000);
  const refused = Array.from({ length: 25 }, (_, network) => {
    const endless = new ReadableStream({ pull: (body) => body.enqueue(megabytes) });
    return send(`203.0.113.${network}`, endless);
  });
  expect(await send('198.51.100.1', 'a sale')).toBe('taken');
  expect(new Set(await Promise.all(refused))).toEqual(new Set(['Server sedang sibuk. Coba lagi sebentar lagi.']));

  // Also when they take what is left, piece by piece, and keep it.
  for (let network = 0; network < 25; network++) {
    for (let bytes = 2_000_000; bytes > 10_000; bytes /= 2) {
      for (let piece = 0; piece < 20; piece++) {
        const kept = new ReadableStream({ start: (body) => body.enqueue(megabytes.subarray(0, bytes)) });
        void send(`203.0.113.${network}`, kept);
      }
      await pause(0);
    }
  }
  const sales = Array.from({ length: 20 }, (_, shop) => send(`198.51.100.${shop}`, 'a sale'));
  expect(new Set(await Promise.all(sales))).toEqual(new Set(['taken']));
});

test('the phones of shops leave the server some memory, and a sale gets in, however much others hold', async () => {
  const shares = new FairShares();
  const server = new Hono()
    .onError((error, context) => context.text(error.message, 429))
    .post('/:store/:device', (context) => {
      const { store, device } = context.req.param();
      const shop = { storeId: store, id: device, code: 'H1', storeSince: '2026-01-01' };
      return shares.take(context, shop, async () => undefined).then(() => context.text('taken'));
    });
  const connection = { incoming: { socket: { remoteAddress: '203.0.113.1' } } };
  const send = async (path: string, body: BodyInit) =>
    (await server.request(path, { method: 'POST', body, duplex: 'half' } as RequestInit, connection)).text();
  /** Gives how many megabytes are held by so many phones that each send 60 and never end. */
  const hold = async (phones: readonly string[]) => {
    const left = new Set(phones);
    const sent = phones.map(
      (phone) =>
        new Promise<void>((hasSent) => {
          let megabytes = 0;
          const body = new ReadableStream({
            pull: (stream) => {
              if (megabytes === 60) return new Promise(() => hasSent());
              megabytes += 2;
              stream.enqueue(new Uint8Array(2_000_000));
            },
          });
          void send(phone, body).then(() => left.delete(phone) && hasSent());
        }),
    );
    await Promise.all(sent);
    return left.size * 60;
  };

  expect(await hold(Array.from({ length: 20 }, (_, phone) => `/one/${phone}`))).toBeLessThan(200);
  expect(await send('/one/another', 'a sale')).toBe('taken');
  expect(await hold(Array.from({ length: 40 }, (_, shop) => `/shop ${shop}/phone ${shop}`))).toBeLessThan(600);
  expect(await send('/another/phone', 'a sale')).toBe('taken');
});

test('large requests of shops come one after the other, and wait for none of a stranger', async () => {
  const shares = new FairShares();
  const order: string[] = [];
  const server = new Hono().post('/:name', async (context) => {
    const name = context.req.param('name');
    const device = { storeId: name, id: name, code: 'H1', storeSince: name === 'stranger' ? nowIso() : '2026-01-01' };
    await shares.take(context, device, async () => {
      order.push(`${name} begins`);
      await (name === 'stranger' ? new Promise(() => undefined) : pause(50));
      order.push(`${name} ends`);
    });
    return context.body(null);
  });
  const connection = { incoming: { socket: { remoteAddress: '203.0.113.1' } } };
  const send = async (name: string) =>
    server.request(`/${name}`, { method: 'POST', body: new Uint8Array(2_500_000) }, connection);
  void send('stranger');
  await expect.poll(() => order).toEqual(['stranger begins']);
  await Promise.all([send('shop'), send('another')]);
  expect(order.slice(1)).toEqual(['shop begins', 'shop ends', 'another begins', 'another ends']);
});

test.each(['/c/*', '/api/geo/%2A', '/api/v1/workshop/photos/:id'])(
  'who asks for %s, to the letter, has one place in line and doesn’t wait for itself',
  async (path) => {
    const { token } = await openStore(startServer());
    const server = { database, settings: readSettings({}) };
    const routes = new Hono().route('/', createApi(server)).route('/', createOrderPages(server));
    const connection = { incoming: { socket: { remoteAddress: '203.0.113.1' } } };
    const answer = routes.request(path, { headers: { authorization: `Bearer ${token}` } }, connection);
    expect(await Promise.race([answer, pause(10_000)])).toBeInstanceOf(Response);
  },
);
