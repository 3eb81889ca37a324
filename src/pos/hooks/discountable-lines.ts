import type { QuoteRequest, SaleLineInput } from '../../catalog/pricing/quote.ts';
import type { AppDatabase } from '../../core/database/database.ts';

/** The lines on which a member gets something off: neither fees nor rewards, nor goods taken out of the selling lists. */
export function discountableLines(database: AppDatabase, { lines, agreedBefore }: QuoteRequest): SaleLineInput[] {
  const goods = lines.filter(({ key, rewardId }) => !rewardId && !key.startsWith('fee:'));
  // An order also holds work that somebody wrote down, which no selling list knows.
  if (agreedBefore) return goods;
  const sold = database.selectAll<{ id: string }>(
    `SELECT v.id FROM item_variants v JOIN items i ON i.id = v.item_id
     WHERE v.id IN (SELECT value FROM json_each(?)) AND i.archived = 0`,
    [JSON.stringify(goods.map(({ variantId }) => variantId))],
  );
  const soldIds = new Set(sold.map(({ id }) => id));
  return goods.filter(({ variantId }) => soldIds.has(variantId));
}
