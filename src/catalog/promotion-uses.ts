import { columnSums } from '../sync/stored-sums.ts';

/** How often a promotion was used: once for each sale with a line that it made cheaper. */
export const promotionUses = columnSums(
  'promotions',
  { usage_count: '(SELECT count(DISTINCT sale_id) FROM sale_items WHERE promotion_id = promotions.id)' },
  { sale_items: ['promotion_id'] },
);
