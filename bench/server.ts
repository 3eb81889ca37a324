import { type ChildProcess, spawn } from 'node:child_process';
import { randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { type ClientRequest, type IncomingMessage, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { publicProfileOf } from '../server/testing/public-profile.ts';
import type { TokenAnswer } from '../src/core/server-api/access.ts';
import type { PublicProfileAnswer } from '../src/core/server-api/directory.ts';
import type { Change } from '../src/core/server-api/sync.ts';
import { setSyncFlag } from '../src/core/sync-settings.ts';
import { nowIso } from '../src/core/time.ts';
import { postSale } from '../src/pos/post-sale.ts';
import { buildPushBatch } from '../src/sync/push-batch.ts';
import { openStoreWithPast } from './store-with-past.ts';

/**
 * How many shops this machine serves, from outside: on the built-in Postgres, or on the one that TEST_DATABASE_URL
 * names. And whether strangers can keep them waiting. It talks to the server that it starts, on 127.0.0.1, and ends after
 * three minutes.
 */
const port = 4599;
const seconds = 8;
const stores = 100;
const usualShops = 300;

/** The rows that one sale sends. */
function rowsOfSale(): Change[] {
  const past = { days: 2, products: 10, customers: 10, sales: 20, vehicles: 10, orders: 20 };
  const { context } = openStoreWithPast(past);
  const variants = context.database.selectAll<{ id: string }>('SELECT id FROM item_variants LIMIT 2');
  setSyncFlag(context.database, 'enabled', '1');
  postSale(context, {
    lines: variants.map(({ id }, line) => ({ key: `${line}`, variantId: id, qtyMilli: 1000 })),
    payments: [{ method: 'CASH', amount: 100_000 }],
    idempotencyKey: 'sale',
    allowPayLater: false,
  });
  return buildPushBatch(context.database).changes;
}

const sale = rowsOfSale();
const nextSale = (): object => ({
  changes: sale.map((change) => {
    const id = randomUUID();
    return { ...change, id, data: { ...change.data, id } };
  }),
});

/** A device of a shop, or of somebody who only says so. */
class Caller {
  private token = '';
  constructor(private readonly address: string) {}

  /** Each call has a line of its own. Who is refused may find it cut before all is sent. */
  async ask(method: string, path: string, body?: object): Promise<{ ok: boolean; text: string }> {
    const sent = body instanceof Uint8Array ? body : Buffer.from(body ? JSON.stringify(body) : '');
    try {
      const call = this.call(method, path, sent.length).end(sent);
      const [answer] = (await once(call, 'response')) as [IncomingMessage];
      return { ok: answer.statusCode === 200, text: await text(answer) };
    } catch {
      return { ok: false, text: '' };
    }
  }

  /** Sends all but the end. Says whether the server waits for that. */
  async hold(body: Uint8Array): Promise<boolean> {
    const call = this.call('POST', 'api/v1/sync/push', body.length + 1);
    let isRefused = false;
    call.on('close', () => {
      isRefused = true;
    });
    call.write(body);
    await pause(300);
    return !isRefused;
  }

  private call(method: string, path: string, length: number): ClientRequest {
    const headers = {
      authorization: `Bearer ${this.token}`,
      'x-forwarded-for': this.address,
      'content-length': length,
    };
    const call = request({ host: '127.0.0.1', port, method, path: `/${path}`, headers, agent: false });
    return call.on('error', () => undefined);
  }

  push = (body: object) => this.ask('POST', 'api/v1/sync/push', body);

  async openStore(): Promise<this> {
    this.token = (JSON.parse((await this.ask('POST', 'api/v1/access/store', {})).text) as TokenAnswer).token;
    const about = { deviceCode: 'H1', deviceName: 'HP', locationId: null, role: 'POS', appVersion: '1' };
    await this.ask('POST', 'api/v1/sync/register', about);
    return this;
  }
}

/** Asks so often, whether the last one was answered or not. */
async function askOften(perSecond: number, ask: (round: number) => Promise<unknown>): Promise<void> {
  const running: Promise<unknown>[] = [];
  const start = performance.now();
  for (let round = 0; round < perSecond * seconds; round++) {
    const wait = start + (round * 1000) / perSecond - performance.now();
    if (wait > 0) await pause(wait);
    running.push(ask(round));
  }
  await Promise.all(running);
}

/**
 * Lets so many shops do their everyday work, and gives how long each push took, endless when it was refused. In a shop three
 * phones ask for news every half minute, and every five minutes somebody sells something.
 */
async function work(count: number, pushesPerSecond = count / 300): Promise<number[]> {
  const times: number[] = [];
  const shopOf = (round: number) => shops[round % stores] as Caller;
  await Promise.all([
    askOften(count / 10, (round) =>
      shopOf(round).ask('GET', `api/v1/sync/pull?cursor=${Number.MAX_SAFE_INTEGER}&limit=500`),
    ),
    askOften(pushesPerSecond, async (round) => {
      const asked = performance.now();
      const { ok } = await shopOf(round).push(nextSale());
      times.push(ok ? performance.now() - asked : Number.POSITIVE_INFINITY);
    }),
  ]);
  return times.sort((a, b) => a - b);
}

/** Also how often strangers had their will. */
function print(name: string, times: readonly number[], answered?: number): void {
  const shown = [0.5, 0.95, 1].map((part) => times[Math.ceil(times.length * part) - 1] as number);
  console.log(name.padEnd(56) + [...shown, answered].map((count) => (count?.toFixed(0) ?? '').padStart(9)).join(''));
}

type Attack = (stranger: Caller) => Promise<{ ok: boolean }>;

/** The same while strangers, each with a network of their own, do something again and again. */
async function workBeside(name: string, count: number, prepare: (first: Caller) => Promise<Attack>): Promise<void> {
  const newStranger = () => new Caller(`2001:db8:${(strangers++).toString(16)}::1`).openStore();
  const callers = await Promise.all(Array.from({ length: count }, newStranger));
  const attack = await prepare(callers[0] as Caller);
  let isDone = false;
  let answered = 0;
  const attacks = callers.map(async (stranger, index) => {
    await pause((index * 2000) / count);
    while (!isDone) {
      if ((await attack(stranger)).ok) answered += 1;
      else await pause(2000);
    }
  });
  print(name, await work(usualShops, 15), answered);
  isDone = true;
  await Promise.all(attacks);
}
let strangers = 0;

const rowsOf = (table: string, rows: readonly { id: string }[]) =>
  rows.map((data) => ({ table, id: data.id, op: 'UPSERT', updatedAt: nowIso(), data }));

/** An order with so many letters in each of its 799 lines. */
const orderPage =
  (letters: number) =>
  async (first: Caller): Promise<Attack> => {
    const id = randomUUID();
    const order = { id, number: 'WO-1', status: 'ESTIMATE', track_code: id, details_json: '{}' };
    const description = 'x'.repeat(letters);
    const lines = Array.from({ length: 799 }, () => ({ id: randomUUID(), order_id: id, description }));
    await first.push({ changes: [...rowsOf('service_orders', [order]), ...rowsOf('service_order_lines', lines)] });
    return (stranger) => stranger.ask('GET', `c/${id}`);
  };

/** A shop with so many outlets, each with as long texts as it may have. */
function profileOf(outlets: number, letters: number): object {
  const profile = publicProfileOf('Bengkel');
  const [outlet] = profile.outlets;
  if (!outlet?.listed) throw new Error('The outlet isn’t listed');
  const text = '<'.repeat(letters);
  const price = { ...{ itemId: 'i', name: text, unit: null, price: 1 }, variants: [{ name: text, price: 1 }] };
  const large = { ...outlet, profile: { ...outlet.profile, address: text }, prices: Array(20).fill(price) };
  return { ...profile, outlets: Array.from({ length: outlets }, (_, id) => ({ ...large, locationId: `${id}` })) };
}
const publish = (stranger: Caller, profile: object) => stranger.ask('POST', 'api/v1/devices/public-profile', profile);

async function outletPage(first: Caller): Promise<Attack> {
  const { results } = JSON.parse((await publish(first, profileOf(1, 1000))).text) as PublicProfileAnswer;
  const [outlet] = results;
  if (outlet?.state !== 'LISTED') throw new Error('The outlet has no page');
  return (stranger) => stranger.ask('GET', `toko/${outlet.citySlug}/${outlet.slug}`);
}

const photo = new Uint8Array(randomBytes(8_000_000));
photo.set([0xff, 0xd8, 0xff]);
const note = 'x'.repeat(900_000);
const largePush = new TextEncoder().encode(
  JSON.stringify({ changes: Array.from({ length: 8 }, (_, row) => ({ ...sale[0], id: `${row}`, data: { note } })) }),
);
const manyOutlets = new TextEncoder().encode(JSON.stringify(profileOf(1000, 120)));

/** Sends much without ever ending, and less once that is refused. */
async function holdMemory(stranger: Caller): Promise<{ ok: boolean }> {
  let held = 0;
  for (let size = largePush.length; size > 10_000; size /= 2) {
    while (await stranger.hold(largePush.subarray(0, size))) held += 1;
  }
  return { ok: held > 0 };
}

const attacks: [name: string, strangers: number, prepare: (first: Caller) => Promise<Attack>][] = [
  ['10 visitors of an order with 7 MB', 10, orderPage(9000)],
  ['99 visitors of an order with 7 MB', 99, orderPage(9000)],
  ['99 visitors of the largest order that has a page', 99, orderPage(50)],
  ['99 visitors of the largest page of an outlet', 99, outletPage],
  [
    '15 networks that look for places abroad',
    15,
    async () => (stranger) => stranger.ask('GET', 'api/geo/v1/search?country=US&q=san'),
  ],
  ['25 networks with the largest pushes', 25, async () => (stranger) => stranger.push(largePush)],
  ['a stranger who publishes 1000 outlets', 1, async () => (stranger) => publish(stranger, manyOutlets)],
  [
    'a stranger’s photos',
    1,
    async () => (stranger) => stranger.ask('PUT', `api/v1/workshop/photos/${randomUUID()}`, photo),
  ],
  // Last, as they never end.
  ['25 networks that hold all memory which they get', 25, async () => holdMemory],
];

async function startServer(folder: string): Promise<ChildProcess> {
  const { TEST_DATABASE_URL: DATABASE_URL, ...rest } = process.env;
  const env = { ...rest, PORT: `${port}`, DATA_FOLDER: folder, DATABASE_URL };
  const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    env,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  await once(server.stdout, 'data');
  server.stdout.resume();
  return server;
}

const folder = mkdtempSync(join(tmpdir(), 'kovani-bench-'));
const server = await startServer(folder);
const shops = Array.from({ length: stores }, (_, shop) => new Caller(`198.51.100.${shop}`));
try {
  await Promise.all(shops.map((shop) => shop.openStore()));
  await work(usualShops);
  console.log(`${'Milliseconds for the push of a sale'.padEnd(56)}   median     95 %    worst answered`);
  for (const count of [100, usualShops, 1000, 2000, 3000]) print(`${count} shops`, await work(count));
  for (const attack of attacks) await workBeside(...attack);
} finally {
  server.kill();
  await once(server, 'exit');
  rmSync(folder, { recursive: true });
}
process.exit();
