import { expect, test } from 'vitest';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { pullGoods } from '../testing/pulled-rows.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { stockTotals } from './stock-totals.ts';

test.each([1, 2, 3])('whatever a sync changes, the totals are those of a new count (%i)', (seed) => {
  const store = openWorkshop();
  const { database } = store;
  const random = seededRandom(seed);
  const outlets = [currentLocationId(database), addOutlet(store, 'Timur')];
  const totals = () =>
    outlets.map((id) => {
      manageOutlet(database, id);
      return stockTotals(database);
    });
  database.execute('PRAGMA foreign_keys = OFF');
  const seen = new Set<string>();
  for (let change = 0; change < 300; change++) {
    pullGoods(database, random, outlets);
    const kept = totals();
    database.execute('DELETE FROM stock_totals');
    expect(kept).toEqual(totals());
    seen.add(JSON.stringify(kept));
  }
  expect(seen.size).toBeGreaterThan(30);
});
