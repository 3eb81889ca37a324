import { roundHalfAwayFromZero } from '../core/formats.ts';

/** A discount that a person gives: whole rupiah, or hundredths of a percent (1000 is 10 %). */
export interface DiscountValue {
  type: 'AMOUNT' | 'PERCENT';
  value: number;
}

/** What a discount takes off a total; never more than the total itself. */
export function discountAmount(total: number, discount: DiscountValue | null): number {
  if (!discount || total < 1) return 0;
  const amount = discount.type === 'AMOUNT' ? discount.value : bpsOf(total, discount.value);
  return Math.min(Math.max(amount, 0), total);
}

/** A share of an amount in basis points, in whole rupiah. */
export const bpsOf = (amount: number, basisPoints: number): number =>
  roundHalfAwayFromZero((amount * basisPoints) / 10_000);
