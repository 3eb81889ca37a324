import type { AppDatabase } from '../core/database/database.ts';
import { nowIso } from '../core/time.ts';

/**
 * Goods that don't leave the shelf when the books take them: parts on a vehicle that stands ready do so before, and what was
 * paid for but hasn't come does so later.
 */
export interface TakenGoods {
  variantId: string;
  qtyMilli: number;
  /** Null while they haven't left. */
  takenAt: string | null;
  /** When the books took them, or they could be counted again: somebody worked on the vehicle. Null while neither is so. */
  bookedAt: string | null;
  /** Somebody is fitting them: nobody knows how many have left by now. */
  isInWork: boolean;
}

/** All such goods of an outlet of which shelf and books have told different things since some time. */
type TakenGoodsHook = (database: AppDatabase, locationId: string, since: string) => TakenGoods[];

let registered: TakenGoodsHook = () => [];

/** For the room that takes goods in this way. */
export function registerTakenGoods(hook: TakenGoodsHook): void {
  registered = hook;
}

export const takenGoods: TakenGoodsHook = (database, locationId, since) => registered(database, locationId, since);

/** How much more of some goods the books held at a moment than lay on the shelf. */
export function takenMilli(taken: readonly TakenGoods[], variantId: string, at: string): number {
  const isPast = (time: string | null) => Number(time !== null && time <= at);
  return taken
    .filter((goods) => goods.variantId === variantId)
    .reduce((sum, { qtyMilli, takenAt, bookedAt }) => sum + qtyMilli * (isPast(takenAt) - isPast(bookedAt)), 0);
}

export const inWorkMilli = (taken: readonly TakenGoods[], variantId: string): number =>
  taken
    .filter((goods) => goods.isInWork && goods.variantId === variantId)
    .reduce((sum, { qtyMilli }) => sum + qtyMilli, 0);

/** Some goods at an earlier moment, as far as this device knows. */
interface StockThen {
  /** What should have lain on the shelf. */
  shelfMilli: number;
  /** The sum of all movements up to that moment. */
  bookMilli: number;
}

export function stockAt(
  database: AppDatabase,
  variantId: string,
  locationId: string,
  at: string,
  taken: readonly TakenGoods[],
): StockThen {
  const { onHandMilli, sinceMilli, aheadMilli } = database.selectOne(
    `SELECT coalesce((SELECT on_hand_milli FROM stock_levels WHERE variant_id = ?1 AND location_id = ?2), 0) AS onHandMilli,
       total(iif(at <= ?4, qty_milli, 0)) AS sinceMilli, total(iif(at > ?4, qty_milli, 0)) AS aheadMilli
     FROM stock_movements WHERE variant_id = ?1 AND location_id = ?2 AND at > ?3`,
    [variantId, locationId, at, nowIso()],
  ) as { onHandMilli: number; sinceMilli: number; aheadMilli: number };
  return {
    // What is known has happened, also when a clock that is ahead has dated it.
    shelfMilli: onHandMilli - sinceMilli - takenMilli(taken, variantId, at),
    bookMilli: onHandMilli - sinceMilli - aheadMilli,
  };
}
