import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { RequestContext } from '../core/request-context.ts';
import { daysAgo } from '../core/time.ts';
import { mostPublicPrices } from './publishing/public-prices.ts';
import { markPublicProfileDue } from './publishing/push-state.ts';

export interface PublicCatalogItem {
  id: string;
  name: string;
  /** The code of its unit. */
  unit: string | null;
  price: number;
  isPublic: boolean;
}

/** All that can show its price on the public map: first what does, in its order. */
export const listPublicCatalogItems = ({ database }: RequestContext): PublicCatalogItem[] =>
  database.selectAll(
    `SELECT i.id, i.name, nullif(u.code, '') AS unit, coalesce(v.sell_price, 0) AS price, i.public_price = 1 AS isPublic
     FROM items i JOIN item_variants v ON v.item_id = i.id AND v.is_default = 1 AND v.deleted_at IS NULL
       LEFT JOIN units u ON u.id = i.unit_id
     WHERE i.deleted_at IS NULL AND i.archived = 0
     ORDER BY i.public_price DESC, coalesce(i.public_sort, 1000000), i.name COLLATE NOCASE`,
  );

/** Those that do. */
export const listPublicPriceItems = (context: RequestContext): PublicCatalogItem[] =>
  listPublicCatalogItems(context).filter(({ isPublic }) => isPublic);

const bestSellers = 5;

/** What most customers have bought in the last 30 days; the first of the list in a shop without sales. */
export function topSellingItemIds(context: RequestContext): string[] {
  const sold = context.database.selectAll<{ id: string }>(
    `SELECT i.id FROM sales s JOIN sale_items si ON si.sale_id = s.id JOIN item_variants v ON v.id = si.variant_id
       JOIN items i ON i.id = v.item_id
     WHERE s.status = 'COMPLETED' AND s.at >= ? AND i.deleted_at IS NULL AND i.archived = 0
     GROUP BY i.id ORDER BY count(DISTINCT si.sale_id) DESC, i.name COLLATE NOCASE LIMIT ?`,
    [daysAgo(30), bestSellers],
  );
  const found = sold.length > 0 ? sold : listPublicCatalogItems(context).slice(0, bestSellers);
  return found.map(({ id }) => id);
}

/** Shows the prices of these items, in this order, and of no others. Gives how many there are. */
export function setPublicPriceItems({ database, session }: RequestContext, itemIds: readonly string[]): number {
  const chosen = [...new Set(itemIds)].slice(0, mostPublicPrices);
  runInTransaction(database, () => {
    const others = 'public_price = 1 AND deleted_at IS NULL AND id NOT IN (SELECT value FROM json_each(?))';
    updateWhere(database, 'items', { public_price: false, public_sort: null }, others, [JSON.stringify(chosen)]);
    for (const [place, id] of chosen.entries()) {
      const differs = 'id = ? AND deleted_at IS NULL AND (public_price = 0 OR public_sort IS NOT ?)';
      updateWhere(database, 'items', { public_price: true, public_sort: place }, differs, [id, place]);
    }
    writeAuditLog(database, session.userId, 'UPDATE', 'items', {
      entityId: 'public_price',
      after: { items: chosen },
    });
    markPublicProfileDue(database);
  });
  return chosen.length;
}
