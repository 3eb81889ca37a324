import * as v from 'valibot';
import { roundHalfAwayFromZero } from '../core/formats.ts';
import { listOf, readJson, wholeNumber } from '../core/json.ts';
import { sumOf } from '../core/sum-of.ts';

/** What a part of a package cost. A sold package keeps the list of its parts in `sale_items.components_json`. */
export interface StockLineCost {
  variantId: string;
  /** For one package. */
  qtyMilli: number;
  unitCost: number;
}

/** Rounded once at the end, so that small parts don't get lost. */
export const sumComponentCost = (lines: readonly StockLineCost[]): number =>
  roundHalfAwayFromZero(sumOf(lines.map(({ unitCost, qtyMilli }) => (unitCost * qtyMilli) / 1000)));

const storedParts = v.pipe(
  listOf(v.looseObject({})),
  v.array(v.object({ variantId: v.string(), qtyMilli: wholeNumber, unitCost: v.nullish(wholeNumber, 0) })),
);

/** Reads a stored list of parts. A damaged one counts as empty: half a list would move the wrong stock. */
export const parseStockLineCosts = (json: string | null): StockLineCost[] => readJson(json, storedParts) ?? [];
