import { beforeEach, expect, test, vi } from 'vitest';
import { findRow } from '../core/database/rows.ts';
import type { Row } from '../core/schema/contract.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { payBack, takeDebtPayment, takePayment } from '../testing/test-takings.ts';
import { requireOpenShift } from './booking-shift.ts';
import { expectedCashInDrawer, type ShiftSummary } from './drawer-figures.ts';
import { summarizeShift } from './shift-summary.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
});

const summaryOf = (shiftId: string): ShiftSummary =>
  summarizeShift(store.database, findRow(store.database, 'shifts', shiftId) as Row<'shifts'>);

test('a shift in figures', async () => {
  takeDebtPayment(store, 1);
  vi.setSystemTime('2026-01-05T04:00:00Z');
  const { id } = await store.call.cash.openShift(100_000);
  const sale = takePayment(store, { CASH: 50_000 }, { change_amount: 8000, discount_total: 500 });
  takePayment(store, { CASH: 10_000, TRANSFER: 90_000 }, { due_amount: 30_000 });
  // That was paid in the meantime: what was sold still has to add up.
  store.database.execute('UPDATE sales SET due_amount = 0');
  takePayment(store, { CASH: 7600 }, { status: 'VOIDED', change_amount: 600 });
  await store.call.cash.recordDrawerCash('IN', 4000, 'Uang kecil');
  await store.call.cash.recordDrawerCash('OUT', 1000, 'Beli lap');
  takeDebtPayment(store, 20_000);
  payBack(store, sale, 'CASH', 10_000, 4000);
  payBack(store, sale, 'TRANSFER', 25_000);
  const figures = {
    openingCash: 100_000,
    cashSales: 52_000,
    receivablePayments: 20_000,
    cashIn: 4000,
    cashOut: 1000,
    cashRefunds: 6000,
    paymentsByMethod: [
      { method: 'TRANSFER', amount: 90_000, sales: 1 },
      { method: 'CASH', amount: 52_000, sales: 2 },
    ],
    completedCount: 2,
    completedTotal: 172_000,
    completedDiscount: 500,
    completedDue: 30_000,
    voidedCount: 1,
    voidedTotal: 7000,
    refundCount: 2,
    refundTotal: 35_000,
    refundedDebt: 4000,
    refundsByMethod: [
      { method: 'TRANSFER', count: 1, total: 25_000 },
      { method: 'CASH', count: 1, total: 6000 },
    ],
  };
  expect(summaryOf(id)).toEqual(figures);

  expect(await store.call.cash.closeOwnShift(169_000, '')).toMatchObject({ expected_cash: 169_000 });
  vi.setSystemTime('2026-01-05T05:00:00Z');
  takeDebtPayment(store, 1);
  expect(summaryOf(id)).toEqual(figures);
});

test('what another device sends late moves on through all later drawers', () => {
  const days = ['2026-01-05', '2026-01-06', '2026-01-07'].map((day) => {
    vi.setSystemTime(`${day}T03:00:00Z`);
    const sale = takePayment(store, { CASH: 1000 });
    vi.setSystemTime(`${day}T04:00:00Z`);
    takeDebtPayment(store, 200);
    return { sale, drawer: requireOpenShift(store.context).id };
  });
  const cash = () =>
    days.map(({ drawer }) => {
      const summary = summaryOf(drawer);
      return [summary.openingCash, expectedCashInDrawer(summary)];
    });
  expect(cash()).toEqual([
    [0, 1200],
    [1200, 2400],
    [2400, 3600],
  ]);
  store.database.execute('UPDATE payments SET amount = 6000 WHERE sale_id = ?', [days[0]?.sale as string]);
  expect(cash()).toEqual([
    [0, 6200],
    [6200, 7400],
    [7400, 8600],
  ]);
});
