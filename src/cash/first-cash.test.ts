import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
});
afterEach(() => vi.useRealTimers());

const asks = async () => (await store.call.cash.loadDailyDrawerScreen()).askFirstCash;

test('the app asks once what lay in the first drawer', async () => {
  expect(await asks()).toBe(true);
  takePayment(store, { CASH: 1000 });
  expect(await asks()).toBe(true);
  await store.call.cash.answerFirstCashQuestion(50_000);
  expect(await store.call.cash.loadDailyDrawerScreen()).toMatchObject({
    askFirstCash: false,
    cashInDrawer: 51_000,
    current: { summary: { openingCash: 50_000 } },
  });
});

test('later drawers begin with what the first one left', async () => {
  takePayment(store, { CASH: 1000 });
  vi.setSystemTime('2026-01-06T03:00:00Z');
  expect(await asks()).toBe(false);
  await expect(store.call.cash.answerFirstCashQuestion(50_000)).rejects.toThrow('hanya bisa diisi di laci pertama');
  expect(await store.call.cash.loadDrawerToday()).toMatchObject({ current: null, cashInDrawer: 1000 });
  await store.call.cash.answerFirstCashQuestion(null);
});
