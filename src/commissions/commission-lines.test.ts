import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { finishWork } from '../core/long-work.ts';
import { writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { commissionRule, sellWorkOf } from '../testing/test-commissions.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addStaff } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addTables } from '../testing/test-tables.ts';
import { commissionSaleItems, commissionSums } from './commission-lines.ts';

const [from, to] = ['2026-01-01T17:00:00.000Z', '2026-01-31T16:59:59.999Z'];

let store: TestStore;
let joko: string;
beforeEach(async () => {
  vi.setSystemTime(from);
  store = openWorkshop();
  joko = addStaff(store, 'Joko', 'PETUGAS');
  await store.call.commissions.saveCommissionRule(null, commissionRule());
});

const linesOfJoko = () => commissionSaleItems(store.context, from, to, joko);
const earned = () => linesOfJoko().map(({ itemName, base, commission }) => [itemName, base, commission]);

test('what somebody did counts from the first to the last moment, without returns, voids and the work of others', async () => {
  const { call, context } = store;
  const [tuneUp, wash] = [addService(store, 'Tune up', 100_000), addService(store, 'Cuci', 20_000)];
  await sellWorkOf(store, joko, tuneUp, wash);
  vi.setSystemTime(to);
  const last = await sellWorkOf(store, joko, tuneUp, wash);
  await takeBack(store, last, { 0: 1000 });
  const wrong = await sellWorkOf(store, joko, tuneUp);
  await call.sales.voidSale(wrong.saleId, 'Salah');
  const budi = addStaff(store, 'Budi', 'PETUGAS');
  await sellWorkOf(store, budi, wash);
  await sell(store, [[tuneUp, 1000]]);
  vi.setSystemTime('2026-01-31T17:00:00.000Z');
  await sellWorkOf(store, joko, tuneUp);

  expect(earned()).toEqual([
    ['Tune up', 100_000, 10_000],
    ['Cuci', 20_000, 2000],
    ['Tune up', 0, 0],
    ['Cuci', 20_000, 2000],
  ]);
  expect(await finishWork(commissionSums(context, from, to))).toEqual(
    new Map([
      [joko, { lineCount: 4, qtyMilli: 3000, baseTotal: 140_000, commissionTotal: 14_000 }],
      [budi, { lineCount: 1, qtyMilli: 1000, baseTotal: 20_000, commissionTotal: 2000 }],
    ]),
  );
});

test('parts earn at the counter, in a vehicle only where the workshop wants it, and by the rule of their category', async () => {
  const categoryId = String(store.database.selectOne('SELECT id FROM categories')?.id);
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000, categoryId });
  const change = addService(store, 'Ganti oli', 10_000);
  const sales = [];
  for (let count = 0; count < 3; count++) sales.push(await sellWorkOf(store, joko, oil, change));
  const [, picked, prepaid] = sales;
  addOrder(store, { sale_id: picked?.saleId });
  addOrder(store, { kind: 'WARRANTY', prepaid_sale_id: prepaid?.saleId });
  expect(linesOfJoko().map(({ commission }) => commission)).toEqual([5000, 1000, 0, 1000, 0, 1000]);
  await store.call.workshop.saveWorkshopSettings({ commissionOnParts: true });
  expect(linesOfJoko().map(({ commission }) => commission)).toEqual([5000, 1000, 5000, 1000, 5000, 1000]);
  const forOils = commissionRule({ scope: 'CATEGORY', targetId: categoryId, value: 2000 });
  await store.call.commissions.saveCommissionRule(null, forOils);
  expect(linesOfJoko().map(({ commission }) => commission)).toEqual([10_000, 1000, 10_000, 1000, 10_000, 1000]);
});

test('work that a mechanic found earns like any other, though it stands in no price list', async () => {
  const order = addOrder(store, { status: 'READY' });
  addOrderLine(store, order, { description: 'Bersihkan injektor', staff_user_id: joko });
  await store.call.serviceOrders.pickUpOrder(order, pickup(50_000));
  expect(linesOfJoko()).toMatchObject([{ commission: 5000 }]);
});

test('a package of visits earns when they are used, by what was paid for them, or else when it is sold', async () => {
  const { database } = store;
  addTables(store, 'laundry_packages', 'laundry_quota_txns');
  const [visits, bath] = [addService(store, 'Paket 5x', 200_000), addService(store, 'Mandi', 60_000)];
  const bought = await sellWorkOf(store, joko, visits);
  const used = await sellWorkOf(store, joko, bath);
  database.execute('UPDATE sale_items SET total = 150000 WHERE sale_id = ?', [bought.saleId]);
  database.execute("UPDATE sale_items SET total = 0, promotion_id = 'package:five' WHERE sale_id = ?", [used.saleId]);
  const stamps = { created_at: nowIso(), updated_at: nowIso() };
  insertRow(database, 'laundry_packages', {
    ...stamps,
    id: 'five',
    name: '5x',
    unit: 'sesi',
    quota_milli: 5000,
    sale_variant_id: visits,
  });
  const entry = { ...stamps, customer_id: 'x', package_id: 'five', at: nowIso(), ref_type: 'sale' };
  database.execute('PRAGMA foreign_keys = OFF');
  insertRow(database, 'laundry_quota_txns', {
    ...entry,
    id: 'grant',
    kind: 'GRANT',
    qty_milli: 5000,
    ref_id: bought.saleId,
  });
  expect(earned()).toEqual([
    ['Paket 5x', 0, 0],
    ['Mandi', 40_000, 4000],
  ]);
  insertRow(database, 'laundry_quota_txns', {
    ...entry,
    id: 'use',
    kind: 'USE',
    qty_milli: -1000,
    grant_id: 'grant',
    ref_id: used.saleId,
  });
  expect(earned()).toEqual([
    ['Paket 5x', 0, 0],
    ['Mandi', 30_000, 3000],
  ]);
  writeSetting(database, 'care', { packageCommission: 'SALE' });
  expect(earned()).toEqual([
    ['Paket 5x', 150_000, 15_000],
    ['Mandi', 0, 0],
  ]);
});
