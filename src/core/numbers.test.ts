/*
 * Checks how document numbers are built and counted, through the exported function and a real
 * store. Each test starts with a new workshop store and asks for numbers at one fixed moment, so
 * the expected texts hold whatever today's date is. Counters live in the store's database, so
 * within a test every call to `next` changes what later calls return.
 */
import { beforeEach, expect, test } from 'vitest';
import { openFreshDevice, openWorkshop, type TestStore } from '../testing/test-store.ts';
import { runInTransaction } from './database/transaction.ts';
import { nextDocumentNumber } from './numbers.ts';
import { updateSyncSettings } from './sync-settings.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const lateEvening = new Date('2026-10-19T23:59:00+07:00');
const next = (prefix: string, group?: string, at = lateEvening) =>
  nextDocumentNumber(store.database, prefix, { at, group });
const setBranchCode = (code: string) => store.database.execute('UPDATE locations SET code = ?', [code]);

test('numbers count up within the local day, each prefix for itself', () => {
  // Without an outlet code the group is ignored: "INV" opens no series of its own, and the second
  // RFD becomes 0002.
  expect([next('RFD'), next('RFD', 'INV'), next('EXP')]).toEqual([
    'RFD-20261019-0001',
    'RFD-20261019-0002',
    'EXP-20261019-0001',
  ]);
  // In UTC this is still 17:00 on 19 October, so the 20 proves that the local day decides.
  expect(next('RFD', undefined, new Date('2026-10-20T00:00:00+07:00'))).toBe('RFD-20261020-0001');
});

test('a synced device shows its code and counts apart', () => {
  next('RFD');
  updateSyncSettings(store.database, { enabled: true, deviceCode: 'H2' });
  expect(next('RFD')).toBe('RFD-H2-20261019-0001');
});

test('where an outlet has a code it replaces the prefix, and all work orders share one series', () => {
  setBranchCode('cmh ');
  // With a code, the group and not the visible prefix chooses the counter. WO and LDR share one,
  // RFD has its own, and TK counts with INV, so equal numbers can stand on documents of different
  // series.
  expect([next('WO'), next('LDR'), next('RFD'), next('TK', 'INV'), next('INV')]).toEqual([
    'CMH-20261019-0001',
    'CMH-20261019-0002',
    'CMH-20261019-0001',
    'CMH-20261019-0001',
    'CMH-20261019-0002',
  ]);
  // Blanks trim to nothing, which counts as no code. The prefix returns with a separate counter
  // key, hence 0001.
  setBranchCode('  ');
  expect(next('WO')).toBe('WO-20261019-0001');
});

test('a document that fails gives its number back', () => {
  expect(() =>
    runInTransaction(store.database, () => {
      next('RFD');
      throw new Error('no paper');
    }),
  ).toThrow('no paper');
  expect(next('RFD')).toBe('RFD-20261019-0001');
});

test('a counter that fell behind its documents catches up with them', () => {
  const insertExpense = `INSERT INTO expenses (id, number, at, category, account_id, created_at, updated_at)
    SELECT ?, ?, '', 'LAINNYA', id, '', '' FROM cash_accounts LIMIT 1`;
  for (const number of [next('EXP'), next('EXP')]) store.database.execute(insertExpense, [number, number]);
  // Counting restarts at 1, but 0001 and 0002 are found in the expenses, so the loop goes on to 3.
  store.database.execute('DELETE FROM counters');
  expect(next('EXP')).toBe('EXP-20261019-0003');
});

test('a busy day runs past four digits', () => {
  next('SFT');
  store.database.execute('UPDATE counters SET value = 9999');
  expect(next('SFT')).toBe('SFT-20261019-10000');
});

test('numbers work before there is an outlet', () => {
  store = openFreshDevice();
  expect(next('SFT')).toBe('SFT-20261019-0001');
});
