import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { currentLocationId } from '../../core/location.ts';
import { writeSetting } from '../../core/settings.ts';
import { addLoyaltyPoints } from '../../customers/loyalty/loyalty-points.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addGoods, unitId } from '../../testing/test-products.ts';
import { sell, takeBack } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';

const stamps = { created_at: '2026-01-01T00:00:00.000Z', updated_at: '2026-01-01T00:00:00.000Z' };

beforeEach(() => {
  vi.setSystemTime(new Date(2026, 4, 9, 10));
});

/** Sells something to a member with all that can take part in a sale. */
async function sellEverything(store: TestStore) {
  const { database, context } = store;
  addTables(store, 'modifier_groups', 'modifier_options', 'stock_lots', 'sale_item_lots');
  addTables(store, 'laundry_packages', 'laundry_quota_txns');
  const add = (name: string, sellPrice: number, initialStockMilli = 10_000) =>
    addGoods(store, { name, unitId: unitId(store, 'l'), sellPrice, costPrice: 7_333, initialStockMilli });
  const oil = add('Oli', 61_250);
  const additive = add('Aditif', 0);
  const plug = add('Busi', 15_000);
  const wash = add('Cuci 5x', 99_000, 0);

  insertRow(database, 'modifier_groups', { id: 'g', name: 'Tambahan', ...stamps });
  const option = { id: 'additive', group_id: 'g', name: 'Aditif', price_delta: 4_999, ...stamps };
  insertRow(database, 'modifier_options', { ...option, component_variant_id: additive, component_qty_milli: 333 });
  database.execute("UPDATE items SET track_lot = 1 WHERE name = 'Oli'");
  const lot = { variant_id: oil, location_id: currentLocationId(database), lot_number: '', ...stamps };
  insertRow(database, 'stock_lots', { ...lot, id: 'first', expires_at: '2026-05-09', qty_milli: 700 });
  insertRow(database, 'stock_lots', { ...lot, id: 'second', expires_at: '2026-06-01', qty_milli: 9_300 });
  const visits = { id: 'p', name: 'Cuci 5x', quota_milli: 5_000, sale_variant_id: wash, unit: 'sesi', ...stamps };
  insertRow(database, 'laundry_packages', visits);

  const tier = { minSpendYear: 0, multiplierBps: 10_000 };
  const tiers = [
    { key: 'BASIC', name: 'Basic', ...tier },
    { key: 'GOLD', name: 'Gold', ...tier, minSpendYear: 100_000, discountBps: 500 },
  ];
  writeSetting(database, 'loyalty', { enabled: true, earnPerRupiah: 1_000, tiers });
  const reward = { id: 'r', name: 'Busi gratis', type: 'FREE_PRODUCT', points_cost: 50, variant_id: plug, ...stamps };
  insertRow(database, 'loyalty_rewards', { ...reward, qty_milli: 3_000 });
  const voucher = {
    id: 'v',
    code: 'HEMAT',
    source: 'REWARD',
    kind: 'AMOUNT',
    value: 10_001,
    valid_from: '',
    ...stamps,
  };
  insertRow(database, 'loyalty_vouchers', voucher);
  const budi = addCustomer(store, 'Budi', { tier: 'BASIC' });
  addLoyaltyPoints(context, { customerId: budi, points: 60, kind: 'ADJUST', refType: 'import_opening', note: '' });

  const before = standing(store);
  const sale = await sell(store, [], {
    customerId: budi,
    couponCode: 'HEMAT',
    lines: [
      { key: '0', variantId: oil, qtyMilli: 1_500, modifierOptionIds: ['additive'] },
      { key: '1', variantId: plug, qtyMilli: 3_000, rewardId: 'r' },
      { key: '2', variantId: wash, qtyMilli: 2_000 },
    ],
  });
  return { before, sale };
}

/** All that a sale may change and that must be as it was when the sale is undone. */
function standing({ database }: TestStore) {
  const rows = (sql: string) => database.selectAll(sql);
  return {
    stock: rows(
      'SELECT variant_id, on_hand_milli, avg_cost FROM stock_levels WHERE on_hand_milli <> 0 ORDER BY variant_id',
    ),
    lots: rows('SELECT id, qty_milli FROM stock_lots ORDER BY id'),
    member: rows('SELECT points, tier FROM customers'),
    visits: rows('SELECT coalesce(sum(qty_milli), 0) AS left FROM laundry_quota_txns'),
    money: rows(
      "SELECT coalesce(sum(CASE direction WHEN 'IN' THEN amount ELSE -amount END), 0) AS sum FROM account_transactions",
    ),
    voucher: rows('SELECT status, used_sale_id FROM loyalty_vouchers'),
  };
}

test('a sale with all that can take part in it is undone to the last thousandth and rupiah', async () => {
  const store = openWorkshop();
  const { before, sale } = await sellEverything(store);
  const after = standing(store);
  expect(after).toMatchObject({
    stock: [8_500, 9_500, 7_000, -2_000].map((on_hand_milli) => ({ on_hand_milli })),
    lots: [{ qty_milli: 0 }, { qty_milli: 8_500 }],
    member: [{ points: 60 + 287 - 50, tier: 'GOLD' }],
    visits: [{ left: 10_000 }],
    money: [{ sum: 287_373 }],
    voucher: [{ status: 'USED', used_sale_id: sale.saleId }],
  });
  await store.call.sales.voidSale(sale.saleId, 'Salah input');
  expect(standing(store)).toEqual(before);
});

test('the same sale is undone by returns in parts, only the voucher stays used', async () => {
  const store = openWorkshop();
  const { before, sale } = await sellEverything(store);
  const { voucher } = standing(store);
  for (let part = 0; part < 3; part++) await takeBack(store, sale, { 0: 500, 1: 1_000 });
  for (const packages of [500, 1_500]) await takeBack(store, sale, { 2: packages });
  expect(standing(store)).toEqual({ ...before, voucher });
  expect(store.database.selectAll('SELECT status FROM reward_redemptions')).toEqual([{ status: 'RETURNED' }]);
});
