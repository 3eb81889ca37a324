import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { currentLocationId } from '../../core/location.ts';
import { addGoods, unitId } from '../../testing/test-products.ts';
import { sell, takeBack } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';

let store: TestStore;
let feed: string;
beforeEach(() => {
  // Past midnight here, and still the day before in UTC.
  vi.setSystemTime(new Date(2026, 4, 9, 1));
  store = openWorkshop();
  const { database } = store;
  addTables(store, 'stock_lots', 'sale_item_lots');
  feed = addGoods(store, { name: 'Pakan', unitId: unitId(store, 'kg'), sellPrice: 10_000 });
  database.execute('UPDATE items SET track_lot = 1');
  const lots: [string, string | null, number][] = [
    ['none', null, 1_000],
    ['june', '2026-06-01', 400],
    ['today', '2026-05-09', 300],
    ['yesterday', '2026-05-08', 500],
  ];
  const lot = { variant_id: feed, location_id: currentLocationId(database), lot_number: '' };
  for (const [id, expires_at, qty_milli] of lots) {
    insertRow(database, 'stock_lots', { ...lot, id, expires_at, qty_milli, created_at: '', updated_at: '' });
  }
});

const lots = () =>
  Object.fromEntries(
    store.database
      .selectAll<{ id: string; left: number }>('SELECT id, qty_milli AS left FROM stock_lots')
      .map(({ id, left }) => [id, left]),
  );

test('goods leave the lot that expires first, and what no lot covers is noted', async () => {
  await sell(store, [[feed, 500]]);
  expect(lots()).toEqual({ none: 1_000, june: 200, today: 0, yesterday: 500 });
  const { itemIds } = await sell(store, [[feed, 1_700]]);
  expect(lots()).toEqual({ none: 0, june: 0, today: 0, yesterday: 500 });
  expect(
    store.database.selectAll("SELECT entity_id, after_json, note FROM audit_logs WHERE action = 'LOT_SHORTAGE'"),
  ).toEqual([
    {
      entity_id: itemIds[0],
      after_json: JSON.stringify({ variantId: feed, unallocatedMilli: 500 }),
      note: 'Pakan: 0.5 tidak tercakup lot',
    },
  ]);
});

test('returned goods go back to their lots, broken ones to none', async () => {
  const sale = await sell(store, [[feed, 600]]);
  await takeBack(store, sale, { 0: 100 }, { restock: false });
  expect(lots()).toMatchObject({ june: 100, today: 0 });
  await takeBack(store, sale, { 0: 350 });
  expect(lots()).toMatchObject({ june: 150, today: 300 });
});

test.each([
  'UPDATE items SET track_lot = 0',
  "INSERT INTO module_flags(key, enabled, updated_at) VALUES('inventory_advanced', 0, '')",
])('lots rest after %s', async (change) => {
  store.database.execute(change);
  const before = lots();
  await sell(store, [[feed, 500]]);
  expect(lots()).toEqual(before);
});
