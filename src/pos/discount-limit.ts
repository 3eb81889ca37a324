import { bpsOf } from '../catalog/pricing/cart-totals.ts';
import type { QuotedLine } from '../catalog/pricing/quote.ts';
import type { Permission } from '../core/config/roles.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { sumOf } from '../core/sum-of.ts';

/** Money that somebody takes off, and what it is taken from. */
interface ManualDiscount {
  amount: number;
  base: number;
}

type DiscountedLine = Pick<QuotedLine, 'gross' | 'lineDiscount' | 'promotionDiscount' | 'cartDiscountShare'>;

/**
 * What people took off a cart, apart from promotions: that of each line counts against its own price, the cart's against
 * what the lines leave.
 */
export function manualDiscounts({ lines }: { lines: readonly DiscountedLine[] }): ManualDiscount[] {
  const ofLines = lines.map(({ gross, lineDiscount, promotionDiscount }) => {
    const automatic = Math.min(promotionDiscount, gross);
    return { amount: lineDiscount - automatic, base: gross - automatic };
  });
  const ofCart = {
    amount: sumOf(lines.map(({ cartDiscountShare }) => cartDiscountShare)),
    base: sumOf(lines.map(({ gross, lineDiscount }) => gross - lineDiscount)),
  };
  return [...ofLines, ofCart].filter(({ amount }) => amount > 0);
}

/**
 * The right that discounts take: up to the store's limit a cashier's, above it a supervisor's. Whoever gives a discount,
 * or shows what it will take, asks here.
 */
export function checkCashierDiscountLimit(context: RequestContext, discounts: readonly ManualDiscount[]): Permission {
  const { max_cashier_discount_bps: maxBps } = requireBusinessProfile(context);
  // Rounded as the discount itself: who may give 10 % can give 10 % of any price.
  const exceedsLimit = discounts.some(({ amount, base }) => amount > bpsOf(base, maxBps));
  return exceedsLimit ? 'sales.discount.unlimited' : 'sales.discount';
}
