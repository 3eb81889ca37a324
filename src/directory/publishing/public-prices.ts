import type { AppDatabase } from '../../core/database/database.ts';
import { groupBy } from '../../core/group-by.ts';
import type { PublicPrice } from '../../core/server-api/directory.ts';
import { servicePrices } from '../../price_list/service-price.ts';

/** So many prices an outlet can show. */
export const mostPublicPrices = 20;

/** A variant of an item whose price is shown. */
export interface PublicVariant {
  itemId: string;
  itemName: string;
  unit: string | null;
  variantId: string;
  name: string | null;
}

/** What the outlet's page says of prices: the chosen items that the outlet offers, in the owner's order. */
export function publicPricesOf(database: AppDatabase, locationId: string): PublicPrice[] {
  const variants = database.selectAll<PublicVariant>(
    `SELECT i.id AS itemId, i.name AS itemName, u.name AS unit, v.id AS variantId, v.name
     FROM items i JOIN item_variants v ON v.item_id = i.id AND v.deleted_at IS NULL LEFT JOIN units u ON u.id = i.unit_id
     WHERE i.public_price = 1 AND i.archived = 0 AND i.deleted_at IS NULL
     ORDER BY i.public_sort IS NULL, i.public_sort, i.id, v.id`,
  );
  const costs = servicePrices(
    database,
    variants.map(({ variantId }) => variantId),
    locationId,
  );
  return publicPriceList(variants, (variantId) => {
    const cost = costs.get(variantId);
    return cost?.available ? cost.price : null;
  });
}

/** The prices of these variants, item by item; null for what the outlet doesn't offer. */
export function publicPriceList(
  variants: readonly PublicVariant[],
  priceOf: (variantId: string) => number | null,
): PublicPrice[] {
  const offered = variants.flatMap(({ variantId, name, ...item }) => {
    const price = priceOf(variantId);
    return price !== null && price >= 0 ? [{ ...item, name: name?.trim() ?? '', price }] : [];
  });
  return [...groupBy(offered, ({ itemId }) => itemId)].slice(0, mostPublicPrices).map(([itemId, choices]) => {
    const [{ itemName, unit }] = choices as [(typeof offered)[number]];
    const prices = choices.map(({ name, price }) => ({ name, price }));
    return {
      itemId,
      name: itemName,
      unit,
      price: Math.min(...prices.map(({ price }) => price)),
      variants: prices.length > 1 ? prices : [],
    };
  });
}
