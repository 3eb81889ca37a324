import { expect, test } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addReceivable } from '../../testing/test-debts.ts';
import { addSupplier } from '../../testing/test-purchases.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { debtContactEntries, summarizeDebtEntries } from './debt-summary.ts';

test('who is a customer and a supplier owes the store, and the store owes them', () => {
  const store = openWorkshop();
  const { database } = store;
  const [customer_id, supplier_id] = [addCustomer(store, 'Tono'), addSupplier(store)];
  const owe = (amount: number, due_date: string | null, status = 'OPEN') =>
    addReceivable(store, customer_id, { amount, paid_amount: 1_000, due_date, status });
  owe(11_000, '2026-03-01');
  owe(21_000, '2026-03-09');
  owe(41_000, '2026-03-10');
  owe(81_000, '2026-04-01');
  owe(161_000, null);
  owe(321_000, '2026-01-01', 'CANCELLED');
  const stamps = { at: '2026', created_at: '', updated_at: '' };
  insertRow(database, 'payables', {
    id: 'p',
    number: 'AP-1',
    supplier_id,
    amount: 500_000,
    due_date: '2026-01-01',
    ...stamps,
  });

  const entries = debtContactEntries(database, { customer_id, supplier_id });
  expect(entries.map(({ direction }) => direction)).toEqual([...Array(6).fill('DIA'), 'SAYA']);
  expect(summarizeDebtEntries(entries, '2026-03-10')).toEqual({
    theyOwe: 310_000,
    iOwe: 500_000,
    net: -190_000,
    theirOpenCount: 5,
    myOpenCount: 1,
    maxDaysOverdue: 9,
    overdueAmount: 30_000,
    nextDueDate: '2026-03-10',
  });
  expect(summarizeDebtEntries([])).toMatchObject({ net: 0, maxDaysOverdue: 0, nextDueDate: null });
});
