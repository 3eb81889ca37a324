import { formatQtyMilli } from '../core/formats.ts';

/** The units in which a sold line can be counted. */
export interface SoldUnits {
  /** The unit in which the customer bought, and how many thousandths of the base unit it holds. */
  uomCode: string | null;
  uomFactorMilli: number | null;
  /** The base unit. */
  unit: string | null;
  isFractional: boolean;
}

/** By how much one tap changes the returned quantity, in base units. */
export function refundStepMilli({ uomCode, uomFactorMilli, isFractional }: SoldUnits): number {
  if (uomCode && uomFactorMilli) return uomFactorMilli;
  return isFractional ? 500 : 1000;
}

/** "2 dus" when these are whole, else "30 pcs". */
export function refundQtyText({ uomCode, uomFactorMilli, unit }: SoldUnits, qtyMilli: number): string {
  if (uomCode && uomFactorMilli && qtyMilli % uomFactorMilli === 0) {
    return `${formatQtyMilli((qtyMilli * 1000) / uomFactorMilli)} ${uomCode}`;
  }
  return `${formatQtyMilli(qtyMilli)} ${unit ?? ''}`.trim();
}
