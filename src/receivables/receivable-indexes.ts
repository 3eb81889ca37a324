/** Let a debt find its payments and notes. */
export const receivableIndexes = `
  CREATE INDEX IF NOT EXISTS receivable_payments_receivable_idx ON receivable_payments (receivable_id);
  CREATE INDEX IF NOT EXISTS receivable_notes_receivable_idx ON receivable_notes (receivable_id);
`;
