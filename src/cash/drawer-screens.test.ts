import { beforeEach, expect, test, vi } from 'vitest';
import { payExpense } from '../testing/test-expenses.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
});

test('the drawer screen shows today and the days before', async () => {
  const { call } = store;
  expect(await call.cash.loadShiftScreen()).toEqual({ kind: 'DAILY_DRAWER' });
  takePayment(store, { CASH: 1000 });
  vi.setSystemTime('2026-01-06T03:00:00Z');
  expect(await call.cash.loadDailyDrawerScreen()).toMatchObject({
    current: null,
    cashInDrawer: 1000,
    recent: [{ drawerDay: '2026-01-05', shift: { status: 'OPEN' }, lastCountAt: null }],
  });
  takePayment(store, { CASH: 500, TRANSFER: 300 });
  expect(await call.cash.loadDailyDrawerScreen()).toMatchObject({
    current: { drawerDay: '2026-01-06', summary: { openingCash: 1000, completedCount: 1 } },
    cashInDrawer: 1500,
    recent: [{ drawerDay: '2026-01-05', shift: { status: 'CLOSED' } }],
  });

  await call.cash.openShift(200);
  expect(await call.cash.loadShiftScreen()).toMatchObject({ kind: 'OPEN_SHIFT', summary: { openingCash: 200 } });
});

const countAdvice = async () => {
  const page = await store.call.cash.loadShiftScreen();
  return page.kind === 'DAILY_DRAWER' ? page.kind : page.countAdvice;
};

test('who counts for a shift learns whose cash lies there besides, or else what was counted last', async () => {
  const { call, context } = store;
  await call.cash.changeCashMode('SHIFT');
  await call.cash.openShift(100_000);
  expect(await countAdvice()).toBeUndefined();
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));
  const ofOwner = 'Ani masih buka shift: uang di lacinya jangan ikut dihitung.';
  expect(await countAdvice()).toBe(ofOwner);
  await call.cash.openShift(50_000);
  expect(await countAdvice()).toBe(ofOwner);
  await call.cash.closeOwnShift(50_000, '');
  workAs(store, context.session.userId);
  vi.setSystemTime('2026-01-05T04:00:00Z');
  await call.cash.closeOwnShift(90_000, '');
  expect(await countAdvice()).toBe('Terakhir dihitung Rp90.000');
});

test('before a shift, the cash that the owner has moved since the last count is no surprise', async () => {
  const { call } = store;
  await call.cash.changeCashMode('SHIFT');
  const at = (hour: number) => vi.setSystemTime(new Date(Date.UTC(2026, 0, 5, hour)));
  await call.cash.openShift(500_000);
  const inShift = await payExpense(store, { amount: 30_000 });
  at(5);
  await call.cash.closeOwnShift(470_000, '');
  await call.finance.depositToCompanyCash(120_000, '');
  expect(await countAdvice()).toBe('Seharusnya ada Rp350.000');
  await call.finance.voidExpense(inShift.id, 'Salah input');
  expect(await countAdvice()).toBe('Seharusnya ada Rp380.000');

  const before = await payExpense(store, { amount: 10_000 });
  at(7);
  await call.cash.openShift(370_000);
  at(9);
  await call.cash.closeOwnShift(370_000, '');
  // Both were over before anybody counted.
  await payExpense(store, { amount: 20_000, at: '2026-01-05T06:00:00.000Z' });
  await call.finance.voidExpense(before.id, 'Salah input');
  expect(await countAdvice()).toBe('Terakhir dihitung Rp370.000');
  await call.finance.depositToCompanyCash(400_000, '');
  expect(await countAdvice()).toBeUndefined();
});
