import { type StoredSum, selectOf, sumUpgrade } from '../sync/stored-sums.ts';
import { refreshCompositeCost, refreshCostPrices } from './ledger.ts';

/** What goods cost, and the packages that hold them: it follows from movements that other devices have made. */
export const pulledCosts: StoredSum = {
  find: (database, rows) => [
    ...selectOf(database, 'stock_movements', rows.get('stock_movements'), 'variant_id'),
    ...selectOf(database, 'item_components', rows.get('item_components'), 'parent_variant_id'),
    ...(rows.get('item_variants') ?? []),
  ],
  recount(database, variantIds) {
    refreshCostPrices(database, variantIds);
    // The new cost of their contents may have come with those.
    const packages = database.selectAll<{ id: string }>(
      `WITH changed AS (SELECT value FROM json_each(?))
       SELECT DISTINCT parent_variant_id AS id FROM item_components
       WHERE deleted_at IS NULL AND (parent_variant_id IN changed OR component_variant_id IN changed)`,
      [JSON.stringify(variantIds)],
    );
    for (const { id } of packages) refreshCompositeCost(database, id);
  },
};

export const pulledCostsUpgrade = sumUpgrade('upgrade_pulled_costs', pulledCosts, 'SELECT id FROM item_variants');
