import { expect, test } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { cashRecordingMode, countCardEnabled, dayStartHour, persistDefaultCashMode } from './cash-settings.ts';

test('a store that never chose works as its records show', async () => {
  const { database, call } = openWorkshop();
  const forget = () => database.execute("DELETE FROM settings WHERE key = 'cash'");
  forget();
  expect(cashRecordingMode(database)).toBe('NO_SHIFT');
  await call.cash.recordDrawerCash('IN', 1000, 'Modal');
  forget();
  expect(cashRecordingMode(database)).toBe('NO_SHIFT');
  await call.cash.openShift(0);
  persistDefaultCashMode(database);
  database.execute('DELETE FROM cash_movements; DELETE FROM shifts');
  expect(cashRecordingMode(database)).toBe('SHIFT');
});

test.each([13, -1, '4', null, 4.5])('a stored hour of %o counts as 4', (hour) => {
  const { database } = openWorkshop();
  writeSetting(database, 'cash', { dayStartHour: hour });
  expect(dayStartHour(database)).toBe(4);
});

test('the owner says when the day changes and whether to be reminded', async () => {
  const store = openWorkshop();
  const { database, call } = store;
  await call.cash.saveCashDisplaySettings({ dayStartHour: 0 });
  await call.cash.saveCashDisplaySettings({ countCard: false });
  expect([dayStartHour(database), countCardEnabled(database)]).toEqual([0, false]);
  await expect(call.cash.saveCashDisplaySettings({ dayStartHour: 13 })).rejects.toThrow(
    'Jam ganti hari 00:00 sampai 12:00',
  );
  workAs(store, addStaff(store, 'Budi', 'MANAGER'));
  await expect(call.cash.saveCashDisplaySettings({ countCard: true })).rejects.toThrow('Hanya Pemilik');
});
