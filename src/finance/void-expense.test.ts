import { beforeEach, expect, test, vi } from 'vitest';
import { accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { insertRow } from '../core/database/rows.ts';
import { clearManagedOutlet, manageOutlet } from '../core/location.ts';
import { nowIso } from '../core/time.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addTables } from '../testing/test-tables.ts';

let store: TestStore;
beforeEach(async () => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
  await store.call.cash.recordDrawerCash('IN', 50_000, 'Modal');
});

const cashInDrawer = async () => (await store.call.cash.loadDrawerToday()).cashInDrawer;
const noteOf = (id: string) => store.database.selectOne('SELECT note FROM expenses WHERE id = ?', [id]);

test('an expense is voided once, with a reason that stays to be read', async () => {
  const { call, database } = store;
  const [plain, noted] = [await payExpense(store), await payExpense(store, { note: 'galon' })];
  await expect(call.finance.voidExpense(plain.id, '  ')).rejects.toThrow('Alasan pembatalan wajib diisi');
  await call.finance.voidExpense(plain.id, ' dobel ');
  await call.finance.voidExpense(noted.id, 'dobel');
  expect([noteOf(plain.id), noteOf(noted.id)]).toEqual([
    { note: 'Dibatalkan: dobel' },
    { note: 'galon — Dibatalkan: dobel' },
  ]);
  expect(await cashInDrawer()).toBe(50_000);
  expect(
    database.selectOne("SELECT direction, note FROM account_transactions WHERE ref_type = 'expense_void'"),
  ).toEqual({ direction: 'IN', note: `Batal ${plain.number}: dobel` });
  await expect(call.finance.voidExpense(plain.id, 'dobel')).rejects.toThrow('Pengeluaran sudah dibatalkan');
  await expect(call.finance.voidExpense('?', 'dobel')).rejects.toThrow('Pengeluaran tidak ditemukan');
});

test("the money of yesterday's drawer and of a counted shift comes into today's drawer", async () => {
  const { call } = store;
  const fromDrawer = await payExpense(store);
  await call.cash.openShift(30_000);
  const fromShift = await payExpense(store);
  await call.cash.closeOwnShift(10_000, '');
  vi.setSystemTime('2026-01-06T03:00:00Z');
  const before = await cashInDrawer();
  await call.finance.voidExpense(fromShift.id, 'dobel');
  expect(await cashInDrawer()).toBe(before + 20_000);
  await call.finance.voidExpense(fromDrawer.id, 'dobel');
  expect(await cashInDrawer()).toBe(before + 40_000);
});

test('an expense that is voided from another outlet comes back where it was paid', async () => {
  const { call, database } = store;
  const { id } = await payExpense(store);
  const booked = "SELECT DISTINCT location_id FROM account_transactions WHERE ref_type IN ('expense', 'expense_void')";
  const paidAt = database.selectAll(booked);
  manageOutlet(database, addOutlet(store, 'Dago'));
  await call.finance.voidExpense(id, 'dobel');
  expect(await cashInDrawer()).toBe(0);
  clearManagedOutlet(database);
  expect([await cashInDrawer(), database.selectAll(booked)]).toEqual([50_000, paidAt]);
});

test('a commission that the expense paid is due again, with the tips that went along', async () => {
  const { call, database, context } = store;
  addTables(store, 'sale_tips');
  const { id: expenseId } = await payExpense(store);
  const [at, { userId }] = [nowIso(), context.session];
  const stamps = { created_at: at, updated_at: at };
  insertRow(database, 'commission_payouts', {
    id: 'payout',
    number: 'KMS-1',
    staff_user_id: userId,
    period_from: at,
    period_to: at,
    paid_at: at,
    expense_id: expenseId,
    ...stamps,
  });
  for (const [id, method] of [
    ['tip', 'CASH'],
    ['returned', 'RETURN'],
  ] as const) {
    const tip = { id, method, sale_id: 'sale', staff_user_id: userId, amount: 1000, at, payout_id: 'payout' };
    insertRow(database, 'sale_tips', { ...tip, ...stamps });
  }
  const accountId = accountForPaymentMethod(database, 'CASH');
  const handedOver = { direction: 'OUT', amount: 1000, category: 'OTHER_OUT', note: 'KMS-1 · Tip · Ani' };
  insertRow(database, 'account_transactions', {
    ...{ id: 'tips', account_id: accountId, ref_type: 'tip_payout', ref_id: 'payout', at, created_at: at },
    ...handedOver,
  });

  await call.finance.voidExpense(expenseId, 'salah orang');
  expect(database.selectOne('SELECT voided_at, void_reason FROM commission_payouts')).toEqual({
    voided_at: at,
    void_reason: 'salah orang',
  });
  expect(database.selectAll('SELECT payout_id, voided_at, version FROM sale_tips ORDER BY rowid')).toEqual([
    { payout_id: null, voided_at: null, version: 2 },
    { payout_id: 'payout', voided_at: at, version: 2 },
  ]);
  expect(
    database.selectOne("SELECT direction, category, note FROM account_transactions WHERE ref_type = 'tip_payout_void'"),
  ).toEqual({ direction: 'IN', category: 'OTHER_IN', note: 'Batal serah tip · KMS-1 · Tip · Ani' });
});

test('what corrects an expense takes its money out of the drawer, though that was counted since it was paid', async () => {
  const { call } = store;
  const at = nowIso();
  const wrong = await payExpense(store, { amount: 20_000, category: 'Air' });
  vi.setSystemTime('2026-01-05T13:00:00Z');
  await call.cash.countDailyDrawer(30_000, '');
  vi.setSystemTime('2026-01-05T14:00:00Z');
  await call.finance.voidExpense(wrong.id, 'salah kategori');
  await payExpense(store, { amount: 20_000, category: 'Listrik', at });
  expect(await cashInDrawer()).toBe(30_000);
  // What was only forgotten hadn't been missing.
  await payExpense(store, { amount: 20_000, category: 'Parkir', at });
  expect(await cashInDrawer()).toBe(30_000);
});

test('the same after the last shift: its count stays as it was', async () => {
  const { call, database } = store;
  await call.cash.openShift(50_000);
  const at = nowIso();
  const wrong = await payExpense(store, { category: 'Air', at });
  vi.setSystemTime('2026-01-05T13:00:00Z');
  await call.cash.closeOwnShift(30_000, '');
  await call.cash.changeCashMode('SHIFT');
  vi.setSystemTime('2026-01-05T14:00:00Z');
  await call.finance.voidExpense(wrong.id, 'salah kategori');
  await payExpense(store, { category: 'Listrik', at });
  expect(database.selectOne("SELECT amount FROM account_transactions WHERE ref_type = 'shift_close'")).toBeNull();
});
