import type { AppDatabase } from '../core/database/database.ts';

/** Money that a void takes out of one place. */
export interface MoneyOut {
  /** "Keluar dari Laci Kasir" */
  label: string;
  amount: number;
}

/** What the customer gets back when a sale is voided: from each account what came into it, and what they spent of their balance. */
export const moneyOfVoid = (database: AppDatabase, saleId: string): MoneyOut[] =>
  database.selectAll(
    `SELECT 'Keluar dari ' || a.name AS label, sum(t.amount) AS amount
     FROM account_transactions t JOIN cash_accounts a ON a.id = t.account_id
     WHERE t.ref_type = 'sale' AND t.ref_id = ?1 AND t.direction = 'IN' GROUP BY a.id
     UNION ALL SELECT 'Kembali ke saldo pelanggan', -sum(amount) FROM customer_credits
     WHERE ref_type = 'sale' AND ref_id = ?1 HAVING sum(amount) < 0`,
    [saleId],
  );
