import * as v from 'valibot';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { filledText, listOf } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { firstLetters } from '../core/texts.ts';
import { usualExpenseCategories } from './usual-expense-categories.ts';

export interface ExpenseCategory {
  name: string;
  /** Says what belongs there. */
  description: string | null;
}

const settingKey = 'expense.categories';

const categoriesShape = v.object({
  categories: v.fallback(listOf(v.string()), []),
  descriptions: v.fallback(v.record(v.string(), v.unknown()), {}),
});

/** What the store spends money on, in its own order. */
export function expenseCategories(database: AppDatabase): ExpenseCategory[] {
  const { categories, descriptions } = readSetting(database, settingKey, categoriesShape);
  const names = categories.filter((name) => name.trim() !== '');
  if (names.length > 0) {
    const known = new Map(Object.entries(descriptions));
    return names.map((name) => {
      const description = known.get(name);
      return { name, description: v.is(filledText, description) ? description : null };
    });
  }
  const business = database.selectOne<{ type: string }>('SELECT business_type AS type FROM business_profile LIMIT 1');
  return usualExpenseCategories(business?.type ?? null);
}

export const loadExpenseCategories = ({ database }: RequestContext): ExpenseCategory[] => expenseCategories(database);

const longestName = 50;
const longestDescription = 120;

/** Expenses keep the category that they were recorded with. */
export function saveExpenseCategories({ database, session }: RequestContext, categories: ExpenseCategory[]): void {
  const kept = new Map<string, ExpenseCategory>();
  for (const { name, description } of categories) {
    const category = { name: name.trim(), description: firstLetters((description ?? '').trim(), longestDescription) };
    const key = category.name.toLowerCase();
    if (key !== '' && category.name.length <= longestName && !kept.has(key)) kept.set(key, category);
  }
  if (kept.size === 0) throw invalidError('Minimal satu kategori');
  const after = {
    categories: [...kept.values()].map(({ name }) => name),
    descriptions: Object.fromEntries(
      [...kept.values()]
        .filter(({ description }) => description !== '')
        .map((entry) => [entry.name, entry.description]),
    ),
  };
  runInTransaction(database, () => {
    const before = readSetting(database, settingKey, v.looseObject({}));
    writeSetting(database, settingKey, after);
    writeAuditLog(database, session.userId, 'UPDATE', 'settings', { entityId: settingKey, before, after });
  });
}
