import type { AppDatabase } from '../../core/database/database.ts';
import { sumOf } from '../../core/sum-of.ts';
import type { DebtContact } from './debt-contacts.ts';

/** What a contact still owes the store for one thing. */
export interface OpenDebt {
  id: string;
  at: string;
  note: string | null;
  rest: number;
}

/** The oldest first. */
export const openDebtsOf = (database: AppDatabase, { customer_id }: Pick<DebtContact, 'customer_id'>): OpenDebt[] =>
  database.selectAll(
    `SELECT id, at, note, amount - paid_amount AS rest FROM receivables
     WHERE customer_id = ? AND status = 'OPEN' ORDER BY at, number`,
    [customer_id],
  );

export const sumOfDebts = (debts: readonly Pick<OpenDebt, 'rest'>[]): number => sumOf(debts.map(({ rest }) => rest));
