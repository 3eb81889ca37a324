/**
 * Let a drawer find its returns, and the debts that were paid in cash while it was open; and the cash book and
 * reports the entries of their period. What happened before a count finds that count,
 * and cash that an owner has taken the shift of that time.
 */
export const cashIndexes = `
  CREATE INDEX IF NOT EXISTS refunds_shift_idx ON refunds (shift_id);
  CREATE INDEX IF NOT EXISTS refunds_at_idx ON refunds (at);
  CREATE INDEX IF NOT EXISTS receivable_payments_at_idx ON receivable_payments (at, user_id, account_id, amount);
  CREATE INDEX IF NOT EXISTS account_transactions_at_idx ON account_transactions (at);
  CREATE INDEX IF NOT EXISTS cash_movements_at_idx ON cash_movements (at);
  CREATE INDEX IF NOT EXISTS shifts_opened_idx ON shifts (opened_at);
  CREATE INDEX IF NOT EXISTS cash_counts_idx ON audit_logs (location_id, at) WHERE action = 'CASH_COUNT';
  CREATE INDEX IF NOT EXISTS owners_cash_idx ON account_transactions
    (drawer_json ->> '$.locationId', drawer_json ->> '$.at') WHERE drawer_json IS NOT NULL;
`;
