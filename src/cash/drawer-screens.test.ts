import { beforeEach, expect, test, vi } from 'vitest';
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
