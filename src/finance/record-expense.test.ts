import { beforeEach, expect, test, vi } from 'vitest';
import { accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { NewExpense } from './record-expense.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
});

const cashInDrawer = async () => (await store.call.cash.loadDrawerToday()).cashInDrawer;
const rows = (table: string) => store.database.selectAll(`SELECT * FROM ${table} ORDER BY rowid`);

test('a cashier pays with what is in the drawer, down to the last rupiah', async () => {
  const { call } = store;
  await call.cash.recordDrawerCash('IN', 50_000, 'Modal');
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  const at = '2026-01-04T10:00:00.000Z';
  const { number } = await payExpense(store, { category: ' Air ', amount: 50_000, at, payee: ' PDAM ', note: '  ' });
  expect(number).toBe('EXP-20260105-0001');
  expect(await cashInDrawer()).toBe(0);
  const [drawer] = rows('shifts');
  expect(rows('expenses')).toMatchObject([
    { category: 'Air', payee: 'PDAM', note: null, prive: 0, shift_id: drawer?.id, at },
  ]);
  expect(rows('account_transactions').at(-1)).toMatchObject({
    direction: 'OUT',
    category: 'EXPENSE',
    ref_type: 'expense',
    note: `${number} · Air · PDAM`,
  });
  expect(rows('cash_movements').at(-1)).toMatchObject({ type: 'OUT', reason: `${number} · Air` });
});

test('a cashier notes what was paid before the first count, which found more than the books knew', async () => {
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));
  await store.call.cash.countDailyDrawer(500_000, '');
  const at = '2026-01-05T02:00:00.000Z';
  await expect(payExpense(store, { amount: 500_001, at })).rejects.toThrow('Nominal melebihi uang tunai di laci');
  await payExpense(store, { amount: 500_000, at });
  expect(await cashInDrawer()).toBe(500_000);
});

test('a form that is sent twice is one expense', async () => {
  const expense = await payExpense(store, { id: 'once' });
  expect(await payExpense(store, { id: 'once' })).toEqual(expense);
  await expect(payExpense(store, { id: 'once', amount: 1 })).rejects.toThrow(
    `sudah tersimpan sebagai ${expense.number}`,
  );
  expect(rows('expenses')).toHaveLength(1);
});

test('each refusal says what is missing, and leaves no trace', async () => {
  const { call, database, context } = store;
  const bankId = accountForPaymentMethod(database, 'TRANSFER');
  const asked: Partial<NewExpense> = { isPrive: true, category: ' ', amount: 0, accountId: bankId };
  await call.cash.changeCashMode('SHIFT');
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  const change = (part: Partial<NewExpense>) => () => Object.assign(asked, part);
  await expectRefusals(store, () => payExpense(store, asked), [
    ['FORBIDDEN', 'Prive (uang pribadi pemilik) hanya bisa dicatat Pemilik atau Admin', change({ isPrive: false })],
    ['INVALID', 'Kategori wajib diisi', change({ category: 'Air' })],
    ['INVALID', 'Nominal harus lebih dari 0', change({ amount: 2000 })],
    ['FORBIDDEN', 'Kasir hanya bisa mencatat pengeluaran dari kas cabang', change({ accountId: '' })],
    ['NO_OPEN_SHIFT', 'Buka shift terlebih dahulu', () => call.cash.openShift(1999)],
    ['INVALID', 'Nominal melebihi uang tunai di laci', () => workAs(store, context.session.userId)],
  ]);
  database.execute('UPDATE cash_accounts SET active = 0 WHERE id = ?', [bankId]);
  await expect(payExpense(store, { accountId: bankId })).rejects.toThrow('Akun "Rekening Bank" nonaktif');
  await expect(payExpense(store, { accountId: '?' })).rejects.toThrow('Akun kas/bank tidak ditemukan');
});

test.each([
  ['more than the drawer holds by the books', null, 50_001, -1],
  ['from the bank', 'TRANSFER', 1000, 50_000],
])('a manager may pay %s', async (_, method, amount, left) => {
  const { call, database } = store;
  await call.cash.recordDrawerCash('IN', 50_000, 'Modal');
  const accountId = method && accountForPaymentMethod(database, method);
  await payExpense(store, { accountId, amount, isPrive: true });
  expect(await cashInDrawer()).toBe(left);
  expect(rows('expenses')).toMatchObject([{ prive: 1 }]);
});
