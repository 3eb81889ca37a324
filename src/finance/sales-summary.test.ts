import { beforeEach, expect, test, vi } from 'vitest';
import { customPeriod, periodTimes, selectPeriodPreset } from '../core/periods.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { salesSummary } from './sales-summary.ts';

let store: TestStore;
let oil: string;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
  oil = addGoods(store, { sellPrice: 50_000, initialStockMilli: 100_000 });
});

const today = (outlet?: string) => salesSummary(store.context, periodTimes(selectPeriodPreset('today')), outlet);

test.each([true, false])(
  'tax changes no revenue, and what comes back whole leaves none (in the price: %s)',
  async (taxInclusive) => {
    await store.call.store.saveBusinessProfile({ taxRateBps: 1100, taxInclusive });
    const sale = await sell(store, [[oil, 2000]], { cartDiscount: { type: 'AMOUNT', value: 10_000 } });
    expect(today()).toMatchObject({ netSales: 90_000, totalBilled: taxInclusive ? 90_000 : 99_900 });
    await takeBack(store, sale, { 0: 1000 });
    expect(today().netAfterRefunds).toBe(45_000);
    await takeBack(store, sale, { 0: 1000 });
    expect(today()).toMatchObject({ netAfterRefunds: 0, refundCount: 2, refunds: taxInclusive ? 90_000 : 99_900 });
  },
);

test('what sales brought, with discount, tax, rounding and the cost of the goods', async () => {
  await store.call.store.saveBusinessProfile({ taxRateBps: 1100, taxInclusive: true, roundingUnit: 500 });
  const filter = addGoods(store, { sellPrice: 55_600, costPrice: 30_000, initialStockMilli: 9000 });
  const discount = { cartDiscount: { type: 'AMOUNT', value: 100 } } as const;
  const sale = await sell(store, [[filter, 3000]], discount);
  const free = addGoods(store, { sellPrice: 0 });
  await sell(store, [[free, 1000]]);
  const sold = {
    ...{ grossSales: 166_800, discounts: 100, netSales: 166_700, tax: 16_520, netSalesExTax: 150_180 },
    ...{ rounding: -200, totalBilled: 166_500, transactions: 2, averageBasket: 166_500 },
  };
  const byMethod = [{ method: 'CASH', amount: 166_500, count: 1, transactions: 1 }];
  expect(today()).toMatchObject({ ...sold, cogs: 90_000, grossProfit: 60_180, byMethod });
  // In parts that can't be rounded one by one.
  for (let part = 0; part < 3; part++) await takeBack(store, sale, { 0: 1000 });
  expect(today()).toMatchObject({ ...sold, refunds: 166_500, netAfterRefunds: 0, cogs: 0, grossProfit: 0 });
});

test('a void counts on its own day, and takes the sale out of the day before', async () => {
  const { saleId } = await sell(store, [[oil, 1000]]);
  const yesterday = customPeriod(new Date(), new Date());
  vi.setSystemTime('2026-01-06T01:00:00Z');
  await store.call.sales.voidSale(saleId, 'Salah ketik');
  expect(today()).toMatchObject({ transactions: 0, voidCount: 1, voidTotal: 50_000 });
  expect(salesSummary(store.context, periodTimes(yesterday))).toMatchObject({ transactions: 0, voidCount: 0 });
});

test('gift cards are no sales, whether sold alone or with goods; voids are counted apart', async () => {
  const card = addGoods(store, { sellPrice: 25_000, initialStockMilli: 10_000, sku: 'SYS-GIFTCARD' });
  await sell(store, [[card, 1000]]);
  const mixed = await sell(store, [
    [oil, 1000],
    [card, 1000],
  ]);
  await sell(store, [[oil, 2000]]);
  const mistake = await sell(store, [[oil, 1000]]);
  // On another phone, before that heard of the void.
  await takeBack(store, mistake, { 0: 1000 });
  store.database.execute("UPDATE sales SET status = 'VOIDED', voided_at = at WHERE id = ?", [mistake.saleId]);
  const sold = { transactions: 2, netSales: 150_000, totalBilled: 150_000, averageBasket: 75_000 };
  expect(today()).toMatchObject({ ...sold, voidCount: 1, voidTotal: 50_000, refundCount: 0 });
  // A return counts on its own day.
  vi.setSystemTime('2026-01-06T03:00:00Z');
  await takeBack(store, mixed, { 0: 1000, 1: 1000 });
  const nothingSold = { transactions: 0, netSales: 0, averageBasket: 0 };
  expect(today()).toMatchObject({ ...nothingSold, refundCount: 1, refunds: 50_000, netAfterRefunds: -50_000 });
});

test('who works at one outlet sees its sales alone', async () => {
  const east = addOutlet(store, 'Timur');
  const here = store.database.selectOne<{ id: string }>('SELECT id FROM locations WHERE is_default = 1')?.id;
  await sell(store, [[oil, 1000]]);
  expect([today().transactions, today(here).transactions, today(east).transactions]).toEqual([1, 1, 0]);
  workAs(store, addStaff(store, 'Budi', 'SUPERVISOR', { location_ids_json: JSON.stringify([east]) }));
  expect(today().transactions).toBe(0);
  expect(() => today(here)).toThrow(expect.objectContaining({ code: 'LOCATION_NOT_ALLOWED' }));
});
