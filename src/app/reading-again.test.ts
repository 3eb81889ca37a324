/*
 * Checks that the tables named beside an answer are enough to tell when it must be read again. A
 * seeded run of daily work fills a store, steady readings are collected, and after each further
 * job those whose tables did not change must still give the same answer.
 */
import { expect, test, vi } from 'vitest';
import type { TableName } from '../core/schema/contract.ts';
import type { Reading } from '../core/worker-protocol.ts';
import { dailyWork } from '../testing/daily-work.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { addGoods } from '../testing/test-products.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { doors, runReading } from './operations.ts';

const namesOfReadings = Object.entries(doors).flatMap(([room, door]) =>
  Object.keys(door)
    .filter((name) => /^(load|list|count|find|search)[A-Z]/.test(name))
    .map((name) => `${room}.${name}`),
);
/** Of what people open one by one. */
const tables: readonly TableName[] = ['service_orders', 'sales', 'customers', 'item_variants', 'receivables', 'shifts'];

interface Shown {
  name: string;
  read: () => Promise<Reading>;
  known: Reading;
}

test('whatever happens in a workshop, an answer stays right until a table changes that it rests on', async () => {
  vi.setSystemTime('2026-01-05T10:00:00+07:00');
  const store = openWorkshop();
  const { database, services } = store;
  const { session } = services;
  for (const name of ['Oli', 'Busi']) addGoods(store, { name, sellPrice: 20_000, initialStockMilli: 10_000 });
  const random = seededRandom(1);
  const work = async (job: (typeof dailyWork)[number]) => {
    // Much is refused, as between people who don't talk to each other.
    await Promise.resolve(job)
      .then((run) => run(store, random))
      .catch(() => undefined);
    // A job may leave another user signed in. The readings must go on for the same one, or answers
    // could differ with no table changed.
    services.session = session;
  };
  for (const job of [...dailyWork, ...dailyWork]) await work(job);

  const shown: Shown[] = [];
  // One id at most from each table; an empty one adds none. With all six filled, a reading is
  // tried seven times: once without arguments and once with each id.
  const someArgs = tables.flatMap((table) => database.selectAll<{ id: string }>(`SELECT id FROM ${table} LIMIT 1`));
  for (const name of namesOfReadings) {
    for (const args of [[], ...someArgs.map(({ id }) => [id])]) {
      const read = () => runReading(services, name, args);
      // Read twice in a row with no work in between, so a difference comes from the reading
      // itself. A refusal becomes null and is left out below.
      const [known, again] = [await read().catch(() => null), await read().catch(() => null)];
      // Forms begin with a new id each time.
      const isSteady = JSON.stringify(known) === JSON.stringify(again);
      if (known?.answer && known.restsOn && isSteady) shown.push({ name: `${name}(${args})`, read, known });
    }
  }

  let kept = 0;
  for (const job of dailyWork) {
    const changes = database.totalChangeCount();
    await work(job);
    const changed = database.tablesChangedSince(changes);
    for (const screen of shown) {
      // The earlier answer and its tables are taken out first, since the next line replaces
      // `known`. If a job changed only `shifts` and the answer rests on `customers`, old and new
      // must be equal; had `customers` changed too, nothing is compared.
      const { answer, restsOn } = screen.known;
      screen.known = await screen.read().catch(() => screen.known);
      if (!changed || !restsOn || changed.some((table) => restsOn.includes(table))) continue;
      kept += 1;
      expect(screen.known.answer, `${screen.name} after ${changed}`).toEqual(answer);
    }
  }
  // Guards against a test that passes because it compared next to nothing: with 40 readings shown,
  // at least 41 comparisons must have taken place.
  expect(kept).toBeGreaterThan(shown.length);
});
