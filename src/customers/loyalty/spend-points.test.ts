import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import type { RowChange } from '../../core/schema/contract.ts';
import { writeSetting } from '../../core/settings.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addGoods } from '../../testing/test-products.ts';
import { expectRefusals } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { customerCreditBalance } from '../store-credit.ts';
import { addLoyaltyPoints, loyaltyPointsBalance } from './loyalty-points.ts';

let store: TestStore;
let ani: string;
beforeEach(() => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  store = openWorkshop();
  ani = addCustomer(store, 'Ani');
  earn(100);
  writeSetting(store.database, 'loyalty', { enabled: true, redeemValue: 100, minRedeem: 10 });
});

const earn = (points: number) =>
  addLoyaltyPoints(store.context, { customerId: ani, points, kind: 'EARN', refType: 'sale', note: 'INV-1' });

function addReward(change: Partial<RowChange<'loyalty_rewards'>>): void {
  const reward = { id: 'reward', name: 'Hadiah', type: 'MERCHANDISE', points_cost: 40, created_at: '', updated_at: '' };
  insertRow(store.database, 'loyalty_rewards', { ...reward, ...change });
}

test('points become store credit', async () => {
  const { call, database } = store;
  const { id } = await call.customers.redeemPointsToBalance(ani, 50);
  expect([loyaltyPointsBalance(database, ani), customerCreditBalance(database, ani)]).toEqual([50, 5_000]);
  expect(
    database.selectOne("SELECT points, note FROM loyalty_ledger WHERE ref_id = ? AND kind = 'REDEEM'", [id]),
  ).toEqual({
    points: -50,
    note: 'Tukar 50 poin',
  });
  expect(await call.customers.pointsHistory(ani)).toMatchObject({
    total: 50,
    bookings: [
      { kind: 'REDEEM', points: -50, balanceAfter: 50 },
      { kind: 'EARN', points: 100, balanceAfter: 100 },
    ],
  });
});

test('points that are not there, or too few, become nothing', async () => {
  const { call, database } = store;
  let points = 0;
  await expectRefusals(store, () => call.customers.redeemPointsToBalance(ani, points), [
    ['INVALID', 'Jumlah poin tidak valid', () => (points = 9)],
    ['INVALID', 'Minimal penukaran 10 poin', () => (points = 101)],
    [
      'INSUFFICIENT_POINTS',
      'Poin tidak cukup (sisa 100 poin)',
      () => {
        points = 100;
        writeSetting(database, 'loyalty', { enabled: false });
      },
    ],
    [
      'INVALID',
      'Program poin belum diaktifkan',
      () => database.execute("INSERT INTO module_flags (key, enabled, updated_at) VALUES ('loyalty', 0, '')"),
    ],
    ['INVALID', 'Modul loyalitas tidak aktif', () => undefined],
  ]);
});

test('free goods leave the stock, and only as long as there are some', async () => {
  const { call, database } = store;
  database.execute('UPDATE business_profile SET allow_negative_stock = 0');
  const oil = addGoods(store, { name: 'Oli', initialStockMilli: 1_000 });
  addReward({ name: 'Oli gratis', type: 'FREE_PRODUCT', variant_id: oil });
  const { number } = await call.customers.redeemReward(ani, 'reward');
  expect(database.selectOne('SELECT * FROM stock_movements ORDER BY rowid DESC')).toMatchObject({
    type: 'REWARD',
    qty_milli: -1_000,
    balance_after_milli: 0,
    reason: `Hadiah: Oli gratis (${number})`,
  });
  await expectRefusals(store, () => call.customers.redeemReward(ani, 'reward'), [
    ['INSUFFICIENT_STOCK', 'Stok produk hadiah tidak cukup (sisa 0)', () => earn(-30)],
    [
      'INSUFFICIENT_POINTS',
      'Poin tidak cukup (butuh 40, sisa 30)',
      () => database.execute('DELETE FROM loyalty_rewards'),
    ],
    ['NOT_FOUND', 'Hadiah tidak ditemukan', () => undefined],
  ]);
});

test('a voucher and its redemption lead to each other', async () => {
  addReward({ name: 'Diskon servis', type: 'DISCOUNT_VOUCHER', voucher_kind: 'AMOUNT', voucher_value: 20_000 });
  const { voucherCode } = await store.call.customers.redeemReward(ani, 'reward');
  expect(
    store.database.selectOne(
      `SELECT v.code, v.value, v.expires_at, r.points, r.channel FROM reward_redemptions r
       JOIN loyalty_vouchers v ON v.id = r.voucher_id AND v.redemption_id = r.id`,
    ),
  ).toEqual({ code: voucherCode, value: 20_000, expires_at: '2026-04-01T01:00:00.000Z', points: 40, channel: 'DESK' });
});

test('a member sees what is on offer, and what is in the way', async () => {
  addReward({ id: 'a', name: 'Topi', stock: 3 });
  addReward({ id: 'b', name: 'Jaket', points_cost: 900 });
  addReward({ id: 'c', name: 'Payung', active: false });
  expect(await store.call.customers.loadRedeemDialog(ani)).toMatchObject({
    points: 100,
    rewards: [
      { name: 'Topi', unitsLeft: 3, blockedBy: null },
      { name: 'Jaket', unitsLeft: null, blockedBy: 'Poin tidak cukup (butuh 900, sisa 100)' },
    ],
  });
});
