import { hasTable } from '../core/database/rows.ts';
import { type StoredSum, selectOf, sumUpgrade } from '../sync/stored-sums.ts';
import { movesLaterStock, replayMovements } from './average-cost.ts';

/** Where a movement took place, as text. */
const place = 'json_array(variant_id, location_id)';
/** Where the goods of a transfer are if its second version says otherwise. */
const otherEnd = `(SELECT json_array(variant_id, iif(location_id = to_location_id, from_location_id, to_location_id))
  FROM stock_transfers t WHERE ref_type = 'transfer' AND t.id = ref_id)`;

/**
 * The stock of goods whose movements came in another order than they happened, or were pulled in a second version, or that
 * were counted. For all others the pull trigger has it already.
 */
export const pulledStock: StoredSum = {
  find: (database, rows, moment) =>
    (moment === 'before'
      ? [place, ...(hasTable(database, 'stock_transfers') ? [otherEnd] : [])]
      : [`iif(keeps_balance = 1 OR ${movesLaterStock}, ${place}, NULL)`]
    ).flatMap((text) => selectOf(database, 'stock_movements', rows.get('stock_movements'), text)),
  recount(database, places) {
    for (const text of places) {
      const [variantId, locationId] = JSON.parse(text);
      replayMovements(database, variantId, locationId);
    }
  },
};

/**
 * Earlier versions left a count as it came, whatever arrived later. What it had found changed their average like a delivery, and
 * so did goods of which nobody had said the cost.
 */
export const earlierStockUpgrade = sumUpgrade(
  'upgrade_earlier_stock',
  pulledStock,
  `SELECT DISTINCT ${place} AS id FROM stock_movements
   WHERE keeps_balance = 1 OR qty_milli > 0 AND (type = 'OPNAME' OR unit_cost = 0)`,
);
