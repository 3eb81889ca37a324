import type { RequestContext } from '../core/request-context.ts';
import type { Upgrade } from '../core/upgrades.ts';
import { replayMovements } from './average-cost.ts';
import { recordStockMovement } from './ledger.ts';

/** Older versions took goods without a cost for a gift, which lowered the average of all. */
export const averageCostsUpgrade: Upgrade = {
  key: 'upgrade_average_costs',
  needsStore: false,
  run(database) {
    const places = database.selectAll<{ variantId: string; locationId: string }>(
      `SELECT DISTINCT variant_id AS variantId, location_id AS locationId FROM stock_movements gift
       WHERE qty_milli > 0 AND unit_cost = 0 AND EXISTS (SELECT 1 FROM stock_movements
         WHERE variant_id = gift.variant_id AND location_id = gift.location_id AND qty_milli > 0 AND unit_cost > 0)`,
    );
    for (const { variantId, locationId } of places) replayMovements(database, variantId, locationId);
  },
};

/**
 * Says what goods have cost of which nobody has said it, wherever they lie. It is a movement of nothing, so that it reaches
 * every device in its place among the others.
 */
export function sayForgottenCost({ database, session }: RequestContext, variantId: string, unitCost: number): void {
  const places = database.selectAll<{ locationId: string }>(
    'SELECT location_id AS locationId FROM stock_levels WHERE variant_id = ? AND avg_cost = 0',
    [variantId],
  );
  for (const { locationId } of places) {
    recordStockMovement(database, {
      variantId,
      locationId,
      type: 'ADJUST',
      qtyMilli: 0,
      unitCost,
      refType: 'adjustment',
      reason: 'Harga modal diisi',
      userId: session.userId,
    });
  }
}
