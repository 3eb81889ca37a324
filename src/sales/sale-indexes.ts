/** Let a sale find its debt, its returns and the store credit that paid it, however many there are. */
export const saleIndexes = `
  CREATE INDEX IF NOT EXISTS receivables_sale_idx ON receivables (sale_id);
  CREATE INDEX IF NOT EXISTS refund_items_refund_idx ON refund_items (refund_id);
  CREATE INDEX IF NOT EXISTS customer_credits_sale_idx ON customer_credits (ref_id) WHERE ref_type = 'sale';
`;
