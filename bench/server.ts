import { type ChildProcess, spawn } from 'node:child_process';
import { randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { TokenAnswer } from '../src/core/server-api/access.ts';
import type { Change } from '../src/core/server-api/sync.ts';
import { setSyncFlag } from '../src/core/sync-settings.ts';
import { postSale } from '../src/pos/post-sale.ts';
import { buildPushBatch } from '../src/sync/push-batch.ts';
import { type Timing, timingOf } from './measure.ts';
import { openStoreWithPast } from './store-with-past.ts';

/**
 * How many shops this machine serves, from outside: on the built-in Postgres, or on the one that TEST_DATABASE_URL
 * names. It talks to 127.0.0.1 alone and ends after two minutes.
 */
const port = 4599;
const seconds = 8;
/** In a shop three phones ask for news every half minute, and every five minutes somebody sells something. */
const requestsOfShop = (3 * 2 + 0.2) / 60;
const pushShare = 0.2 / (3 * 2 + 0.2);
const stores = 100;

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

class Shop {
  private token = '';
  constructor(private readonly address: string) {}

  async ask(method: string, path: string, body?: object): Promise<string> {
    const answer = await fetch(`http://127.0.0.1:${port}/api/v1/${path}`, {
      method,
      headers: { authorization: `Bearer ${this.token}`, 'x-forwarded-for': this.address },
      body: body instanceof Uint8Array ? (body as Uint8Array<ArrayBuffer>) : body && JSON.stringify(body),
    });
    return answer.text();
  }

  async open(): Promise<this> {
    this.token = (JSON.parse(await this.ask('POST', 'access/store', {})) as TokenAnswer).token;
    const about = { deviceCode: 'H1', deviceName: 'HP', locationId: null, role: 'POS', appVersion: '1' };
    await this.ask('POST', 'sync/register', about);
    return this;
  }
}

/** Lets so many shops do their everyday work, and gives how long a push of theirs takes. */
async function work(shops: readonly Shop[], count: number): Promise<Timing> {
  const pushes: number[] = [];
  const running: Promise<unknown>[] = [];
  const interval = 1000 / (count * requestsOfShop);
  const start = performance.now();
  for (let request = 0; request * interval < seconds * 1000; request++) {
    const wait = start + request * interval - performance.now();
    if (wait > 0) await pause(wait);
    const shop = shops[request % shops.length] as Shop;
    const push = async () => {
      const asked = performance.now();
      await shop.ask('POST', 'sync/push', nextSale());
      pushes.push(performance.now() - asked);
    };
    const isPush = (request * pushShare) % 1 < pushShare;
    running.push(isPush ? push() : shop.ask('GET', `sync/pull?cursor=${Number.MAX_SAFE_INTEGER}&limit=500`));
  }
  await Promise.all(running);
  return timingOf(pushes);
}

/** The same while a stranger does something again and again. */
async function workBeside(shops: readonly Shop[], annoy: (stranger: Shop) => Promise<unknown>): Promise<Timing> {
  const stranger = await new Shop('203.0.113.1').open();
  let isDone = false;
  const annoying = (async () => {
    while (!isDone) await annoy(stranger);
  })();
  const timing = await work(shops, usualShops);
  isDone = true;
  await annoying;
  return timing;
}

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

const usualShops = 300;
const photo = new Uint8Array(randomBytes(8_000_000));
photo.set([0xff, 0xd8, 0xff]);
const note = 'x'.repeat(900_000);
const largePush = new TextEncoder().encode(
  JSON.stringify({ changes: Array.from({ length: 8 }, (_, row) => ({ ...sale[0], id: `${row}`, data: { note } })) }),
);
const sendPhoto = (stranger: Shop) => stranger.ask('PUT', `workshop/photos/${randomUUID()}`, photo);

const folder = mkdtempSync(join(tmpdir(), 'kovani-bench-'));
const server = await startServer(folder);
try {
  const shops = await Promise.all(Array.from({ length: stores }, (_, shop) => new Shop(`198.51.100.${shop}`).open()));
  await work(shops, usualShops);
  const print = (name: string, { median, worst }: Timing) =>
    console.log(name.padEnd(56) + [median, worst].map((time) => time.toFixed(0).padStart(8)).join(''));
  console.log(`${'Milliseconds for the push of a sale'.padEnd(56)}  median   worst`);
  for (const count of [100, usualShops, 1000, 2000, 3000]) print(`${count} shops`, await work(shops, count));
  print(
    `${usualShops} shops, and somebody's photo every second`,
    await workBeside(shops, async (stranger) => {
      await sendPhoto(stranger);
      await pause(1000);
    }),
  );
  print(`${usualShops} shops, and a stranger's photos without a pause`, await workBeside(shops, sendPhoto));
  print(
    `${usualShops} shops, and a stranger's largest pushes`,
    await workBeside(shops, (stranger) => stranger.ask('POST', 'sync/push', largePush)),
  );
} finally {
  server.kill();
  await once(server, 'exit');
  rmSync(folder, { recursive: true });
}
process.exit();
