import { type StoredSum, selectOf } from '../sync/stored-sums.ts';
import { movesLaterAverage, replayMovements } from './average-cost.ts';

/** Where a movement took place, as text. */
const place = 'json_array(variant_id, location_id)';

/**
 * The stock of goods whose movements came in another order than they happened, or were pulled in a second version. For
 * all others the pull trigger has it already.
 */
export const pulledStock: StoredSum = {
  find: (database, rows, moment) =>
    selectOf(
      database,
      'stock_movements',
      rows.get('stock_movements'),
      moment === 'before' ? place : `iif(${movesLaterAverage}, ${place}, NULL)`,
    ),
  recount(database, places) {
    for (const text of places) {
      const [variantId, locationId] = JSON.parse(text);
      replayMovements(database, variantId, locationId);
    }
  },
};
