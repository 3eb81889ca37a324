import { giftCardSku } from '../customers/loyalty/member-tier.ts';

/**
 * Let a sale find its debt, its returns and the store credit that paid it, however many there are; and reports the
 * returns and voids of some days, and the gift cards that they leave out. The few voids are also looked through after each
 * pull.
 */
export const saleIndexes = `
  CREATE INDEX IF NOT EXISTS refunds_at_idx ON refunds (at);
  CREATE INDEX IF NOT EXISTS sales_voided_idx ON sales (voided_at) WHERE status = 'VOIDED';
  CREATE INDEX IF NOT EXISTS sale_items_gift_card_idx ON sale_items (sale_id) WHERE sku = '${giftCardSku}';
  CREATE INDEX IF NOT EXISTS receivables_sale_idx ON receivables (sale_id);
  CREATE INDEX IF NOT EXISTS refund_items_refund_idx ON refund_items (refund_id);
  CREATE INDEX IF NOT EXISTS refund_items_sale_item_idx ON refund_items (sale_item_id, qty_milli);
  CREATE INDEX IF NOT EXISTS customer_credits_sale_idx ON customer_credits (ref_id) WHERE ref_type = 'sale';
`;
