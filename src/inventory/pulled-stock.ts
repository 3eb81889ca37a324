import { hasTable } from '../core/database/rows.ts';
import type { Upgrade } from '../core/upgrades.ts';
import { type StoredSum, selectOf } from '../sync/stored-sums.ts';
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

/** Versions that don't know what a count is have left each as it came, whatever arrived later. */
export const countedStockUpgrade: Upgrade = {
  key: 'upgrade_counted_stock',
  needsStore: false,
  run(database) {
    const counted = database.selectAll<{ text: string }>(
      `SELECT DISTINCT ${place} AS text FROM stock_movements WHERE keeps_balance = 1`,
    );
    pulledStock.recount(
      database,
      counted.map(({ text }) => text),
    );
  },
};
