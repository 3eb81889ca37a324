import type { RequestContext } from '../core/request-context.ts';
import { recordStockMovement } from './ledger.ts';

/**
 * Says what goods cost after a forgotten cost of 0, or a mistyped one, wherever somebody has counted them. It comes as a
 * movement of nothing, so that it reaches every device in its place among the others; what lies there at a mistyped cost leaves
 * and comes again.
 */
export function sayCost(
  { database, session }: RequestContext,
  variantId: string,
  formerCost: number,
  unitCost: number,
): void {
  const places = database.selectAll<{ locationId: string; onHandMilli: number }>(
    `SELECT location_id AS locationId, on_hand_milli AS onHandMilli FROM stock_levels
     WHERE variant_id = ? AND avg_cost = ?`,
    [variantId, formerCost],
  );
  const isForgotten = formerCost === 0;
  for (const { locationId, onHandMilli } of places) {
    const movement = {
      variantId,
      locationId,
      type: 'ADJUST',
      refType: isForgotten ? 'adjustment' : 'item',
      reason: isForgotten ? 'Harga modal diisi' : 'Harga modal diperbaiki',
      userId: session.userId,
    } as const;
    const movedMilli = isForgotten ? 0 : Math.max(0, onHandMilli);
    if (movedMilli > 0) recordStockMovement(database, { ...movement, qtyMilli: -movedMilli });
    recordStockMovement(database, { ...movement, qtyMilli: movedMilli, unitCost });
  }
}
