/** Let a payable find its payments, and a receipt its payable. */
export const purchasingIndexes = `
  CREATE INDEX IF NOT EXISTS payable_payments_payable_idx ON payable_payments (payable_id);
  CREATE INDEX IF NOT EXISTS payables_receipt_idx ON payables (receipt_id);
`;
