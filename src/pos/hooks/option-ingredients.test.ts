import { beforeEach, expect, test } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { addGoods } from '../../testing/test-products.ts';
import { sell } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';

const stamps = { created_at: '', updated_at: '' };

let store: TestStore;
let oil: string;
beforeEach(() => {
  store = openWorkshop();
  addTables(store, 'modifier_groups', 'modifier_options');
  insertRow(store.database, 'modifier_groups', { id: 'g', name: 'Tambahan', ...stamps });
  oil = add('Oli', 5_000);
  addOption('wax', add('Wax', 1_000), 300);
  addOption('foam', add('Foam', 0), 1_000);
  addOption('hot', null, 1_000);
  addOption('dry', oil, 0);
});

const add = (name: string, initialStockMilli: number) =>
  addGoods(store, { name, sellPrice: 50_000, costPrice: 40_000, initialStockMilli });

function addOption(id: string, component_variant_id: string | null, component_qty_milli: number): void {
  const option = { id, group_id: 'g', name: id, component_variant_id, component_qty_milli, ...stamps };
  insertRow(store.database, 'modifier_options', option);
}

const sellWith = (...options: string[][]) =>
  sell(store, [], {
    lines: options.map((modifierOptionIds, index) => ({
      key: `${index}`,
      variantId: oil,
      qtyMilli: 2_000,
      modifierOptionIds,
    })),
  });

test('what an option uses up leaves the stock and makes the line dearer', async () => {
  await sellWith(['wax', 'hot', 'dry']);
  const { database } = store;
  expect(database.selectAll("SELECT qty_milli, unit_cost, reason FROM stock_movements WHERE type = 'SALE'")).toEqual([
    { qty_milli: -2_000, unit_cost: 40_000, reason: null },
    { qty_milli: -600, unit_cost: 40_000, reason: 'Modifier: wax (Oli)' },
  ]);
  expect(
    database.selectOne('SELECT cost_snapshot, cost_total FROM sale_items i JOIN sales s ON s.id = sale_id'),
  ).toEqual({
    cost_snapshot: 52_000,
    cost_total: 104_000,
  });
});

test('a store that sells only what it has counts the ingredients of all lines together', async () => {
  store.database.execute('UPDATE business_profile SET allow_negative_stock = 0');
  await sellWith(['wax']);
  await expect(sellWith(['foam'], ['wax'])).rejects.toMatchObject({
    code: 'INSUFFICIENT_STOCK',
    message: 'Stok bahan tidak cukup: Foam (sisa 0), Wax (sisa 0.4)',
  });
});
