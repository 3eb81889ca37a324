import { beforeEach, expect, test } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { ExpenseCategory } from './expense-categories.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const listed = () => store.call.finance.loadExpenseCategories();
const save = (...categories: [name: string, description?: string][]) =>
  store.call.finance.saveExpenseCategories(
    categories.map(([name, description = null]): ExpenseCategory => ({ name, description })),
  );

test.each([
  ['WORKSHOP', 11, { name: 'Oli Bekas & Limbah', description: 'Ongkos buang oli bekas, majun, dan limbah bengkel' }],
  ['LAUNDRY', 12, { name: 'Transportasi', description: 'Bensin, parkir, ongkos kurir atau ojek' }],
  ['constructor', 8, { name: 'Sewa', description: null }],
])('a store of type %s starts with %i usual categories', async (type, count, first) => {
  store.database.execute('UPDATE business_profile SET business_type = ?', [type]);
  writeSetting(store.database, 'expense.categories', { categories: ['   '] });
  const categories = await listed();
  expect(categories).toHaveLength(count);
  expect(categories[0]).toEqual(first);
});

test('the store keeps its own list, without doubles and in its order', async () => {
  const long = 'x'.repeat(130);
  await save([' Gaji '], ['gaji', 'lagi'], ['constructor'], ['y'.repeat(51)], ['Air', long], ['']);
  const expected = [
    { name: 'Gaji', description: null },
    { name: 'constructor', description: null },
    { name: 'Air', description: long.slice(0, 120) },
  ];
  expect(await listed()).toEqual(expected);
  await expect(save([''], ['y'.repeat(51)])).rejects.toThrow('Minimal satu kategori');
  expect(await listed()).toEqual(expected);
});
