import { roundHalfAwayFromZero } from '../core/formats.ts';
import { requireWhole } from '../inventory/whole-units.ts';

/**
 * Reads a typed quantity as thousandths: "1,5" is 1500. Both marks are decimal marks here, so that "1.000" is one
 * unit and not a thousand. Null when the text is no quantity.
 */
export function parseQtyMilli(text: string): number | null {
  const parts = /^(\d{1,5})(?:[.,](\d{1,3}))?$/.exec(text.trim());
  return parts && Number(parts[1]) * 1000 + Number((parts[2] ?? '').padEnd(3, '0'));
}

/** For what is sold in pieces or boxes. */
export const requireWholeUnits = (qtyMilli: number, unitCode: string | null): void =>
  requireWhole(true, qtyMilli, `Jumlah ${unitCode ?? 'pcs'} harus bilangan bulat`, 'quantity');

/** An amount for one unit, taken times thousandths of it. */
export const scaleMilli = (amount: number, qtyMilli: number): number =>
  roundHalfAwayFromZero((amount * qtyMilli) / 1000);

/** What stock is worth. Stock below zero is a debt of counting, not of money. */
export const stockValueOf = (onHandMilli: number, unitCost: number): number =>
  onHandMilli < 1 ? 0 : scaleMilli(unitCost, onHandMilli);
