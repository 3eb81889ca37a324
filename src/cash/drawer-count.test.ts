import { beforeEach, expect, test, vi } from 'vitest';
import type { Row } from '../core/schema/contract.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';
import { drawerCountResult, lacksZero } from './count-result.ts';

let store: TestStore;
let cashier: string;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
  cashier = addStaff(store, 'Budi', 'CASHIER');
});

const bookings = () =>
  store.database.selectAll<Row<'account_transactions'>>(
    "SELECT * FROM account_transactions WHERE category GLOB 'OTHER*' ORDER BY rowid",
  );
const audit = (action: string) =>
  store.database.selectAll<Row<'audit_logs'>>('SELECT * FROM audit_logs WHERE action = ?', [action]);

test.each([
  [300_000, 300_000, 0, 'PAS', 'Pas. Uang di laci sama dengan catatan.'],
  [300_000, 250_000, -50_000, 'KURANG', 'Kurang Rp50.000. Selisih dicatat atas nama Ani.'],
  [0, 1500, 1500, 'LEBIH', 'Lebih Rp1.500. Selisih dicatat atas nama Ani.'],
])('expected %i, counted %i', (expected, counted, diff, kind, text) => {
  expect(drawerCountResult(expected, counted, 'Ani')).toEqual({ diff, kind, text });
});

test.each([
  [1_500_000, 150_000, true],
  [1_485_000, 150_000, true],
  [1_500_000, 1_400_000, false],
  [1_500_000, 500_000, false],
  [1_500_000, 0, false],
  [0, 0, false],
  [-50_000, 5000, false],
])('of %i, %i are counted: whether a zero seems to be missing', (expected, counted, answer) => {
  expect(lacksZero(expected, counted)).toBe(answer);
});

test('a daily drawer goes on with the cash that was counted', async () => {
  const { call } = store;
  takePayment(store, { CASH: 40_000 });
  expect(await call.cash.countDailyDrawer(50_000, ' kembalian ')).toMatchObject({ diff: 10_000, kind: 'LEBIH' });
  expect(await call.cash.countDailyDrawer(49_000, '')).toMatchObject({ diff: -1000 });
  expect(await call.cash.countDailyDrawer(49_000, '')).toMatchObject({ diff: 0 });

  const movements = store.database.selectAll<Row<'cash_movements'>>('SELECT * FROM cash_movements ORDER BY rowid');
  expect(movements).toMatchObject([
    { type: 'IN', amount: 10_000, reason: 'Selisih hitung laci (lebih) · kembalian' },
    { type: 'OUT', amount: 1000, reason: 'Selisih hitung laci (kurang)' },
  ]);
  expect(bookings()).toMatchObject([
    {
      direction: 'IN',
      category: 'OTHER_IN',
      amount: 10_000,
      note: 'Selisih hitung laci (lebih) · kembalian LACI-20260105',
      ref_type: 'cash_count',
      ref_id: movements[0]?.id,
    },
    { direction: 'OUT', category: 'OTHER_OUT', amount: 1000 },
  ]);
  expect(audit('CASH_COUNT').map(({ note }) => note)).toEqual(['kembalian', null, null]);
  expect(await call.cash.loadDailyDrawerScreen()).toMatchObject({
    cashInDrawer: 49_000,
    current: {
      shift: { status: 'OPEN' },
      countDiffIn: 10_000,
      countDiffOut: 1000,
      lastCountAt: '2026-01-05T03:00:00.000Z',
    },
  });
});

test('a cashier ends the own shift with a count', async () => {
  const { call } = store;
  workAs(store, cashier);
  const { number, id } = await call.cash.openShift(5000);
  await expect(call.cash.openShift(0)).rejects.toThrow('Anda masih memiliki shift yang terbuka');
  takePayment(store, { CASH: 40_000 });
  await expect(call.cash.closeOwnShift(-1, '')).rejects.toThrow('Uang dihitung tidak boleh negatif');
  expect(await call.cash.closeOwnShift(42_000, ' kurang teliti ')).toMatchObject({
    status: 'CLOSED',
    expected_cash: 45_000,
    counted_cash: 42_000,
    cash_diff: -3000,
    note: 'kurang teliti',
  });
  expect(bookings()).toMatchObject([
    { direction: 'OUT', amount: 3000, note: `Selisih kas ${number} (kurang)`, ref_type: 'shift_close', ref_id: id },
  ]);
  await expect(call.cash.closeOwnShift(0, '')).rejects.toThrow('Tidak ada shift yang terbuka');
});

test('only the owner ends the shift of somebody else, and never a daily drawer', async () => {
  const { call, context } = store;
  takePayment(store, { CASH: 40_000 });
  const daily = store.database.selectOne('SELECT id FROM shifts') as { id: string };
  await expect(call.cash.closeShiftByOwner(daily.id, 0, '')).rejects.toThrow('Laci harian ditutup sendiri');
  workAs(store, cashier);
  const { id } = await call.cash.openShift(5000);
  await expect(call.cash.closeShiftByOwner(id, 5000, '')).rejects.toThrow('Hanya Pemilik yang bisa menutup');
  workAs(store, context.session.userId);
  expect(await call.cash.closeShiftByOwner(id, 5000, ' ')).toMatchObject({
    cash_diff: 0,
    note: 'Ditutup oleh Pemilik Ani',
  });
  expect(bookings()).toEqual([]);
  expect(audit('SHIFT_CLOSE_BY_OWNER')).toHaveLength(1);
  await expect(call.cash.closeShiftByOwner(id, 5000, '')).rejects.toThrow('Shift ini sudah ditutup');
});

test('where cashiers have shifts, there is no daily drawer to count', async () => {
  await store.call.cash.changeCashMode('SHIFT');
  await expect(store.call.cash.countDailyDrawer(0, '')).rejects.toThrow('hanya untuk cara Tanpa shift');
});
