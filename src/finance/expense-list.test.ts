import { beforeEach, expect, test, vi } from 'vitest';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { selectPeriodPreset } from '../core/periods.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { expenseDetails, expenseTitle } from './expense-text.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
});

const spend = (category: string, amount: number, at = '2026-01-05T02:07:00.000Z', isPrive = false) =>
  payExpense(store, { category, amount, at, isPrive });
const listed = async (branch: string | null = null, limit = 100) => {
  const list = await store.call.finance.loadExpenses({ period: selectPeriodPreset('today'), branch, limit });
  const texts = list.expenses.map(
    (expense) => `${expenseTitle(expense)} | ${expenseDetails(expense, list.outletOfNew !== null)}`,
  );
  return { ...list, texts };
};

test('the totals are those of the whole period, without what was voided', async () => {
  await spend('Kemarin', 1, '2026-01-04T16:59:59.999Z');
  await spend('Air', 1000, '2026-01-04T17:00:00.000Z');
  const wrong = await spend('Listrik', 30_000);
  await spend('Makan', 500, undefined, true);
  await spend('Gaji', 200_000, '2026-01-05T02:08:00.000Z');
  await store.call.finance.voidExpense(wrong.id, 'dobel');
  expect(await listed(null, 3)).toMatchObject({
    total: 201_000,
    priveTotal: 500,
    texts: [
      'Gaji | 05/01 09:08 · Laci Kasir · Ani',
      'Prive · Makan | 05/01 09:07 · Laci Kasir · Ani',
      'Listrik | 05/01 09:07 · Laci Kasir · Ani · dibatalkan',
    ],
  });
});

test('several outlets are told apart, and each user sees the own ones', async () => {
  const { database } = store;
  const here = currentLocationId(database);
  const east = addOutlet(store, 'Timur');
  await spend('Air', 1000);
  manageOutlet(database, east);
  await spend('Gas', 2000);
  manageOutlet(database, here);
  expect(await listed()).toMatchObject({ total: 1000, outletOfNew: null });
  expect(await listed('ALL')).toMatchObject({ total: 3000, outletOfNew: 'Toko Utama' });
  expect(await listed(east)).toMatchObject({ texts: ['Gas | 05/01 09:07 · Timur · Kas outlet Timur · Ani'] });

  workAs(store, addStaff(store, 'Budi', 'CASHIER', { location_ids_json: JSON.stringify([here]) }));
  expect(await listed('ALL')).toMatchObject({ total: 1000 });
  await expect(listed(east)).rejects.toMatchObject({ code: 'LOCATION_NOT_ALLOWED' });
});
