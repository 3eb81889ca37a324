import type { AppDatabase } from '../core/database/database.ts';
import { isCashierShiftSql } from '../core/shift-kinds.ts';

/** Money that a void takes out of one place. */
export interface MoneyOut {
  /** "Keluar dari Laci Kasir", with the name of its cashier where each has a drawer: "Laci Kasir (Budi)" */
  label: string;
  amount: number;
}

/** Cashiers on duty have a drawer each: it is that of who sold. */
const nameOfCashier = `coalesce((SELECT ' (' || name || ')' FROM shifts d JOIN users u ON u.id = d.user_id
  WHERE d.id = (SELECT shift_id FROM sales WHERE id = ?1) AND ${isCashierShiftSql}), '')`;

/** What the customer gets back when a sale is voided: from each account what came into it, and what they spent of their balance. */
export const moneyOfVoid = (database: AppDatabase, saleId: string): MoneyOut[] =>
  database.selectAll(
    `SELECT 'Keluar dari ' || a.name || iif(a.type = 'CASH_DRAWER', ${nameOfCashier}, '') AS label, sum(t.amount) AS amount
     FROM account_transactions t JOIN cash_accounts a ON a.id = t.account_id
     WHERE t.ref_type = 'sale' AND t.ref_id = ?1 AND t.direction = 'IN' GROUP BY a.id
     UNION ALL SELECT 'Kembali ke saldo pelanggan', -sum(amount) FROM customer_credits
     WHERE ref_type = 'sale' AND ref_id = ?1 HAVING sum(amount) < 0`,
    [saleId],
  );
