import { beforeEach, expect, test } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import type { Row } from '../core/schema/contract.ts';
import { setSyncFlag } from '../core/sync-settings.ts';
import { addProduct, goods } from '../testing/test-products.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { movingAverageCost } from './average-cost.ts';
import { qtyMilliPlainText, recordStockMovement, type StockMovementRequest, stockLevelRow } from './ledger.ts';
import { parseStockLineCosts, sumComponentCost } from './package-costs.ts';

let store: TestStore;
let shop: string;
let branch: string;
let oil: string;

beforeEach(() => {
  store = openWorkshop();
  shop = store.database.selectOne<{ id: string }>('SELECT id FROM locations')?.id as string;
  branch = addOutlet(store, 'Cabang');
  oil = addProduct(store, goods({ name: 'Oli', costPrice: 5000 })).variantIds[0] as string;
});

const move = (qtyMilli: number, change: Partial<StockMovementRequest> = {}) =>
  recordStockMovement(store.database, { variantId: oil, locationId: shop, type: 'ADJUST', qtyMilli, ...change });
const lastMovement = () =>
  store.database.selectOne<Row<'stock_movements'>>('SELECT * FROM stock_movements ORDER BY id DESC LIMIT 1');
const costOf = (variantId: string) =>
  store.database.selectOne<{ cost: number }>('SELECT cost_price AS cost FROM item_variants WHERE id = ?', [variantId])
    ?.cost;

test.each([
  ['the price of what comes in counts by its share', [3000, 10_000, 1000, 10_001], 10_000],
  ['half a rupiah goes up', [1000, 100, 1000, 101], 101],
  ['nothing on hand: the new price alone', [0, 5000, 1000, 7000], 7000],
  ['less than nothing on hand: the new price alone', [-2000, 5000, 1000, 7000], 7000],
  ['a little less than nothing, too', [-1, 5000, 1000, 7000], 7000],
  ['nothing comes in', [1000, 5000, 0, 7000], 5000],
  ['nothing on hand, and nothing comes in: what somebody says', [0, 5000, 0, 7000], 7000],
  ['nobody has said what it costs', [1000, 5000, 1000, 0], 5000],
  ['half a rupiah of a fortune', [22_449_001, 506_463_253, 22_449_001, 506_463_254], 506_463_254],
] as const)('average cost, here and where it is pulled: %s', (_, [onHand, average, incoming, cost], expected) => {
  expect(movingAverageCost(onHand, average, incoming, cost)).toBe(expected);

  const { database } = store;
  move(0);
  database.execute('UPDATE stock_levels SET on_hand_milli = ?, avg_cost = ?', [onHand, average]);
  setSyncFlag(database, 'applying', '1');
  const pulled = { ...(lastMovement() as Row<'stock_movements'>), id: 'pulled', qty_milli: incoming, unit_cost: cost };
  insertRow(database, 'stock_movements', pulled);
  expect(stockLevelRow(database, oil, shop)?.avg_cost).toBe(expected);
});

test('who counts learns nothing of what goods cost, also when a delivery of before comes later', () => {
  const at = (hour: number) => `2026-03-02T0${hour}:00:00.000Z`;
  move(2000, { unitCost: 7000, at: at(1) });
  move(4000, { type: 'OPNAME', balanceMilli: 6000, at: at(3) });
  expect(move(2000, { unitCost: 9000, at: at(2) })).toEqual({ avgCost: 8000, onHandMilli: 6000 });
});

test('stock that comes in at a price moves the average, everything else goes at it', () => {
  expect(move(2000, { unitCost: 7000 })).toEqual({ avgCost: 7000, onHandMilli: 2000 });
  expect(move(2000, { unitCost: 8000 })).toEqual({ avgCost: 7500, onHandMilli: 4000 });
  expect(move(1000)).toEqual({ avgCost: 7500, onHandMilli: 5000 });
  expect(lastMovement()).toMatchObject({ unit_cost: 7500, balance_after_milli: 5000 });
  expect(move(-7000, { type: 'SALE', unitCost: 7000 })).toEqual({ avgCost: 7500, onHandMilli: -2000 });
  expect(lastMovement()).toMatchObject({ unit_cost: 7000, qty_milli: -7000 });
  expect(move(5000, { unitCost: 9000 })).toEqual({ avgCost: 9000, onHandMilli: 3000 });
});

test('each outlet has its own average, and the cost price follows the outlet that moved last', () => {
  const kit = addProduct(
    store,
    goods({ itemType: 'COMPOSITE', components: [{ componentVariantId: oil, qtyMilli: 1500 }] }),
  ).variantIds[0] as string;
  expect(costOf(kit)).toBe(7500);

  move(1000, { unitCost: 6000 });
  expect(move(1000, { locationId: branch })).toMatchObject({ avgCost: 6000 });
  move(1000, { locationId: branch, unitCost: 8000, at: '2026-03-01T00:00:00.000Z' });
  expect([costOf(oil), costOf(kit)]).toEqual([7000, 10_500]);
  move(-1000, { type: 'SALE' });
  expect([costOf(oil), costOf(kit)]).toEqual([6000, 9000]);
});

test('an average of 0 is an average', () => {
  store.database.execute('UPDATE item_variants SET cost_price = 0');
  move(1000, { unitCost: 0 });
  store.database.execute('UPDATE item_variants SET cost_price = 5000');
  expect(move(-1000)).toEqual({ avgCost: 0, onHandMilli: 0 });
});

test('the parts of a package are rounded together', () => {
  const lines = [
    { variantId: 'a', qtyMilli: 1500, unitCost: 1001 },
    { variantId: 'b', qtyMilli: 333, unitCost: 3 },
  ];
  expect(sumComponentCost(lines)).toBe(1502);
});

test.each([
  ['[{"variantId":"a","qtyMilli":1500},7]', [{ variantId: 'a', qtyMilli: 1500, unitCost: 0 }]],
  ['[{"variantId":"a","qtyMilli":1.9,"unitCost":2.9}]', [{ variantId: 'a', qtyMilli: 1, unitCost: 2 }]],
  ['[{"variantId":"a","qtyMilli":1},{"qtyMilli":1}]', []],
  ['[{"variantId":"a","qtyMilli":1,"unitCost":"2"}]', []],
  ['{"variantId":"a","qtyMilli":1}', []],
  ['no list', []],
  [null, []],
])('the stored parts %s', (json, expected) => {
  expect(parseStockLineCosts(json)).toEqual(expected);
});

test.each([
  [2000, '2'],
  [1500, '1.5'],
  [1, '0.001'],
  [-1500, '-1.5'],
])('%i thousandths in a message', (qtyMilli, text) => {
  expect(qtyMilliPlainText(qtyMilli)).toBe(text);
});
