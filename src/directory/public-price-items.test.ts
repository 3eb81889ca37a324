/*
 * Checks which items show a public price, and which ones are suggested for it. Every item made by
 * `add` costs 10_000, so only choice, place, name and sales can decide an order.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { addProduct, goods } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const add = (name: string) => addProduct(store, goods({ name, sellPrice: 10_000 }));
const shown = async () =>
  (await store.call.directory.listPublicCatalogItems()).filter(({ isPublic }) => isPublic).map(({ name }) => name);

test('the owner chooses whose prices are shown, and in which order', async () => {
  const { call, database } = store;
  const ids = Array.from({ length: 25 }, (_, index) => add(`Jasa ${index + 10}`).itemId);
  const [a, b, c] = ids as [string, string, string];
  // Of the 25 offered, `mostPublicPrices` lets through the first 20.
  expect(await call.directory.setPublicPriceItems(ids)).toBe(20);
  expect(await shown()).toHaveLength(20);

  // The repeated c is dropped and its first place counts, so c gets 0 and a gets 1, while the
  // other 18 are hidden.
  expect(await call.directory.setPublicPriceItems([c, a, c])).toBe(2);
  expect(await shown()).toEqual(['Jasa 12', 'Jasa 10']);
  const [first] = await call.directory.listPublicCatalogItems();
  expect(first).toEqual({ id: c, name: 'Jasa 12', unit: null, price: 10_000, isPublic: true });
  // What stays as it was isn't sent to other devices again.
  const version = () => database.selectOne('SELECT version FROM items WHERE id = ?', [c]);
  const before = version();
  await call.directory.setPublicPriceItems([c, b]);
  // c stays at place 0, so the condition of the update skips its row.
  expect([await shown(), version()]).toEqual([['Jasa 12', 'Jasa 11'], before]);

  expect(await call.directory.setPublicPriceItems([])).toBe(0);
  expect(await shown()).toEqual([]);
});

test('what most customers buy is offered first', async () => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  const [oil, plug, wash] = ['Oli', 'Busi', 'Cuci'].map(add) as [
    ReturnType<typeof add>,
    ReturnType<typeof add>,
    ReturnType<typeof add>,
  ];
  const top = () => store.call.directory.topSellingItemIds();
  // Without sales the catalogue order answers, and as none is public yet, the name decides.
  expect(await top()).toEqual([plug.itemId, wash.itemId, oil.itemId]);
  await sell(store, [[String(plug.variantIds[0]), 1000]]);
  vi.setSystemTime('2026-02-05T03:00:00Z');
  await sell(store, [[String(oil.variantIds[0]), 9000]]);
  await sell(store, [[String(wash.variantIds[0]), 1000]]);
  await sell(store, [[String(wash.variantIds[0]), 1000]]);
  // The plug was sold 31 days ago, one too many. Two sales of the wash beat one of oil, whatever
  // the quantity.
  expect(await top()).toEqual([wash.itemId, oil.itemId]);
});
