import { beforeEach, expect, test, vi } from 'vitest';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';
import { accountBalance, accountForPaymentMethod } from './cash-accounts.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
});

const asked = async () => (await store.call.cash.loadDailyDrawerScreen()).firstCashToConfirm;
const cashInDrawer = async () => (await store.call.cash.loadDrawerToday()).cashInDrawer;
const accountedCash = () => accountBalance(store.database, accountForPaymentMethod(store.database, 'CASH'));

test('the app asks once what lay in the first drawer', async () => {
  expect(await asked()).toBe(0);
  takePayment(store, { CASH: 1000 });
  expect(await asked()).toBe(0);
  await store.call.cash.answerFirstCashQuestion(50_000);
  expect(await store.call.cash.loadDailyDrawerScreen()).toMatchObject({
    firstCashToConfirm: null,
    cashInDrawer: 51_000,
    current: { summary: { openingCash: 50_000, cashIn: 0 } },
  });
  expect(accountedCash()).toBe(51_000);
});

test('later drawers begin with what the first one left', async () => {
  takePayment(store, { CASH: 1000 });
  vi.setSystemTime('2026-01-06T03:00:00Z');
  expect(await asked()).toBeNull();
  await expect(store.call.cash.answerFirstCashQuestion(50_000)).rejects.toThrow('hanya bisa diisi di laci pertama');
  expect(await store.call.cash.loadDrawerToday()).toMatchObject({ current: null, cashInDrawer: 1000 });
  await store.call.cash.answerFirstCashQuestion(null);
});

test('a count has booked the first cash, so that nobody can tell of it again', async () => {
  await store.call.cash.countDailyDrawer(50_000, '');
  expect(await asked()).toBeNull();
  await expect(store.call.cash.answerFirstCashQuestion(50_000)).rejects.toThrow('Uang laci sudah dihitung');
  expect([await cashInDrawer(), accountedCash()]).toEqual([50_000, 50_000]);
});

test('a first shift brings in only what the account lacks: its change may have come from the bank', async () => {
  const { call, database } = store;
  const [fromAccountId, toAccountId] = ['TRANSFER', 'CASH'].map((method) => accountForPaymentMethod(database, method));
  await call.cash.changeCashMode('SHIFT');
  const change = { fromAccountId: String(fromAccountId), toAccountId: String(toAccountId), amount: 200_000, note: '' };
  await call.finance.transferBetweenAccounts(change);
  await call.cash.openShift(300_000);
  expect(accountedCash()).toBe(300_000);
});

/** Goes from the daily drawer to shifts and back; the last cashier leaves 500,000. */
async function workInShifts(): Promise<void> {
  const { call } = store;
  await call.cash.changeCashMode('SHIFT');
  await call.cash.openShift(70_000);
  takePayment(store, { CASH: 430_000 });
  await call.cash.closeOwnShift(500_000, '');
  await call.cash.changeCashMode('NO_SHIFT');
}

test("after cashiers' shifts the daily drawer goes on with what the last of them counted", async () => {
  const { call } = store;
  takePayment(store, { CASH: 70_000 });
  await workInShifts();
  expect(await cashInDrawer()).toBe(500_000);
  await call.cash.recordDrawerCash('OUT', 20_000, 'Beli lap');
  expect(await asked()).toBe(500_000);
  expect(await call.cash.countDailyDrawer(480_000, '')).toMatchObject({ kind: 'PAS' });
  expect(accountedCash()).toBe(480_000);
  expect(await asked()).toBeNull();
  vi.setSystemTime('2026-01-06T03:00:00Z');
  takePayment(store, { CASH: 1000 });
  expect([await cashInDrawer(), await asked()]).toEqual([481_000, null]);
});

test.each([
  ['is as it was', 500_000, 500_000],
  ['was taken home', 0, 0],
  ['is not counted now', null, 500_000],
])("after cashiers' shifts the app asks once more: the money %s", async (_, answer, cash) => {
  const { call } = store;
  await call.cash.answerFirstCashQuestion(null);
  await workInShifts();
  await call.cash.answerFirstCashQuestion(answer);
  expect(await asked()).toBeNull();
  expect(await cashInDrawer()).toBe(cash);
  expect(accountedCash()).toBe(cash);
  await workInShifts();
  expect(await asked()).toBe(500_000);
});
