import { hasPermission } from '../core/access.ts';
import { fail, notFoundError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { sumOf } from '../core/sum-of.ts';
import { nowIso } from '../core/time.ts';
import { inWorkMilli, takenGoods, takenMilli } from '../inventory/shelf-stock.ts';
import { selectInventoryRows } from './inventory-list.ts';
import { stockValueOf } from './quantities.ts';
import { sold } from './stock-totals.ts';
import type { InventoryVariantRow } from './variant-rows.ts';

/** Everything that a variant's stock card shows. */
export interface StockCard {
  variant: InventoryVariantRow;
  /** What should lie on the shelf: the books still hold what is on a vehicle that stands ready. */
  shelfMilli: number;
  /** How much of that may be on vehicles by now. */
  inWorkMilli: number;
  /** Null for those who may not see what goods cost. */
  stockValue: number | null;
  /** The newest first. */
  movements: StockCardMovement[];
  /** What came in and went out with these movements. */
  totalInMilli: number;
  totalOutMilli: number;
  mayEditProduct: boolean;
  mayAdjustStock: boolean;
}

export interface StockCardMovement extends Pick<Row<'stock_movements'>, 'id' | 'at' | 'type' | 'reason'> {
  qtyMilli: number;
  /** What there was after it, as far as is known by now: a count may be posted after what was sold meanwhile. */
  balanceAfterMilli: number;
  /** The number of the sale or stock count behind it. */
  refNumber: string | null;
  userName: string | null;
}

const movementsShown = 500;

export function loadVariantStockCard(context: RequestContext, variantId: string): StockCard {
  const { database } = context;
  const wanted = { through: 'variants', condition: ['v.id = ?', variantId] } as const;
  const variant = selectInventoryRows(context, [wanted], sold, 1)[0] ?? fail(notFoundError('Varian'));
  const newest = database.selectAll<Omit<StockCardMovement, 'balanceAfterMilli'>>(
    `SELECT m.id, m.at, m.type, m.reason, m.qty_milli AS qtyMilli,
       u.name AS userName, coalesce(s.number, o.number) AS refNumber
     FROM stock_movements m
       LEFT JOIN users u ON u.id = m.user_id
       LEFT JOIN sales s ON m.ref_type = 'sale' AND s.id = m.ref_id
       LEFT JOIN stock_opnames o ON m.ref_type = 'opname' AND o.id = m.ref_id
     WHERE m.variant_id = ? AND m.location_id = ? AND m.qty_milli <> 0 ORDER BY m.at DESC, m.id DESC LIMIT ?`,
    [variantId, currentLocationId(database), movementsShown],
  );
  const now = nowIso();
  const taken = takenGoods(database, currentLocationId(database), now);
  let balanceMilli = variant.onHandMilli;
  const movements = newest.map((movement) => {
    const balanceAfterMilli = balanceMilli;
    balanceMilli -= movement.qtyMilli;
    return { ...movement, balanceAfterMilli };
  });
  return {
    variant,
    shelfMilli: variant.onHandMilli - takenMilli(taken, variantId, now),
    inWorkMilli: inWorkMilli(taken, variantId),
    stockValue: variant.avgCost === null ? null : stockValueOf(variant.onHandMilli, variant.avgCost),
    movements,
    totalInMilli: sumOf(movements.map(({ qtyMilli }) => Math.max(qtyMilli, 0))),
    totalOutMilli: sumOf(movements.map(({ qtyMilli }) => Math.max(-qtyMilli, 0))),
    mayEditProduct: hasPermission(context, 'catalog.manage'),
    mayAdjustStock: hasPermission(context, 'inventory.adjust'),
  };
}
