import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { stableTextId } from '../core/ids.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { type StoredSum, selectOf, sumUpgrade } from '../sync/stored-sums.ts';
import { receivableSums } from './receivable-sums.ts';

const refType = 'receivable';

/**
 * Two phones that don't know of each other may take money for the same debt, or one takes the money and the other the
 * goods back. What was paid too much then is the customer's: one entry in their balance for each debt. Payments of a
 * voided sale are given back by themselves.
 */
export const overpaidDebts: StoredSum = {
  find: (database, rows, moment) => [
    ...receivableSums.find(database, rows, moment),
    ...selectOf(
      database,
      'customer_credits',
      rows.get('customer_credits'),
      `iif(ref_type = '${refType}', ref_id, NULL)`,
    ),
  ],
  recount(database, debtIds) {
    database.execute('DELETE FROM customer_credits WHERE id IN (SELECT value FROM json_each(?))', [
      JSON.stringify(debtIds.map(entryIdOf)),
    ]);
    for (const { id, at, number, ...entry } of selectOverpaid(database, debtIds)) {
      insertRow(database, 'customer_credits', {
        id: entryIdOf(id),
        ...entry,
        at,
        kind: 'REFUND',
        ref_type: refType,
        ref_id: id,
        note: `Lebih bayar piutang ${number}`,
        created_at: at,
      });
    }
  },
};

const entryIdOf = (debtId: string): string => stableTextId(`debt-overpaid|${debtId}`);

interface OverpaidDebt {
  id: string;
  number: string;
  customer_id: string;
  amount: number;
  /** Of the last payment, as all phones know it alike. */
  at: string;
}

const selectOverpaid = (database: AppDatabase, debtIds: readonly string[]): OverpaidDebt[] =>
  database.selectAll(
    `SELECT id, number, customer_id, paid_amount - amount AS amount,
       coalesce((SELECT max(at) FROM receivable_payments WHERE receivable_id = receivables.id), at) AS at
     FROM receivables WHERE id IN (SELECT value FROM json_each(?)) AND status = 'PAID' AND paid_amount > amount`,
    [JSON.stringify(debtIds)],
  );

/** For who changes here what was owed: other devices find the same by themselves. */
export const recountOverpaid = (database: AppDatabase, debtIds: readonly string[]): void =>
  writeSilently(database, () => overpaidDebts.recount(database, debtIds));

/** What was lost so far comes back to its customers. */
export const overpaidDebtsUpgrade = sumUpgrade(
  'upgrade_overpaid_debts',
  overpaidDebts,
  'SELECT id FROM receivables WHERE paid_amount > amount',
);
