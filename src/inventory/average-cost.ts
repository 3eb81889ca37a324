import type { AppDatabase } from '../core/database/database.ts';
import { updateKeepingTime } from '../core/database/rows.ts';
import { roundHalfAwayFromZero } from '../core/formats.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';

/**
 * The average after goods came in. What isn't there has no cost: with nothing on hand the new price counts alone. So it does
 * where nobody has said what the others cost; and goods of which nobody says it leave the average alone.
 */
export function movingAverageCost(
  onHandMilli: number,
  average: number,
  incomingMilli: number,
  incomingCost: number,
): number {
  if (incomingMilli < 0 || incomingCost === 0) return average;
  if (average === 0 || onHandMilli <= 0) return incomingCost;
  // As numbers, the two products would each lose their last digits before they are added.
  const value = BigInt(onHandMilli) * BigInt(average) + BigInt(incomingMilli) * BigInt(incomingCost);
  return roundHalfAwayFromZero(Number(value) / (onHandMilli + incomingMilli));
}

const ofSamePlace = (other: string): string =>
  `SELECT 1 FROM stock_movements ${other} WHERE ${other}.variant_id = stock_movements.variant_id
     AND ${other}.location_id = stock_movements.location_id AND ${other}.id <> stock_movements.id`;

/**
 * Whether a movement stands before others that rest on it, an average or a count: SQL about a row of `stock_movements`. With
 * the cost of the first, every average begins.
 */
export const movesLaterStock = `(
  EXISTS (${ofSamePlace('later')} AND later.at >= stock_movements.at AND (later.keeps_balance = 1
    OR (later.at > stock_movements.at OR later.id > stock_movements.id)
      AND (later.qty_milli >= 0 OR stock_movements.qty_milli >= 0)))
  OR EXISTS (${ofSamePlace('other')}) AND NOT EXISTS (${ofSamePlace('earlier')} AND earlier.at < stock_movements.at))`;

/** How a variant stands at an outlet. */
export interface StockStanding {
  avgCost: number;
  onHandMilli: number;
}

interface Movement {
  id: string;
  type: string;
  qtyMilli: number;
  unitCost: number;
  /** What there is after a count, whatever came before. */
  balanceMilli: number | null;
}

/**
 * Counts the stock of a variant at an outlet anew, from all movements in their order. The average follows from that
 * order, and so does by how much somebody who counted the goods has found the books wrong: every device comes to the
 * same, and needs to tell nobody.
 */
export function replayMovements(database: AppDatabase, variantId: string, locationId: string): StockStanding {
  const place = [variantId, locationId];
  const movements = database.selectAll<Movement>(
    `SELECT id, type, qty_milli AS qtyMilli, unit_cost AS unitCost,
       iif(keeps_balance = 1, balance_after_milli, NULL) AS balanceMilli
     FROM stock_movements WHERE variant_id = ? AND location_id = ? ORDER BY at, keeps_balance, id`,
    place,
  );
  let onHandMilli = 0;
  let avgCost = movements[0]?.unitCost ?? 0;
  for (const { id, type, qtyMilli, unitCost, balanceMilli } of movements) {
    const movedMilli = balanceMilli === null ? qtyMilli : balanceMilli - onHandMilli;
    if (movedMilli !== qtyMilli) {
      const change = { qty_milli: movedMilli };
      writeSilently(database, () => updateKeepingTime(database, 'stock_movements', change, 'id = ?', [id]));
    }
    // Who counts learns nothing of what goods cost.
    if (type !== 'OPNAME') avgCost = movingAverageCost(onHandMilli, avgCost, movedMilli, unitCost);
    onHandMilli += movedMilli;
  }
  if (movements.length === 0) {
    database.execute('DELETE FROM stock_levels WHERE variant_id = ? AND location_id = ?', place);
  } else {
    database.execute(
      `INSERT INTO stock_levels (variant_id, location_id, on_hand_milli, avg_cost, updated_at) VALUES (?, ?, ?, ?, ?)
       ON CONFLICT (variant_id, location_id) DO UPDATE SET on_hand_milli = excluded.on_hand_milli, avg_cost = excluded.avg_cost`,
      [...place, onHandMilli, avgCost, nowIso()],
    );
  }
  return { avgCost, onHandMilli };
}
