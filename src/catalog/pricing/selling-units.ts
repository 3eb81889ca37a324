import { formatQtyMilli } from '../../core/formats.ts';
import { scaleMilli } from '../quantities.ts';
import type { VariantUnitEntry } from '../variant-units.ts';

/** A unit without a price of its own costs what its contents cost. */
export const sellingUnitPrice = (
  { sellPrice, factorMilli }: Pick<VariantUnitEntry, 'sellPrice' | 'factorMilli'>,
  basePrice: number,
): number => sellPrice ?? scaleMilli(basePrice, factorMilli);

export interface SellingUnitChoice {
  /** Null is the base unit. */
  unit: VariantUnitEntry | null;
  title: string;
  subtitle: string;
  price: number;
}

/** The units in which a cashier can sell a variant. With a single choice there is nothing to ask. */
export function sellingUnitChoices(
  units: readonly VariantUnitEntry[],
  basePrice: number,
  baseUnitCode: string | null,
): SellingUnitChoice[] {
  const baseUnit = baseUnitCode ?? 'pcs';
  const others = units
    .filter(({ forSale }) => forSale)
    .map((unit) => ({
      unit,
      title: `${unit.name} (${unit.code})`,
      subtitle: `Isi ${formatQtyMilli(unit.factorMilli)} ${baseUnit}`,
      price: sellingUnitPrice(unit, basePrice),
    }));
  return [{ unit: null, title: baseUnit, subtitle: 'Satuan dasar', price: basePrice }, ...others];
}

/** What one tap or scan adds. Null where a person must say how much: loose goods, sold in their base unit. */
export const quantityOfOneTap = (isFractional: boolean, unit: VariantUnitEntry | null): number | null =>
  isFractional && unit === null ? null : 1000;
