import { beforeEach, expect, test, vi } from 'vitest';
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

test('who begins a shift learns whose cash lies there besides, or else what was counted last', async () => {
  const { call, context } = store;
  await call.cash.changeCashMode('SHIFT');
  await call.cash.openShift(100_000);
  const owner = context.session.userId;
  const dewi = addStaff(store, 'Dewi', 'CASHIER');
  workAs(store, dewi);
  expect(await call.cash.loadShiftScreen()).toMatchObject({
    countAdvice: 'Ani masih buka shift: uang di lacinya jangan ikut dihitung.',
  });
  workAs(store, owner);
  await call.cash.closeOwnShift(90_000, '');
  workAs(store, dewi);
  expect(await call.cash.loadShiftScreen()).toMatchObject({ countAdvice: 'Terakhir dihitung Rp90.000' });
});
