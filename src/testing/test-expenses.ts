import { uuidV7 } from '../core/ids.ts';
import { nowIso } from '../core/time.ts';
import type { NewExpense } from '../finance/record-expense.ts';
import type { TestStore } from './test-store.ts';

/** Pays for water from the drawer, unless the change says otherwise, and gives the expense's id and number. */
export const payExpense = ({ call }: TestStore, change: Partial<NewExpense> = {}) =>
  call.finance.recordExpense({
    id: uuidV7(),
    category: 'Air',
    amount: 20_000,
    at: nowIso(),
    accountId: null,
    payee: '',
    note: '',
    isPrive: false,
    ...change,
  });
