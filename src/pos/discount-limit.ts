import type { QuotedLine } from '../catalog/pricing/quote.ts';

type DiscountedLine = Pick<QuotedLine, 'gross' | 'lineDiscount' | 'promotionDiscount' | 'cartDiscountShare'>;

/**
 * Judges what people took off a cart, apart from promotions: each line against its own price, the cart's discount
 * against what the lines leave. Exactly the limit is allowed.
 */
export function checkCashierDiscountLimit(
  { lines }: { lines: readonly DiscountedLine[] },
  maxBps: number,
): { exceedsLimit: boolean; hasManualDiscount: boolean } {
  const ofLines = lines.map(({ gross, lineDiscount, promotionDiscount }) => {
    const automatic = Math.min(promotionDiscount, gross);
    return { amount: lineDiscount - automatic, base: gross - automatic };
  });
  const ofCart = {
    amount: lines.reduce((sum, { cartDiscountShare }) => sum + cartDiscountShare, 0),
    base: lines.reduce((sum, { gross, lineDiscount }) => sum + gross - lineDiscount, 0),
  };
  const given = [...ofLines, ofCart].filter(({ amount }) => amount > 0);
  return {
    exceedsLimit: given.some(({ amount, base }) => isAboveLimit(amount, base, maxBps)),
    hasManualDiscount: given.length > 0,
  };
}

export const isAboveLimit = (discount: number, base: number, maxBps: number): boolean =>
  discount * 10_000 > base * maxBps;
