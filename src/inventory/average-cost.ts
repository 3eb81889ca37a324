import type { AppDatabase } from '../core/database/database.ts';
import { roundHalfAwayFromZero } from '../core/formats.ts';
import { nowIso } from '../core/time.ts';

/** The average after goods came in. What isn't there has no cost: with nothing on hand the new price counts alone. */
export function movingAverageCost(
  onHandMilli: number,
  average: number,
  incomingMilli: number,
  incomingCost: number,
): number {
  if (incomingMilli <= 0) return average;
  if (onHandMilli <= 0) return incomingCost;
  // As numbers, the two products would each lose their last digits before they are added.
  const value = BigInt(onHandMilli) * BigInt(average) + BigInt(incomingMilli) * BigInt(incomingCost);
  return roundHalfAwayFromZero(Number(value) / (onHandMilli + incomingMilli));
}

/** Whether a movement stands before others whose average rests on it: SQL about a row of `stock_movements`. */
export const movesLaterAverage = `EXISTS (
  SELECT 1 FROM stock_movements later
  WHERE later.variant_id = stock_movements.variant_id AND later.location_id = stock_movements.location_id
    AND later.at > stock_movements.at AND (later.qty_milli > 0 OR stock_movements.qty_milli > 0))`;

/**
 * Counts the stock of a variant at an outlet anew, from all movements in their order. The average follows from that
 * order, and so every device comes to the same. Gives the average.
 */
export function replayMovements(database: AppDatabase, variantId: string, locationId: string): number {
  const movements = database.selectAll<{ qtyMilli: number; unitCost: number }>(
    `SELECT qty_milli AS qtyMilli, unit_cost AS unitCost FROM stock_movements
     WHERE variant_id = ? AND location_id = ? ORDER BY at, id`,
    [variantId, locationId],
  );
  let onHandMilli = 0;
  let average = movements[0]?.unitCost ?? 0;
  for (const { qtyMilli, unitCost } of movements) {
    average = movingAverageCost(onHandMilli, average, qtyMilli, unitCost);
    onHandMilli += qtyMilli;
  }
  if (movements.length === 0) {
    database.execute('DELETE FROM stock_levels WHERE variant_id = ? AND location_id = ?', [variantId, locationId]);
    return average;
  }
  database.execute(
    `INSERT INTO stock_levels (variant_id, location_id, on_hand_milli, avg_cost, updated_at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (variant_id, location_id) DO UPDATE SET on_hand_milli = excluded.on_hand_milli, avg_cost = excluded.avg_cost`,
    [variantId, locationId, onHandMilli, average, nowIso()],
  );
  return average;
}
