import { beforeEach, expect, test } from 'vitest';
import type { SaleLineInput } from '../../catalog/pricing/quote.ts';
import { insertRow, updateWhere } from '../../core/database/rows.ts';
import { writeSetting } from '../../core/settings.ts';
import { addLoyaltyPoints, loyaltyPointsBalance } from '../../customers/loyalty/loyalty-points.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addGoods } from '../../testing/test-products.ts';
import { sell, takeBack } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';

const stamps = { created_at: '', updated_at: '' };

let store: TestStore;
let plug: string;
let oil: string;
let budi: string;
beforeEach(() => {
  store = openWorkshop();
  const { database, context } = store;
  plug = addGoods(store, { name: 'Busi', sellPrice: 15_000 });
  oil = addGoods(store, { name: 'Oli', sellPrice: 15_000 });
  const reward = { type: 'FREE_PRODUCT', variant_id: plug, ...stamps };
  insertRow(database, 'loyalty_rewards', {
    ...reward,
    id: 'pair',
    name: 'Dua busi',
    points_cost: 25,
    qty_milli: 2_000,
  });
  insertRow(database, 'loyalty_rewards', { ...reward, id: 'one', name: 'Busi', points_cost: 20 });
  writeSetting(database, 'loyalty', { enabled: true });
  budi = addCustomer(store, 'Budi', { tier: 'GOLD' });
  addLoyaltyPoints(context, { customerId: budi, points: 100, kind: 'ADJUST', refType: 'import_opening', note: '' });
});

const pair = (change: Partial<SaleLineInput> = {}): SaleLineInput => ({
  key: 'l0',
  variantId: plug,
  qtyMilli: 2_000,
  rewardId: 'pair',
  ...change,
});

const refused: [code: string, message: string, lines: Partial<SaleLineInput>[], customerId?: string | null][] = [
  ['INVALID', 'Pilih member untuk menukar hadiah', [{}], null],
  ['NOT_FOUND', 'Pelanggan tidak ditemukan', [{}], '?'],
  ['NOT_FOUND', 'Hadiah tidak ditemukan', [{ rewardId: '?' }]],
  ['INVALID', 'Baris hadiah "Dua busi" tidak sesuai', [{ variantId: 'oil' }]],
  ...[{ discount: { type: 'AMOUNT', value: 1 } as const }, { uomId: 'dus' }, { modifierOptionIds: ['wax'] }].map(
    (change): (typeof refused)[number] => [
      'INVALID',
      'Baris hadiah "Dua busi" tidak boleh diubah satuan / diskon / tambahan',
      [change],
    ],
  ),
  ['INVALID', 'Jumlah hadiah "Dua busi" harus kelipatan 2', [{ qtyMilli: 3_000 }]],
  ['INSUFFICIENT_POINTS', 'Busi: Poin tidak cukup (butuh 115, sisa 100)', [{ qtyMilli: 6_000 }, { rewardId: 'one' }]],
];
test.each(refused)('refuses a cart with %s "%s"', async (code, message, changes, customerId = budi) => {
  const lines = changes.map((change, index) => pair({ key: `l${index}`, ...change }));
  await expect(store.call.catalog.quoteCart({ lines, customerId })).rejects.toMatchObject({ code, message });
});

test('refuses rewards while the programme rests', async () => {
  writeSetting(store.database, 'loyalty', { enabled: false });
  await expect(store.call.catalog.quoteCart({ lines: [pair()], customerId: budi })).rejects.toMatchObject({
    code: 'INVALID',
    message: 'Program poin tidak aktif — hapus baris hadiah dari keranjang',
  });
});

test('rewards are free in the sale, and give back their own points whichever returns first', async () => {
  const { database } = store;
  // The sale itself takes the member out of the tier for which the reward is.
  updateWhere(database, 'loyalty_rewards', { tier_keys_json: '["GOLD"]' }, "id = 'pair'", []);
  const sale = await sell(store, [], {
    customerId: budi,
    lines: [
      pair({ key: 'l0', rewardId: 'one', qtyMilli: 1_000 }),
      pair({ key: 'l1' }),
      pair({ key: 'l2', qtyMilli: 4_000 }),
      { key: 'l3', variantId: oil, qtyMilli: 1_000 },
    ],
  });
  expect(sale.grandTotal).toBe(15_000);
  expect(database.selectAll('SELECT reward_id, points, qty, qty_milli, channel, note FROM reward_redemptions')).toEqual(
    [
      { reward_id: 'one', points: 20, qty: 1, qty_milli: 1_000, channel: 'POS', note: sale.number },
      { reward_id: 'pair', points: 75, qty: 3, qty_milli: 6_000, channel: 'POS', note: sale.number },
    ],
  );
  expect(database.selectOne('SELECT note FROM sale_items WHERE unit_price = 0')).toEqual({
    note: 'Hadiah tukar poin: Busi',
  });

  const points = [];
  for (const [line, qtyMilli] of [
    [2, 3_000],
    [2, 1_000],
    [0, 1_000],
    [1, 2_000],
  ] as const) {
    await takeBack(store, sale, { [line]: qtyMilli });
    points.push(loyaltyPointsBalance(database, budi));
  }
  // The goods that were paid for stay sold, with their one point.
  expect(points).toEqual([51, 64, 76, 101]);
  expect(database.selectAll('SELECT status FROM reward_redemptions')).toEqual([
    { status: 'RETURNED' },
    { status: 'RETURNED' },
  ]);
});
