import { expect, test } from 'vitest';
import { currentLocationId } from '../core/location.ts';
import { pullGoods, randomText } from '../testing/pulled-rows.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { withoutTextIndex } from '../testing/without-text-index.ts';
import { variantTexts } from './catalog-indexes.ts';

test.each([1, 2, 3])('the text index leads to the same goods as a look through all of them (%i)', async (seed) => {
  const { database, call } = openWorkshop();
  const random = seededRandom(seed);
  const outlets = [currentLocationId(database)];
  database.execute('PRAGMA foreign_keys = OFF');
  let found = 0;
  for (let round = 0; round < 200; round++) {
    pullGoods(database, random, outlets);
    // Rows keep their place in the index when the file is written anew, as for a backup.
    if (round === 100) database.execute('VACUUM');
    const text = randomText(random);
    const search = async () => [
      await call.catalog.searchCatalogVariants({ query: text, includeServices: true, limit: 4 }),
      await call.catalog.loadInventoryList({ search: text, lowStockOnly: false, limit: 6 }),
    ];
    const [rows, list] = await search();
    expect([rows, list], text).toEqual(await withoutTextIndex(database, variantTexts, search));
    found += (rows as unknown[]).length;
  }
  expect(found).toBeGreaterThan(50);
});
