import { beforeEach, expect, test, vi } from 'vitest';
import { customPeriod, type PeriodPreset, selectPeriodPreset } from '../core/periods.ts';
import type { SaleCheckoutRequest } from '../pos/sale-check.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { TransactionSearch } from './transaction-list.ts';
import { transactionDetails } from './transaction-text.ts';

let store: TestStore;
let oil: string;
beforeEach(() => {
  vi.setSystemTime(new Date(2026, 4, 10, 9));
  store = openWorkshop();
  oil = addGoods(store, { name: 'Oli', sellPrice: 50_000 });
});

const salesOf = (preset: PeriodPreset, change?: Partial<TransactionSearch>): TransactionSearch => ({
  period: selectPeriodPreset(preset),
  search: '',
  branch: 'ALL',
  limit: 100,
  ...change,
});

const sellAt = (time: Date, change?: Partial<SaleCheckoutRequest>) => {
  vi.setSystemTime(time);
  return sell(store, [[oil, 2_000]], change);
};

test('a period is listed from the newest sale on, with what the cashier looks for', async () => {
  const { call } = store;
  const budi = addCustomer(store, 'Budi');
  await sellAt(new Date(2026, 4, 8, 23, 59));
  const first = await sellAt(new Date(2026, 4, 9, 0, 0));
  const mixed = await sellAt(new Date(2026, 4, 9, 23, 59, 59, 999), {
    customerId: budi,
    payments: [
      { method: 'CASH', amount: 10_000 },
      { method: 'TRANSFER', amount: 20_000 },
      { method: 'CASH', amount: 70_000 },
    ],
  });
  const voided = await sellAt(new Date(2026, 4, 9, 23, 59, 59, 999));
  await takeBack(store, first, { 0: 500 });
  await call.sales.voidSale(voided.saleId, 'Salah');
  await sellAt(new Date(2026, 4, 10, 0, 0));

  const list = await call.sales.loadTransactions(salesOf('yesterday', { search: ' ' }));
  expect(list.transactions.map(({ number }) => number)).toEqual([voided.number, mixed.number, first.number]);
  expect(list).toMatchObject({ total: 200_000, refundedTotal: 25_000 });
  expect(list.transactions.map(transactionDetails)).toEqual([
    '9 Mei 23:59 · Ani · Tunai · dibatalkan',
    '9 Mei 23:59 · Budi · Tunai + Transfer · perlu cek',
    '9 Mei 00:00 · Ani · Tunai · diretur Rp25.000',
  ]);

  const period = customPeriod(new Date(2026, 4, 8), new Date(2026, 4, 9));
  const page = await call.sales.loadTransactions(salesOf('today', { period, limit: 1 }));
  expect(page).toMatchObject({
    transactions: [{ id: voided.saleId }],
    count: 4,
    total: 300_000,
    refundedTotal: 25_000,
  });

  const found = async (search: string) =>
    (await call.sales.loadTransactions(salesOf('month', { search }))).transactions.map(({ number }) => number);
  expect(await found(' bud ')).toEqual([mixed.number]);
  expect(await found(first.number.slice(-6).toLowerCase())).toEqual([first.number]);
  expect(await found("' OR 1 --")).toEqual([]);
});

test('users see the sales of their outlets, if they may see any', async () => {
  const { call, database } = store;
  const { number, saleId } = await sell(store, [[oil, 1_000]]);
  const here = await sell(store, [[oil, 1_000]]);
  const east = addOutlet(store, 'Cabang Timur');
  database.execute('UPDATE sales SET location_id = ? WHERE id = ?', [east, saleId]);
  const salesAt = async (branch: string | null) =>
    (await call.sales.loadTransactions(salesOf('today', { branch }))).transactions.map((sale) => sale.number);
  expect([await salesAt('ALL'), await salesAt(null), await salesAt(east)]).toEqual([
    [here.number, number],
    [here.number],
    [number],
  ]);
  // With one outlet left there is none to choose, and customers still come back with what the other has sold.
  database.execute('UPDATE locations SET active = 0 WHERE id = ?', [east]);
  expect(await salesAt(null)).toEqual([here.number, number]);
  database.execute('UPDATE locations SET active = 1 WHERE id = ?', [east]);

  workAs(store, addStaff(store, 'Dewi', 'CASHIER', { location_ids_json: JSON.stringify([east]) }));
  expect([await salesAt('ALL'), await salesAt(null)]).toEqual([[number], []]);

  workAs(store, addStaff(store, 'Eko', 'GUDANG'));
  await expect(call.sales.loadTransactions(salesOf('today'))).rejects.toMatchObject({ code: 'FORBIDDEN' });
});
