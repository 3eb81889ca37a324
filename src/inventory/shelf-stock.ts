import type { AppDatabase } from '../core/database/database.ts';
import { nowIso } from '../core/time.ts';

/** Goods that have left the shelf before the books take them, such as parts on a vehicle that stands ready. */
export interface TakenGoods {
  variantId: string;
  qtyMilli: number;
  takenAt: string;
  /** When the books took them; null while they haven't. */
  bookedAt: string | null;
}

/** All goods of an outlet that the books hadn't taken yet at some time. */
type TakenGoodsHook = (database: AppDatabase, locationId: string, since: string) => TakenGoods[];

let registered: TakenGoodsHook = () => [];

/** For the room that takes goods in this way. */
export function registerTakenGoods(hook: TakenGoodsHook): void {
  registered = hook;
}

export const takenGoods: TakenGoodsHook = (database, locationId, since) => registered(database, locationId, since);

/** How much of some goods the books still held at a moment, although it was gone from the shelf. */
export const takenMilli = (taken: readonly TakenGoods[], variantId: string, at: string): number =>
  taken
    .filter((goods) => goods.variantId === variantId && goods.takenAt <= at && (goods.bookedAt ?? '~') > at)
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
