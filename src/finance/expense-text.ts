import { shortDateTime } from '../core/dates.ts';
import type { ExpenseRow } from './expense-list.ts';

/** What an owner took home needs no category of the business. Earlier versions asked for one. */
export const priveCategory = 'Prive';

export const expenseTitle = ({ isPrive, category }: ExpenseRow): string =>
  isPrive && category !== priveCategory ? `${priveCategory} · ${category}` : category;

/** "05/01 09:07 · Kas outlet · Ani · ada foto nota", below the title of a listed expense. */
export const expenseDetails = (expense: ExpenseRow, showsOutlet: boolean): string =>
  [
    shortDateTime(expense.at),
    showsOutlet && expense.branchName,
    expense.accountName,
    expense.userName,
    expense.isVoided && 'dibatalkan',
    expense.photoUrl && 'ada foto nota',
  ]
    .filter(Boolean)
    .join(' · ');
