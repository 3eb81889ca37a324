/** Let a drawer find its returns, and the debts that were paid in cash while it was open. */
export const cashIndexes = `
  CREATE INDEX IF NOT EXISTS refunds_shift_idx ON refunds (shift_id);
  CREATE INDEX IF NOT EXISTS receivable_payments_at_idx ON receivable_payments (at, user_id, account_id, amount);
`;
