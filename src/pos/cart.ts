import type { DiscountValue } from '../catalog/pricing/cart-totals.ts';
import type { FeeEntry } from './fee-kinds.ts';

/** Goods in the cashier's cart. */
export interface CartLine {
  variantId: string;
  /** The selling unit; null is the base unit. */
  uomId: string | null;
  /** Thousandths of that unit. */
  qtyMilli: number;
  discount: DiscountValue | null;
}

/** The sale that a cashier is putting together. */
export interface Cart {
  /** One for each variant and selling unit. */
  lines: readonly CartLine[];
  fees: readonly FeeEntry[];
  discount: DiscountValue | null;
  customerId: string | null;
  /** As typed; it may hold several codes. */
  couponText: string;
  /** What the cart was put aside as, if it was taken up again. */
  heldSale: HeldCart | null;
}

interface HeldCart {
  id: string;
  label: string | null;
}

export const emptyCart: Cart = {
  lines: [],
  fees: [],
  discount: null,
  customerId: null,
  couponText: '',
  heldSale: null,
};

/** What tells the lines of a cart apart. */
type CartLineId = Pick<CartLine, 'variantId' | 'uomId'>;

/**
 * Adds to a line or, with a negative quantity, takes from it. The same variant in the same unit stays one line, which
 * keeps its place and its discount. A line that runs out is gone.
 */
export function addCartLine(cart: Cart, line: CartLineId, qtyMilli = 1000): Cart {
  const known = cart.lines.find((other) => isSameLine(other, line));
  if (known) return changeLine(cart, line, { qtyMilli: known.qtyMilli + qtyMilli });
  const added = { variantId: line.variantId, uomId: line.uomId, qtyMilli, discount: null };
  return withLines(cart, [...cart.lines, added]);
}

export const changeLine = (
  cart: Cart,
  line: CartLineId,
  change: Partial<Pick<CartLine, 'qtyMilli' | 'discount'>>,
): Cart =>
  withLines(
    cart,
    cart.lines.map((other) => (isSameLine(other, line) ? { ...other, ...change } : other)),
  );

const isSameLine = (a: CartLineId, b: CartLineId): boolean => a.variantId === b.variantId && a.uomId === b.uomId;

/** With the last goods goes what was meant for them: a discount must not wait unseen for the next customer. */
function withLines(cart: Cart, lines: readonly CartLine[]): Cart {
  const sold = lines.filter(({ qtyMilli }) => qtyMilli >= 1);
  const { customerId, couponText } = cart;
  return sold.length > 0 ? { ...cart, lines: sold } : { ...emptyCart, customerId, couponText };
}
