import { afterEach, expect, test, vi } from 'vitest';
import { autoDrawerChain } from '../cash/drawer-chain.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { currentLocationId } from '../core/location.ts';
import { writeSetting } from '../core/settings.ts';
import { setSyncFlag } from '../core/sync-settings.ts';
import { dailyWork } from '../testing/daily-work.ts';
import { oneOf } from '../testing/pulled-rows.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { sharedRows } from '../testing/shared-rows.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addGoods } from '../testing/test-products.ts';
import { writeAndRecount } from './stored-sums.ts';

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/** `RUNS=200 FIRST=1000` looks further than every day's tests. */
const { RUNS: runs = 5, FIRST: first = 1 } = process.env;
const seeds = Array.from({ length: Number(runs) }, (_, run) => Number(first) + run);

/** Of all rows, only the lines of an order are ever taken out again. */
const staysForGood = (key: string): boolean => !key.startsWith('service_order_lines ');

/** What a phone shows of the store: its rows, and what it has worked out of them by itself. */
const figuresOf = (database: AppDatabase) => ({
  rows: sharedRows(database),
  stock: database.selectAll(
    'SELECT variant_id, location_id, on_hand_milli, avg_cost FROM stock_levels ORDER BY variant_id, location_id',
  ),
  drawers: [...autoDrawerChain(database, currentLocationId(database))].map(([id, { cash }]) => [id, cash]),
});

/** The same after everything was counted anew. */
function recounted(database: AppDatabase) {
  const ids = new Map<string, string[]>();
  for (const [key, { id }] of sharedRows(database)) {
    const [table = ''] = key.split(' ', 1);
    ids.set(table, [...(ids.get(table) ?? []), String(id)]);
  }
  database.execute('DELETE FROM drawer_checkpoints');
  setSyncFlag(database, 'applying', '1');
  writeAndRecount(database, ids, () => undefined);
  return figuresOf(database);
}

/** Documents that were voided and left money or goods behind, or have given some back without being voided. */
const halfVoided = (database: AppDatabase) =>
  [
    ['sales', 'sale', "status = 'VOIDED'"],
    ['expenses', 'expense', 'voided_at IS NOT NULL'],
  ].flatMap(([table, refType, isVoided]) =>
    database.selectAll(
      `SELECT d.* FROM ${table} d JOIN (
         SELECT ref_type, ref_id, account_id AS place, iif(direction = 'IN', amount, -amount) AS moved
         FROM account_transactions
         UNION ALL SELECT ref_type, ref_id, variant_id, qty_milli FROM stock_movements
         UNION ALL SELECT 'sale', r.sale_id, t.account_id, -t.amount
         FROM refunds r JOIN account_transactions t ON t.ref_type = 'refund' AND t.ref_id = r.id
         UNION ALL SELECT 'sale', r.sale_id, m.variant_id, m.qty_milli
         FROM refunds r JOIN stock_movements m ON m.ref_type = 'refund' AND m.ref_id = r.id
       ) ON ref_id = d.id AND ref_type IN ('${refType}', '${refType}_void')
       GROUP BY d.id, place HAVING iif(${isVoided}, sum(moved) <> 0, max(ref_type) <> '${refType}')`,
    ),
  );

/** Transfers whose goods are in two places, or in none. */
const misplaced = (database: AppDatabase) =>
  database.selectAll(
    `SELECT t.* FROM stock_transfers t LEFT JOIN stock_movements m ON m.ref_type = 'transfer' AND m.ref_id = t.id
     GROUP BY t.id HAVING total(m.qty_milli) <> iif(t.status = 'SENT',
       -(SELECT sum(qty_milli) FROM stock_transfer_items WHERE transfer_id = t.id), 0)`,
  );

test.each(seeds)('whatever phones do at the same time, in the end they agree: %i', async (seed) => {
  const random = seededRandom(seed);
  vi.spyOn(crypto, 'getRandomValues').mockImplementation((bytes) => {
    for (const index of (bytes as Uint8Array).keys()) (bytes as Uint8Array)[index] = random(256);
    return bytes;
  });
  const devices = new SyncedDevices();
  const wrongClock = () => random(1_200_000) - 600_000;
  const start = await devices.begin();
  await devices.on(start, (store) => {
    writeSetting(store.database, 'loyalty', { enabled: true, earnPerRupiah: 1000 });
    for (const name of ['Oli', 'Busi', 'Ban']) {
      addGoods(store, { name, sellPrice: 20_000, costPrice: 9000, initialStockMilli: 10_000 });
    }
    // Bought next door, and noted later.
    addGoods(store, { name: 'Relay', sellPrice: 20_000 });
  });
  await devices.sync(start);
  await devices.join(wrongClock());
  await devices.join(wrongClock());

  const work = (device: Device) => devices.on(device, (store) => oneOf(random, dailyWork)(store, random));
  const makeTrouble = async (device: Device) => {
    // People go on working while a phone waits for its answer. Nothing else of it may wait for that.
    if (random(4) === 0) {
      device.isOnline = false;
      await work(device);
      device.isOnline = true;
    }
    if (random(10) === 0) throw new Error('lost on the way');
    return random(10) === 0 && 'twice';
  };
  const onServer = new Set<string>();
  let restore: (() => void) | undefined;
  for (let step = 0; step < 150; step++) {
    const device = oneOf(random, devices.all);
    const event = random(40);
    if (event === 0) device.isOnline = !device.isOnline;
    else if (event === 1 && restore) restore();
    else if (event === 2) restore = devices.backUp(device);
    else if (event < 10) {
      devices.disturb = makeTrouble;
      const status = await devices.sync(device);
      devices.disturb = () => undefined;
      if (status?.lastError !== null || status.pendingCount > 0) continue;
      for (const key of sharedRows(device.store.database).keys()) if (staysForGood(key)) onServer.add(key);
    } else await work(device);
    if (step === 100) await devices.join(wrongClock());
  }
  await devices.meet();

  const [expected, ...others] = devices.all.map(({ store }) => figuresOf(store.database));
  for (const figures of others) expect(figures).toEqual(expected);
  expect([...onServer].filter((key) => !expected?.rows.has(key))).toEqual([]);
  expect(halfVoided(start.store.database)).toEqual([]);
  expect(misplaced(start.store.database)).toEqual([]);
  for (const { store } of devices.all) {
    expect(recounted(store.database)).toEqual(expected);
    store.database.close();
  }
});
