import type { AppDatabase } from '../../core/database/database.ts';
import type { DayKey } from '../../core/dates.ts';
import { daysOverdue, todayIsoDate } from '../../core/due-dates.ts';
import type { DebtContact } from './debt-contacts.ts';
import { sumOfDebts } from './open-debts.ts';

/** One debt between the store and a contact, also when it was paid or cancelled. */
export interface DebtEntry {
  /** "DIA" when the contact owes the store, "SAYA" when the store owes the contact. */
  direction: 'DIA' | 'SAYA';
  id: string;
  number: string;
  at: string;
  amount: number;
  paidAmount: number;
  status: string;
  dueDate: DayKey | null;
}

/** How the store and a contact stand with each other. */
export interface DebtSummary {
  theyOwe: number;
  iOwe: number;
  net: number;
  theirOpenCount: number;
  myOpenCount: number;
  /** Of what they owe: since when the oldest part is due, and how much is. */
  maxDaysOverdue: number;
  overdueAmount: number;
  /** When they have to pay next. */
  nextDueDate: DayKey | null;
}

/** What the contact owes comes first, each side from the oldest on. */
export const debtContactEntries = (
  database: AppDatabase,
  { customer_id, supplier_id }: Pick<DebtContact, 'customer_id' | 'supplier_id'>,
): DebtEntry[] => [
  ...database.selectAll<DebtEntry>(
    `SELECT 'DIA' AS direction, ${entryColumns} FROM receivables WHERE customer_id = ? ORDER BY at, number`,
    [customer_id],
  ),
  ...database.selectAll<DebtEntry>(
    `SELECT 'SAYA' AS direction, ${entryColumns} FROM payables WHERE supplier_id = ? ORDER BY at, number`,
    [supplier_id],
  ),
];

const entryColumns = 'id, number, at, amount, paid_amount AS paidAmount, status, due_date AS dueDate';

export function summarizeDebtEntries(entries: readonly DebtEntry[], today = todayIsoDate()): DebtSummary {
  const open = entries
    .filter(({ status }) => status === 'OPEN')
    .map((entry) => ({
      ...entry,
      rest: entry.amount - entry.paidAmount,
      daysLate: daysOverdue(entry.dueDate, today),
    }));
  const theirs = open.filter(({ direction }) => direction === 'DIA');
  const mine = open.filter(({ direction }) => direction === 'SAYA');
  const late = theirs.filter(({ daysLate }) => daysLate > 0);
  const [theyOwe, iOwe] = [sumOfDebts(theirs), sumOfDebts(mine)];
  return {
    theyOwe,
    iOwe,
    net: theyOwe - iOwe,
    theirOpenCount: theirs.length,
    myOpenCount: mine.length,
    maxDaysOverdue: Math.max(0, ...late.map(({ daysLate }) => daysLate)),
    overdueAmount: sumOfDebts(late),
    nextDueDate:
      theirs.flatMap(({ dueDate, daysLate }) => (dueDate && daysLate <= 0 ? [dueDate] : [])).sort()[0] ?? null,
  };
}

export const debtSummaryOf = (database: AppDatabase, contact: DebtContact): DebtSummary =>
  summarizeDebtEntries(debtContactEntries(database, contact));
