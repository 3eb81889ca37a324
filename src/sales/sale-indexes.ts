import type { AppDatabase } from '../core/database/database.ts';

/**
 * Lets a sale find its debt, its returns and the store credit that paid it, however many there are. The indexes are
 * this device's own and no part of the schema that all devices share, so each start makes those that are missing.
 */
export function createSaleIndexes(database: AppDatabase): void {
  database.execute(`
    CREATE INDEX IF NOT EXISTS receivables_sale_idx ON receivables (sale_id);
    CREATE INDEX IF NOT EXISTS refund_items_refund_idx ON refund_items (refund_id);
    CREATE INDEX IF NOT EXISTS customer_credits_sale_idx ON customer_credits (ref_id) WHERE ref_type = 'sale';
  `);
}
