import { beforeEach, expect, test } from 'vitest';
import { walkInCustomer } from '../../core/config/walk-in-customer.ts';
import { insertRow } from '../../core/database/rows.ts';
import { writeSetting } from '../../core/settings.ts';
import { addCustomerCredit } from '../../customers/store-credit.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addGoods } from '../../testing/test-products.ts';
import { sell, takeBack } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';

let store: TestStore;
let oil: string;
let giftCard: string;
let budi: string;
beforeEach(() => {
  store = openWorkshop();
  oil = addGoods(store, { name: 'Oli', sellPrice: 125_000 });
  giftCard = addGoods(store, { name: 'Gift card', sellPrice: 25_000, sku: 'SYS-GIFTCARD' });
  budi = addCustomer(store, 'Budi');
  const tiers = [
    { key: 'SILVER', name: 'Silver', minSpendYear: 0, multiplierBps: 10_000 },
    { key: 'GOLD', name: 'Gold', minSpendYear: 130_000, multiplierBps: 12_500 },
  ];
  writeSetting(store.database, 'loyalty', { enabled: true, minSpend: 75_000, tiers });
});

const member = () => store.database.selectOne('SELECT points, tier FROM customers');

test('a member earns at the tier to which the sale leads', async () => {
  const { number } = await sell(store, [[oil, 2_000]], { customerId: budi });
  expect(member()).toEqual({ points: 31, tier: 'GOLD' });
  expect(store.database.selectAll('SELECT kind, ref_type, note FROM loyalty_ledger')).toEqual([
    { kind: 'EARN', ref_type: 'sale', note: `${number} · Rp250.000 · Gold ×1.25` },
  ]);
});

test.each([
  { credit: 50_000, points: 7 },
  { credit: 50_001, points: 0 },
])('gift cards and what store credit pays earn nothing: $credit leave $points points', async ({ credit, points }) => {
  addCustomerCredit(store.context, { customerId: budi, amount: credit, kind: 'TOPUP', refType: 'topup', note: '' });
  const sold: [string, number][] = [
    [oil, 1_000],
    [giftCard, 1_000],
  ];
  const payments = [
    { method: 'STORE_CREDIT', amount: credit },
    { method: 'CASH', amount: 150_000 - credit },
  ] as const;
  await sell(store, sold, { customerId: budi, payments });
  expect(member()).toEqual({ points, tier: 'SILVER' });
});

test('a return takes its share of the points, and never leads to a better tier', async () => {
  const sale = await sell(
    store,
    [
      [giftCard, 1_000],
      [oil, 1_000],
    ],
    { customerId: budi },
  );
  expect(member()).toEqual({ points: 12, tier: 'SILVER' });
  await takeBack(store, sale, { 0: 1_000 }, { restock: false });
  expect(member()).toEqual({ points: 10, tier: 'SILVER' });
  await takeBack(store, sale, { 1: 1_000 });
  expect(member()).toEqual({ points: 0, tier: 'SILVER' });
});

test('nobody becomes a member by giving no name', async () => {
  const { database, call } = store;
  const gold = { key: 'GOLD', name: 'Gold', minSpendYear: 0, multiplierBps: 10_000, discountBps: 1_000 };
  writeSetting(database, 'loyalty', { enabled: true, tiers: [gold] });
  const group = { customer_group: 'Bengkel', created_at: '', updated_at: '' };
  insertRow(database, 'price_tiers', { id: 'p', variant_id: oil, price: 1, ...group });
  // As the sales of a year have left it.
  const { id: customerId, name } = walkInCustomer;
  database.execute('DELETE FROM customers');
  addCustomer(store, name, { id: customerId, tier: 'GOLD', ...group });

  const { saleId, grandTotal } = await sell(store, [[oil, 1_000]], { customerId });
  expect(grandTotal).toBe(125_000);
  await call.sales.voidSale(saleId, 'Salah input');
  expect(member()).toEqual({ points: 0, tier: null });
});
