import { beforeEach, expect, test, vi } from 'vitest';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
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

test('who counts for a shift learns how much of the cash is whose, or else what was counted last', async () => {
  const { call, context } = store;
  await call.cash.changeCashMode('SHIFT');
  await call.cash.openShift(100_000);
  expect(await countAdvice()).toBeUndefined();
  const dewi = addStaff(store, 'Dewi', 'CASHIER');
  workAs(store, dewi);
  const ofOwner = 'Ani masih buka shift: uangnya Rp100.000 jangan ikut dihitung.';
  expect(await countAdvice()).toBe(ofOwner);
  await call.cash.openShift(50_000);
  expect(await countAdvice()).toBe(ofOwner);
  // Who closes it for her reads the same.
  workAs(store, context.session.userId);
  const { openShifts } = await call.cash.loadCashModeScreen();
  expect(openShifts.find(({ userName }) => userName === 'Dewi')).toMatchObject({ countAdvice: ofOwner });
  workAs(store, dewi);
  await call.cash.closeOwnShift(50_000, '');
  workAs(store, context.session.userId);
  await payExpense(store, { amount: 10_000 });
  expect(await countAdvice()).toBe('Dewi sudah tutup shift: uangnya Rp50.000 jangan ikut dihitung.');
  vi.setSystemTime('2026-01-05T04:00:00Z');
  await call.cash.closeOwnShift(90_000, '');
  expect(await countAdvice()).toBe('Terakhir dihitung Rp140.000');

  // Whatever another outlet's drawer went through since, with shifts and without.
  const here = currentLocationId(store.database);
  manageOutlet(store.database, addOutlet(store, 'Timur'));
  vi.setSystemTime('2026-01-05T05:00:00Z');
  await call.cash.openShift(30_000);
  await call.cash.closeOwnShift(30_000, '');
  await payExpense(store);
  await call.cash.changeCashMode('NO_SHIFT');
  vi.setSystemTime('2026-01-05T06:00:00Z');
  takePayment(store, { CASH: 1000 });
  await call.cash.changeCashMode('SHIFT');
  manageOutlet(store.database, here);
  expect(await countAdvice()).toBe('Terakhir dihitung Rp140.000');
});

test('whoever opens a shift goes on with the cash of those who have closed theirs, and nobody counts it twice', async () => {
  const { call, context } = store;
  await call.cash.changeCashMode('SHIFT');
  const [sari, budi] = [addStaff(store, 'Sari', 'CASHIER'), addStaff(store, 'Budi', 'CASHIER')];
  const at = (hour: number, userId: string) => {
    vi.setSystemTime(new Date(Date.UTC(2026, 0, 5, hour)));
    workAs(store, userId);
  };
  at(4, sari);
  await call.cash.openShift(200_000);
  at(5, budi);
  await call.cash.openShift(100_000);
  at(6, sari);
  await call.cash.closeOwnShift(200_000, '');
  at(7, sari);
  expect(await countAdvice()).toBe('Budi masih buka shift: uangnya Rp100.000 jangan ikut dihitung.');
  await call.cash.openShift(200_000);
  takePayment(store, { CASH: 50_000 });
  at(8, budi);
  expect(await countAdvice()).toBe('Sari masih buka shift: uangnya Rp250.000 jangan ikut dihitung.');
  at(9, sari);
  await call.cash.closeOwnShift(250_000, '');

  // What the owner takes now was in no open shift.
  at(10, context.session.userId);
  const [, outside] = await call.cash.loadDrawersInUse(null);
  await call.finance.depositToCompanyCash(80_000, '', outside?.id);
  at(11, budi);
  expect(await countAdvice()).toBe('Sari sudah tutup shift: uangnya Rp170.000 jangan ikut dihitung.');
  await call.cash.closeOwnShift(100_000, '');
  expect(await countAdvice()).toBe('Seharusnya ada Rp270.000');
  at(12, context.session.userId);
  await call.finance.depositToCompanyCash(70_000, '');
  expect(await countAdvice()).toBe('Seharusnya ada Rp200.000');
  // One of the two may have counted what is the other's.
  expect(await call.cash.openShift(100_000)).toMatchObject({ note: null });
  expect(await countAdvice()).toBeUndefined();
});

test.each([
  ['has counted the other’s too', 2_886_000, 'Rp2.468.000', 1_318_000, 'Rp3.786.000'],
  ['leaves it to the other to count both', 2_468_000, 'Rp2.468.000', 3_786_000, 'Rp3.786.000'],
  ['has counted all that lay there, as the other does', 2_886_000, 'Rp2.468.000', 3_786_000, 'Rp3.786.000'],
  ['has found some more of her own', 2_568_000, 'Rp2.568.000', 1_318_000, 'Rp3.886.000'],
])('the cash of two is told once, though the first %s', async (_, ofSari, left, ofBudi, total) => {
  const { call } = store;
  await call.cash.changeCashMode('SHIFT');
  const [sari, budi] = [addStaff(store, 'Sari', 'CASHIER'), addStaff(store, 'Budi', 'CASHIER')];
  workAs(store, sari);
  await call.cash.openShift(2_468_000);
  workAs(store, budi);
  await call.cash.openShift(0);
  takePayment(store, { CASH: 418_000 });
  vi.setSystemTime('2026-01-05T08:00:00Z');
  workAs(store, sari);
  await call.cash.closeOwnShift(ofSari, '');
  vi.setSystemTime('2026-01-05T14:00:00Z');
  workAs(store, budi);
  takePayment(store, { CASH: 900_000 });
  expect(await countAdvice()).toBe(`Sari sudah tutup shift: uangnya ${left} jangan ikut dihitung.`);
  await call.cash.closeOwnShift(ofBudi, '');
  expect(await countAdvice()).toBe(`Terakhir dihitung ${total}`);
});

test('what is gone since the last shift was counted stands on the next one, above what its cashier notes', async () => {
  const { call } = store;
  await call.cash.changeCashMode('SHIFT');
  await call.cash.openShift(500_000);
  await call.cash.closeOwnShift(500_000, '');
  await call.finance.depositToCompanyCash(90_000, '');
  vi.setSystemTime('2026-01-05T05:00:00Z');
  await call.cash.openShift(400_000);
  expect(await call.cash.closeOwnShift(400_000, 'Hujan, sepi')).toMatchObject({
    note: 'Modal awal Rp400.000, seharusnya Rp410.000\nHujan, sepi',
  });
  // Few count to the last coin.
  expect(await call.cash.openShift(390_001)).toMatchObject({ note: null });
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
