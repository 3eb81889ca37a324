import * as v from 'valibot';
import { beforeEach, expect, test, vi } from 'vitest';
import { readSetting, writeSetting } from '../core/settings.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-03T14:10:00Z');
  store = openWorkshop();
});

const changes = () => store.database.selectAll("SELECT * FROM audit_logs WHERE action = 'CASH_MODE_CHANGE'");

test('changing to shifts closes the daily drawer and suggests its cash', async () => {
  const { call, database } = store;
  expect(await call.cash.changeCashMode('NO_SHIFT')).toEqual({ result: 'SAME' });
  expect(changes()).toEqual([]);
  takePayment(store, { CASH: 420_000 });
  const drawer = database.selectOne('SELECT id FROM shifts') as { id: string };
  const check = { result: 'OK', closeDayId: drawer.id, suggestedOpening: 420_000 };
  expect(await call.cash.changeCashMode('SHIFT')).toEqual(check);
  expect(database.selectOne('SELECT status, cash_diff FROM shifts')).toEqual({ status: 'CLOSED', cash_diff: 0 });
  expect(changes()).toMatchObject([{ before_json: '{"mode":"NO_SHIFT"}' }]);
  const { changedAt } = readSetting(database, 'cash', v.unknown()) as { changedAt: string };
  expect(readSetting(database, 'cash_device', v.unknown())).toEqual({ seenChange: changedAt });
  expect(await call.cash.loadShiftScreen()).toEqual({ kind: 'NO_OPEN_SHIFT', suggestedOpeningCash: 420_000 });
});

test('nobody is told to find less than nothing in the drawer, where cash was taken out that nobody had noted', async () => {
  const { call } = store;
  const { id } = await payExpense(store, { amount: 50_000 });
  await call.cash.changeCashMode('SHIFT');
  expect(await call.cash.loadShiftScreen()).toMatchObject({ suggestedOpeningCash: null });
  // What is taken back since lies there again.
  await call.finance.voidExpense(id, 'Salah input');
  expect(await call.cash.loadShiftScreen()).toMatchObject({ suggestedOpeningCash: 0 });
});

test('open shifts stand in the way of working without, and the message says whose', async () => {
  const { call, context } = store;
  await call.cash.changeCashMode('SHIFT');
  for (const [name, time, openingCash] of [
    ['Budi', '2026-03-03T14:10:00Z', 80_000],
    ['Cici', '2026-03-05T01:05:00Z', 150_000],
  ] as const) {
    vi.setSystemTime(time);
    workAs(store, addStaff(store, name, 'CASHIER'));
    await call.cash.openShift(openingCash);
  }
  await expect(call.cash.changeCashMode('NO_SHIFT')).rejects.toMatchObject({
    code: 'FORBIDDEN',
    message: 'Hanya Pemilik yang bisa mengganti cara mencatat uang laci.',
  });
  workAs(store, context.session.userId);
  await expect(call.cash.changeCashMode('NO_SHIFT')).rejects.toMatchObject({
    code: 'CASH_MODE_BLOCKED',
    message:
      'Belum bisa ganti ke Tanpa shift. Masih ada shift terbuka: Budi sejak 3 Mar 21:10, uang seharusnya Rp80.000; Cici sejak 08:05, uang seharusnya Rp150.000. Minta Budi dan Cici menutup shift, atau tutup di sini sambil menghitung uangnya.',
  });
  const { openShifts } = await call.cash.loadCashModeScreen();
  for (const { shiftId, expectedCash } of openShifts) await call.cash.closeShiftByOwner(shiftId, expectedCash, '');
  expect(await call.cash.changeCashMode('NO_SHIFT')).toEqual({
    result: 'OK',
    closeDayId: null,
    suggestedOpening: null,
  });
});

test.each(['kos', 'iuran'] as const)('the app for %s has a switch of its own in place of the mode', async (app) => {
  const { call, database } = store;
  Object.assign(database, { contract: { ...database.contract, app } });
  writeSetting(database, app, { word: 'Kas saya' });
  await call.cash.changeCashMode('SHIFT');
  expect(readSetting(database, app, v.unknown())).toEqual({ word: 'Kas saya', autoCash: false });
  expect(readSetting(database, 'cash', v.unknown())).not.toMatchObject({ mode: 'SHIFT' });
  expect(changes()).toMatchObject([{ after_json: '{"mode":"SHIFT","reason":"manual"}' }]);
});
