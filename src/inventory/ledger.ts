import type { AppDatabase } from '../core/database/database.ts';
import { hasRow, insertRow, updateKeepingTime, updateWhere } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { movesLaterStock, movingAverageCost, replayMovements, type StockStanding } from './average-cost.ts';
import { lateCosts } from './late-costs.ts';
import type { MovementReference, MovementType } from './movement-types.ts';
import { type StockLineCost, sumComponentCost } from './package-costs.ts';

export interface StockMovementRequest {
  /** Given where two devices may write the same movement: it is made once. */
  id?: string;
  variantId: string;
  locationId: string;
  type: MovementType;
  /** Positive adds stock, negative takes it away. */
  qtyMilli: number;
  /** What one base unit cost; without it the movement goes at the average. */
  unitCost?: number | null;
  refType?: MovementReference | null;
  refId?: string | null;
  reason?: string | null;
  userId?: string | null;
  lotId?: string | null;
  /** The time of the business event, now by default. */
  at?: string;
  /** Given for a count: what there is after it, whatever arrives later of the time before. */
  balanceMilli?: number;
}

/**
 * The one way in which stock changes on this device. It belongs into the transaction of the document that causes the
 * change, and refuses nothing: whether stock may go below zero is the caller's rule.
 */
export function recordStockMovement(database: AppDatabase, movement: StockMovementRequest): StockStanding {
  const { variantId, locationId, type, qtyMilli, unitCost = null, balanceMilli } = movement;
  const at = movement.at ?? nowIso();
  const level = stockLevelRow(database, variantId, locationId);
  const variant = findCostPrice(database, variantId);

  const before = {
    // Goods that come free say nothing of what such goods cost.
    avgCost: level?.avg_cost ?? (unitCost || variant?.cost_price || 0),
    onHandMilli: level?.on_hand_milli ?? 0,
  };
  if (hasRow(database, 'stock_movements', movement.id)) return before;
  settleLaterCounts(database, variantId, locationId);
  let after = {
    avgCost:
      unitCost === null ? before.avgCost : movingAverageCost(before.onHandMilli, before.avgCost, qtyMilli, unitCost),
    onHandMilli: before.onHandMilli + qtyMilli,
  };

  const id = movement.id ?? uuidV7();
  insertRow(database, 'stock_movements', {
    id,
    at,
    variant_id: variantId,
    location_id: locationId,
    type,
    qty_milli: qtyMilli,
    unit_cost: unitCost || after.avgCost,
    balance_after_milli: balanceMilli ?? after.onHandMilli,
    ref_type: movement.refType,
    ref_id: movement.refId,
    reason: movement.reason,
    user_id: movement.userId,
    lot_id: movement.lotId,
    keeps_balance: balanceMilli !== undefined,
    created_at: nowIso(),
  });
  const standing = { on_hand_milli: after.onHandMilli, avg_cost: after.avgCost, updated_at: at };
  if (level) {
    updateWhere(database, 'stock_levels', standing, 'variant_id = ? AND location_id = ?', [variantId, locationId]);
  } else {
    insertRow(database, 'stock_levels', { variant_id: variantId, location_id: locationId, ...standing });
  }
  // It may be of an earlier time, and another phone's clock may be ahead of this one's.
  if (database.selectOne(`SELECT 1 FROM stock_movements WHERE id = ? AND ${movesLaterStock}`, [id])) {
    after = replayMovements(database, variantId, locationId);
  }
  lateCosts.recount(database, lateCosts.find(database, new Map([['stock_movements', [id]]]), 'after'));
  refreshCostPrices(database, [variantId]);
  return after;
}

/**
 * A count that is known was made before whatever moves now. Where clocks say otherwise, it would take that in, for a year
 * if need be: so it moves what it has moved so far, and no longer follows what comes.
 */
const settleLaterCounts = (database: AppDatabase, variantId: string, locationId: string): void =>
  updateWhere(
    database,
    'stock_movements',
    { keeps_balance: false },
    'variant_id = ? AND location_id = ? AND at >= ? AND keeps_balance = 1',
    [variantId, locationId, nowIso()],
  );

export function stockLevelRow(
  database: AppDatabase,
  variantId: string,
  locationId: string,
): Row<'stock_levels'> | null {
  return database.selectOne('SELECT * FROM stock_levels WHERE variant_id = ? AND location_id = ?', [
    variantId,
    locationId,
  ]);
}

