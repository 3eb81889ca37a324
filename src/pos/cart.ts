import { type CartLine, cartLineMerge } from '../catalog/pricing/cart-lines.ts';
import type { DiscountValue } from '../catalog/pricing/cart-totals.ts';
import type { FeeEntry } from './fee-kinds.ts';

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

export interface HeldCart {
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
export type CartLineId = Pick<CartLine, 'variantId' | 'uomId'>;

/** Adds to a line or, with a negative quantity, takes from it. A line that runs out is gone. */
export const addCartLine = (cart: Cart, line: CartLineId, qtyMilli = 1000): Cart => ({
  ...cart,
  lines: withoutEmpty(cartLineMerge(cart.lines, { variantId: line.variantId, uomId: line.uomId, qtyMilli })),
});

export const changeLine = (
  cart: Cart,
  { variantId, uomId }: CartLineId,
  change: Partial<Pick<CartLine, 'qtyMilli' | 'discount'>>,
): Cart => ({
  ...cart,
  lines: withoutEmpty(
    cart.lines.map((line) => (line.variantId === variantId && line.uomId === uomId ? { ...line, ...change } : line)),
  ),
});

const withoutEmpty = (lines: readonly CartLine[]): CartLine[] => lines.filter(({ qtyMilli }) => qtyMilli >= 1);
