import { isStockedGood } from '../catalog/product-records.ts';
import { scaleMilli } from '../catalog/quantities.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { voidEntryId } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { recordStockMovement, type StockMovementRequest } from '../inventory/ledger.ts';
import { parseStockLineCosts } from '../inventory/package-costs.ts';

/** The document that brings the goods back. */
type GoodsReturn = Pick<StockMovementRequest, 'locationId' | 'type' | 'refType' | 'refId' | 'reason' | 'at'>;

/** Puts a part of a sold line back into the stock; the line comes as it was before. */
export function returnGoods(
  { database, session }: RequestContext,
  item: Row<'sale_items'>,
  qtyMilli: number,
  goodsReturn: GoodsReturn,
): void {
  const moveBack = (variantId: string, movedMilli: number, unitCost: number | null, part = 0) =>
    recordStockMovement(database, {
      id:
        goodsReturn.type === 'VOID'
          ? voidEntryId(item.id, part)
          : voidEntryId(String(goodsReturn.refId), item.id, part),
      variantId,
      qtyMilli: movedMilli,
      unitCost,
      userId: session.userId,
      ...goodsReturn,
    });
  if (item.item_type === 'COMPOSITE') {
    const { refunded_qty_milli: before } = item;
    for (const [index, part] of parseStockLineCosts(item.components_json).entries()) {
      // Rounded over all returns together, so that in the end exactly what was taken is back.
      const movedMilli = scaleMilli(part.qtyMilli, before + qtyMilli) - scaleMilli(part.qtyMilli, before);
      if (movedMilli !== 0) moveBack(part.variantId, movedMilli, part.unitCost, index);
    }
  } else if (isStockedGood(item.item_type)) {
    moveBack(item.variant_id, qtyMilli, soldUnitCost(database, item));
  }
}

/**
 * What the goods themselves cost. The line's own cost may hold ingredients, which go back by themselves; but it alone knows
 * what goods cost whose delivery was noted later.
 */
function soldUnitCost(database: AppDatabase, { sale_id, variant_id, cost_snapshot }: Row<'sale_items'>): number | null {
  const movement = database.selectOne<{ unit_cost: number }>(
    `SELECT unit_cost FROM stock_movements
     WHERE ref_type = 'sale' AND ref_id = ? AND variant_id = ? AND type = 'SALE' AND reason IS NULL LIMIT 1`,
    [sale_id, variant_id],
  );
  return movement && (movement.unit_cost || cost_snapshot);
}
