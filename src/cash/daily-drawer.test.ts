import { createHash } from 'node:crypto';
import * as v from 'valibot';
import { beforeEach, expect, test, vi } from 'vitest';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import type { Row } from '../core/schema/contract.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { updateSyncSettings } from '../core/sync-settings.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';
import { cashBookingShift, currentCashShift, requireOpenShift } from './booking-shift.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
});

const shifts = () => store.database.selectAll<Row<'shifts'>>('SELECT * FROM shifts ORDER BY rowid');
const bookedOn = () => requireOpenShift(store.context).number;

test('the first money of a store opens its first drawer', () => {
  const { database, context } = store;
  database.execute("DELETE FROM settings WHERE key = 'cash'");
  expect(currentCashShift(context)).toBeNull();
  takePayment(store, { CASH: 20_000 });
  const locationId = currentLocationId(database);
  const digest = createHash('sha256').update(`cash-day|${locationId}|20260105`).digest('hex');
  const [drawer] = shifts();
  expect(drawer).toMatchObject({
    number: 'LACI-20260105',
    status: 'OPEN',
    opening_cash: 0,
    location_id: locationId,
    note: 'Laci harian otomatis',
  });
  expect(drawer?.id.replaceAll('-', '')).toMatch(
    new RegExp(`^${digest.slice(0, 12)}8${digest.slice(13, 16)}[89ab]${digest.slice(17, 32)}$`),
  );
  expect(readSetting(database, 'cash', v.unknown())).toMatchObject({
    mode: 'NO_SHIFT',
    dayStartHour: 4,
    countCard: true,
  });
  expect(currentCashShift(context)).toEqual(drawer);
});

test('a new day closes what is open and goes on with its cash', async () => {
  takePayment(store, { CASH: 20_000 });
  vi.setSystemTime('2026-01-05T20:59:00Z');
  takePayment(store, { CASH: 5000 });
  await store.call.cash.countDailyDrawer(25_000, '');
  vi.setSystemTime('2026-01-05T21:01:00Z');
  expect(currentCashShift(store.context)?.number).toBe('LACI-20260105');
  takePayment(store, { CASH: 1000 });
  vi.setSystemTime('2026-01-09T03:00:00Z');
  takePayment(store, { CASH: 300 });
  expect(shifts()).toMatchObject([
    {
      status: 'CLOSED',
      closed_at: '2026-01-05T21:01:00.000Z',
      expected_cash: 25_000,
      counted_cash: 25_000,
      cash_diff: 0,
      note: 'Laci harian otomatis\nDitutup otomatis, dihitung jam 03:59',
    },
    {
      number: 'LACI-20260106',
      opening_cash: 25_000,
      expected_cash: 26_000,
      note: 'Laci harian otomatis\nDitutup otomatis, uang tidak dihitung',
    },
    { number: 'LACI-20260109', status: 'OPEN', opening_cash: 26_000, expected_cash: null },
  ]);
});

test('a drawer that was closed is followed by another of the same day, also when the outlet got a code since', async () => {
  const reopen = async () => {
    await store.call.cash.changeCashMode('SHIFT');
    await store.call.cash.changeCashMode('NO_SHIFT');
    return bookedOn();
  };
  takePayment(store, { CASH: 20_000 });
  expect(await reopen()).toBe('LACI-20260105-2');
  store.database.execute("UPDATE locations SET code = ' bdg '");
  expect(await reopen()).toBe('LACI-BDG-20260105-3');
  expect(shifts().at(-1)?.opening_cash).toBe(20_000);
});

test('no cash counts twice when the clock or the day change is set back between two drawers', async () => {
  const { call } = store;
  takePayment(store, { CASH: 20_000 });
  await call.cash.changeCashMode('SHIFT');
  await call.cash.changeCashMode('NO_SHIFT');
  vi.setSystemTime('2026-01-03T03:00:00Z');
  takePayment(store, { CASH: 1000 });
  expect(await call.cash.countDailyDrawer(21_000, '')).toMatchObject({ kind: 'PAS' });
  expect(await call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 21_000 });
});

test('outlets keep their drawers apart, also with the same code', () => {
  const { database } = store;
  bookedOn();
  addOutlet(store, 'Dago', { id: 'abcd-1' });
  addOutlet(store, 'Ciwidey', { id: 'abcd-2' });
  manageOutlet(database, 'abcd-1');
  expect(bookedOn()).toBe('LACI-ABCD-20260105');
  manageOutlet(database, 'abcd-2');
  expect(bookedOn()).toBe('LACI-ABCD-20260105-2');
});

test('with shifts a booking needs the own shift, and closes a daily drawer that was left open', async () => {
  const { context, database, call } = store;
  takePayment(store, { CASH: 20_000 });
  writeSetting(database, 'cash', { mode: 'SHIFT' });
  expect(() => requireOpenShift(context)).toThrow('Buka shift terlebih dahulu sebelum melakukan transaksi');
  expect([currentCashShift(context), cashBookingShift(context)]).toEqual([null, null]);
  const { id } = await call.cash.openShift(0);
  expect(shifts()[0]?.status).toBe('OPEN');
  expect(cashBookingShift(context)?.id).toBe(id);
  expect(shifts()[0]).toMatchObject({ status: 'CLOSED', expected_cash: 20_000 });
});

test("an owner's device that watches the store opens no drawer", () => {
  updateSyncSettings(store.database, { enabled: true, role: 'OWNER' });
  expect(() => requireOpenShift(store.context)).toThrow('Perangkat ini diatur sebagai perangkat owner');
  expect(cashBookingShift(store.context)).toBeNull();
  expect(shifts()).toEqual([]);
});
