/** The balance of the `cash_accounts` row called "a" in a query. */
export const balanceSql = '(a.opening_balance + (SELECT amount FROM account_sums WHERE account_id = a.id))';
