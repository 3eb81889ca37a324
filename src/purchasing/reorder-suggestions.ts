import { stockValueOf } from '../catalog/quantities.ts';
import { isLow, stocked } from '../catalog/stock-totals.ts';
import { selectVariants } from '../catalog/variant-query.ts';
import { type VariantNames, variantDisplayName, variantNameColumns } from '../catalog/variant-rows.ts';
import { ownOutletName } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { canManagePurchasing } from './purchasing-access.ts';

/** Goods that run out, with how much of them to buy. */
export interface ReorderSuggestion {
  variantId: string;
  name: string;
  unitCode: string | null;
  onHandMilli: number;
  minStockMilli: number;
  suggestedQtyMilli: number;
  estimatedCost: number;
}

export interface ReorderList {
  suggestions: ReorderSuggestion[];
  mayOrder: boolean;
  /** For whose stock; null where the store has one outlet. */
  outletName: string | null;
}

type LowStock = VariantNames &
  Pick<ReorderSuggestion, 'variantId' | 'unitCode' | 'onHandMilli' | 'minStockMilli'> & { averageCost: number };

/** What has come down to its minimum at this outlet, the largest shortfall first. */
export function listReorderSuggestions(context: RequestContext): ReorderList {
  const rows = selectVariants<LowStock>(context, {
    columns: `v.id AS variantId, ${variantNameColumns}, u.code AS unitCode,
      i.min_stock_milli AS minStockMilli, coalesce(l.on_hand_milli, 0) AS onHandMilli,
      coalesce(l.avg_cost, v.cost_price) AS averageCost`,
    sources: [{ through: 'items', condition: ['1'] }],
    conditions: [[stocked], [isLow]],
    order: 'coalesce(l.on_hand_milli, 0) - i.min_stock_milli, i.name',
    limit: -1,
  });
  const suggestions = rows.map((row): ReorderSuggestion => {
    const { variantId, unitCode, onHandMilli, minStockMilli, averageCost } = row;
    const suggestedQtyMilli = qtyToReorder(onHandMilli, minStockMilli);
    const estimatedCost = stockValueOf(suggestedQtyMilli, averageCost);
    const name = variantDisplayName(row);
    return { variantId, name, unitCode, onHandMilli, minStockMilli, suggestedQtyMilli, estimatedCost };
  });
  return { suggestions, mayOrder: canManagePurchasing(context), outletName: ownOutletName(context.database) };
}

/** Up to twice the minimum, in whole units. */
const qtyToReorder = (onHandMilli: number, minStockMilli: number): number =>
  Math.ceil((2 * minStockMilli - onHandMilli) / 1000) * 1000;
