import { isDeepStrictEqual } from 'node:util';
import { afterEach, expect, test, vi } from 'vitest';
import { autoDrawerChain } from '../cash/drawer-chain.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { setSyncFlag } from '../core/sync-settings.ts';
import { closeStores } from '../testing/open-stores.ts';
import { seededBytes, seededRandom } from '../testing/seeded-random.ts';
import { findUnsettled } from '../testing/settled-documents.ts';
import { sharedRows } from '../testing/shared-rows.ts';
import { SharedShop } from '../testing/shared-shop.ts';
import { writeAndRecount } from './stored-sums.ts';

afterEach(closeStores);

/** `RUNS=200 FIRST=1000` looks further than every day's tests. */
const { RUNS: runs = 3, FIRST: first = 1 } = process.env;
const seeds = Array.from({ length: Number(runs) }, (_, run) => Number(first) + run);

/** All daily drawers of an outlet, and the latest as the phone counts them on from its last checkpoint. */
const drawersOf = (database: AppDatabase, outletId: string) =>
  new Map([...autoDrawerChain(database, outletId, ''), ...autoDrawerChain(database, outletId)]);

/** What a phone shows of the store: its rows, and what it has worked out of them by itself. */
const figuresOf = (database: AppDatabase) => ({
  rows: sharedRows(database),
  stock: database.selectAll(
    'SELECT variant_id, location_id, on_hand_milli, avg_cost FROM stock_levels ORDER BY variant_id, location_id',
  ),
  accounts: database.selectAll('SELECT * FROM account_sums ORDER BY account_id'),
  drawers: database
    .selectAll<{ id: string }>('SELECT id FROM locations ORDER BY id')
    .map(({ id }) => drawersOf(database, id)),
});

type Figures = ReturnType<typeof figuresOf>;
type Rows = Figures['rows'];

const findUnequal = (one: Rows, other: Rows): string[] =>
  [...new Set([...one.keys(), ...other.keys()])]
    .filter((id) => !isDeepStrictEqual(one.get(id), other.get(id)))
    .map((id) => `${id} is not the same on all phones`);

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

test.each(seeds)('whatever phones do apart, in the end all are equal and right: %i', async (seed) => {
  vi.spyOn(crypto, 'getRandomValues').mockImplementation(seededBytes(seed));
  const shop = new SharedShop(seededRandom(seed));
  await shop.open();
  for (let step = 1; step <= 100; step++) await shop.goOn();
  await shop.join();
  for (let step = 1; step <= 50; step++) await shop.goOn();
  await shop.meet();

  const { book, devices } = shop;
  const phones = devices.all.map(({ store }) => store.database);
  const [first, ...others] = phones.map(figuresOf) as [Figures, ...Figures[]];
  const findings = [
    ...others.flatMap(({ rows }) => findUnequal(first.rows, rows)),
    ...book.findDoneTwice(),
    ...book.findLostChanges(first.rows),
    ...findUnsettled(phones[0] as AppDatabase).filter((finding) => !book.isHalfLost(finding)),
  ];
  expect(findings.map((finding) => `${finding}\n${book.storyOf(finding)}`)).toEqual([]);
  for (const figures of others) expect(figures).toEqual(first);
  for (const phone of phones) expect(recounted(phone)).toEqual(first);
});