/** What a unit costs at an outlet. Where the variant never was, its cost price counts. */
export const unitCostAt = (database: AppDatabase, variantId: string, locationId: string): number =>
  stockLevelRow(database, variantId, locationId)?.avg_cost ?? findCostPrice(database, variantId)?.cost_price ?? 0;

/** Who has counted what the books said has moved nothing, and learnt nothing of what it costs. */
const lastMoved = `SELECT at || id FROM stock_movements
  WHERE variant_id = l.variant_id AND location_id = l.location_id AND (qty_milli <> 0 OR type <> 'OPNAME')
  ORDER BY at DESC, id DESC LIMIT 1`;

/** A package may have been goods of its own before, whose stock is still on record. */
const isPackage = 'EXISTS (SELECT 1 FROM item_components WHERE parent_variant_id = v.id AND deleted_at IS NULL)';

/**
 * A variant has one cost price for all outlets: that of the outlet where it moved last, and where somebody has said what it
 * costs. Its time stays, or a sale would undo the price that another device has just set.
 */
export function refreshCostPrices(database: AppDatabase, variantIds: readonly string[]): void {
  const changed = database.selectAll<{ id: string; cost: number }>(
    `SELECT id, cost FROM (
       SELECT v.id, cost_price, (
         SELECT avg_cost FROM (SELECT avg_cost, (${lastMoved}) AS moved FROM stock_levels l WHERE variant_id = v.id)
         WHERE avg_cost > 0 AND moved IS NOT NULL ORDER BY moved DESC LIMIT 1) AS cost
       FROM item_variants v WHERE v.id IN (SELECT value FROM json_each(?)) AND NOT ${isPackage})
     WHERE cost <> cost_price`,
    [JSON.stringify(variantIds)],
  );
  for (const { id, cost } of changed) {
    updateKeepingTime(database, 'item_variants', { cost_price: cost }, 'id = ?', [id]);
    refreshParentCosts(database, id);
  }
}

/** Brings the cost of the packages that contain a variant up to date; packages don't contain packages. */
export function refreshParentCosts(database: AppDatabase, componentVariantId: string): void {
  const rows = database.selectAll<{ id: string }>(
    'SELECT parent_variant_id AS id FROM item_components WHERE component_variant_id = ? AND deleted_at IS NULL ORDER BY rowid',
    [componentVariantId],
  );
  for (const id of new Set(rows.map((row) => row.id))) refreshCompositeCost(database, id);
}

/** A package costs what its parts cost. Gives that cost and stores it where it changed. */
export function refreshCompositeCost(database: AppDatabase, packageVariantId: string): number {
  const cost = sumComponentCost(componentCostLines(database, [packageVariantId]).get(packageVariantId) ?? []);
  const stored = findCostPrice(database, packageVariantId);
  if (stored && stored.cost_price !== cost) {
    updateKeepingTime(database, 'item_variants', { cost_price: cost }, 'id = ?', [packageVariantId]);
  }
  return cost;
}

/**
 * The parts of each package, at what they cost on average at an outlet. Where they never were, and where no outlet is
 * meant, their cost price counts. A package without parts has no entry.
 */
export function componentCostLines(
  database: AppDatabase,
  packageVariantIds: readonly string[],
  locationId: string | null = null,
): Map<string, StockLineCost[]> {
  const rows = database.selectAll<StockLineCost & { packageId: string }>(
    `SELECT c.parent_variant_id AS packageId, c.component_variant_id AS variantId, c.qty_milli AS qtyMilli,
       coalesce(l.avg_cost, v.cost_price, 0) AS unitCost
     FROM item_components c
       LEFT JOIN item_variants v ON v.id = c.component_variant_id
       LEFT JOIN stock_levels l ON l.variant_id = c.component_variant_id AND l.location_id = ?
     WHERE c.parent_variant_id IN (SELECT value FROM json_each(?)) AND c.deleted_at IS NULL ORDER BY c.rowid`,
    [locationId, JSON.stringify(packageVariantIds)],
  );
  const lines = new Map<string, StockLineCost[]>();
  for (const { packageId, ...line } of rows) {
    const list = lines.get(packageId);
    if (list) list.push(line);
    else lines.set(packageId, [line]);
  }
  return lines;
}

/** A quantity within a message: "1.5", where screens show "1,5". */
export const qtyMilliPlainText = (qtyMilli: number): string => String(qtyMilli / 1000);

const findCostPrice = (database: AppDatabase, variantId: string): Pick<Row<'item_variants'>, 'cost_price'> | null =>
  database.selectOne('SELECT cost_price FROM item_variants WHERE id = ?', [variantId]);
