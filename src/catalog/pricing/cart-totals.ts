import { roundHalfAwayFromZero } from '../../core/formats.ts';
import { sumOf } from '../../core/sum-of.ts';
import { scaleMilli } from '../quantities.ts';

/** What a person takes off a line or a cart: whole rupiah, or basis points of what is left to pay. */
export interface DiscountValue {
  type: 'AMOUNT' | 'PERCENT';
  value: number;
}

export interface TotalsLine {
  key: string;
  unitPrice: number;
  /** In the unit that the price is for. */
  qtyMilli: number;
  isTaxable: boolean;
  discount: DiscountValue | null;
  /** What promotions and sale hooks take off before anybody gives a discount. */
  promotionDiscount: number;
  /** Such a line bears no share of the cart discount. */
  excluded: boolean;
}

export interface CartTerms {
  cartDiscount: DiscountValue | null;
  /** The grand total is a multiple of it; 0 and 1 leave the sum as it is. */
  roundingUnit: number;
  taxRateBps: number;
  taxInclusive: boolean;
}

export interface LineTotals {
  key: string;
  gross: number;
  /** Promotions, hook discounts and the line's own discount together. */
  lineDiscount: number;
  cartDiscountShare: number;
  net: number;
  tax: number;
  total: number;
}

export interface CartTotals {
  lines: LineTotals[];
  subtotal: number;
  discountTotal: number;
  taxTotal: number;
  roundingAdjustment: number;
  grandTotal: number;
}

export function cartTotals(
  cart: readonly TotalsLine[],
  { cartDiscount, roundingUnit, taxRateBps, taxInclusive }: CartTerms,
): CartTotals {
  const reduced = cart.map((line) => {
    const gross = scaleMilli(line.unitPrice, line.qtyMilli);
    const promotion = atMost(gross, line.promotionDiscount);
    const lineDiscount = promotion + discountAmount(gross - promotion, line.discount);
    return { gross, lineDiscount, net: gross - lineDiscount };
  });
  const weights = reduced.map(({ net }, index) => (cart[index]?.excluded ? 0 : net));
  const shares = allocateByWeights(discountAmount(sumOf(weights), cartDiscount), weights);

  const lines = cart.map(({ key, isTaxable }, index): LineTotals => {
    const { gross, lineDiscount, net: netBeforeShare } = reduced[index] as (typeof reduced)[number];
    const cartDiscountShare = shares[index] as number;
    const net = netBeforeShare - cartDiscountShare;
    const tax = isTaxable && net > 0 ? taxOf(net, taxRateBps, taxInclusive) : 0;
    return { key, gross, lineDiscount, cartDiscountShare, net, tax, total: taxInclusive ? net : net + tax };
  });

  const sum = sumOf(lines.map(({ total }) => total));
  const grandTotal = roundToUnit(sum, roundingUnit);
  return {
    lines,
    subtotal: sumOf(lines.map(({ gross }) => gross)),
    discountTotal: sumOf(lines.map(({ lineDiscount, cartDiscountShare }) => lineDiscount + cartDiscountShare)),
    taxTotal: sumOf(lines.map(({ tax }) => tax)),
    roundingAdjustment: grandTotal - sum,
    grandTotal,
  };
}

/**
 * Splits a whole amount in proportion to the weights, so that the parts add up to it again: what rounding down leaves
 * over goes one by one to the largest fractions, the earlier line first.
 */
export function allocateByWeights(amount: number, weights: readonly number[]): number[] {
  const total = sumOf(weights);
  if (total <= 0) return weights.map(() => 0);
  const exact = weights.map((weight) => (amount * weight) / total);
  const shares = exact.map(Math.floor);
  const byFraction = exact
    .map((share, index) => ({ index, fraction: share - Math.floor(share) }))
    .sort((a, b) => b.fraction - a.fraction);
  for (const { index } of byFraction.slice(0, amount - sumOf(shares))) shares[index] = (shares[index] as number) + 1;
  return shares;
}

/** A discount in rupiah, never more than what it is taken from. */
export function discountAmount(base: number, discount: DiscountValue | null): number {
  if (!discount) return 0;
  return atMost(base, discount.type === 'AMOUNT' ? discount.value : bpsOf(base, discount.value));
}

/** Basis points of an amount: 1100 of them are 11 %. */
export const bpsOf = (amount: number, bps: number): number => roundHalfAwayFromZero((amount * bps) / 10_000);

/** A reduction kept between nothing and the price that it lowers. */
export const atMost = (price: number, reduction: number): number => Math.max(0, Math.min(reduction, price));

const taxOf = (net: number, rateBps: number, inclusive: boolean): number =>
  inclusive ? net - roundHalfAwayFromZero((net * 10_000) / (rateBps + 10_000)) : bpsOf(net, rateBps);

const roundToUnit = (sum: number, unit: number): number => (unit > 1 ? unit * roundHalfAwayFromZero(sum / unit) : sum);
