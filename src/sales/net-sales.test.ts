import { beforeEach, expect, test, vi } from 'vitest';
import { periodTimes, selectPeriodPreset } from '../core/periods.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { netAfterRefunds } from './net-sales.ts';

let store: TestStore;
let oil: string;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
  oil = addGoods(store, { sellPrice: 50_000, initialStockMilli: 100_000 });
  return () => vi.useRealTimers();
});

const today = () => netAfterRefunds(store.context, periodTimes(selectPeriodPreset('today')));

test.each([true, false])(
  'tax changes no revenue, and what comes back whole leaves none (in the price: %s)',
  async (taxInclusive) => {
    await store.call.store.saveBusinessProfile({ taxRateBps: 1100, taxInclusive });
    const sale = await sell(store, [[oil, 2000]], { cartDiscount: { type: 'AMOUNT', value: 10_000 } });
    expect(today()).toBe(90_000);
    await takeBack(store, sale, { 0: 1000 });
    expect(today()).toBe(45_000);
    await takeBack(store, sale, { 0: 1000 });
    expect(today()).toBe(0);
  },
);

test('a return counts on its own day, a void takes the sale and its returns out, and gift cards never count', async () => {
  const card = addGoods(store, { sellPrice: 25_000, initialStockMilli: 10_000, sku: 'SYS-GIFTCARD' });
  const [sale, mistake] = [
    await sell(store, [
      [oil, 1000],
      [card, 1000],
    ]),
    await sell(store, [[oil, 1000]]),
  ];
  store.database.execute("UPDATE sales SET status = 'VOIDED' WHERE id = ?", [mistake.saleId]);
  expect(today()).toBe(50_000);
  vi.setSystemTime('2026-01-06T03:00:00Z');
  await takeBack(store, sale, { 0: 1000, 1: 1000 });
  expect(today()).toBe(-50_000);
});
