import { invalidError } from '../core/errors.ts';

const isGoods = "i.item_type IN ('STOCKED_GOOD', 'COMPOSITE')";

/** SQL about an item "i" and its unit "u": of one there are no parts, as there are of a litre and of an hour's work. */
export const isUndividedSql = `(${isGoods} AND u.fractional IS NOT 1)`;

/** The same for what orders and packages hold: goods for which nobody has named a unit may be oil, and stand there by 0,8. */
export const isInPiecesSql = `(${isGoods} AND u.fractional IS 0)`;

/**
 * Nobody has 1,2 filters: whoever newly says how many of such goods come, go or belong together says a whole number. What was
 * said before stays as it is.
 */
export const isBroken = (isUndivided: boolean, qtyMilli: number): boolean => isUndivided && qtyMilli % 1000 !== 0;

export function requireWhole(isUndivided: boolean, qtyMilli: number, message: string, field?: string): void {
  if (isBroken(isUndivided, qtyMilli)) throw invalidError(message, field);
}
