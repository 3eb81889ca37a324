import type { DiscountValue } from './cart-totals.ts';

/** Goods in the cashier's cart. */
export interface CartLine {
  variantId: string;
  /** The selling unit; null is the base unit. */
  uomId: string | null;
  /** Thousandths of that unit. */
  qtyMilli: number;
  discount: DiscountValue | null;
}

/** Adds goods to a cart. The same variant in the same unit grows its line, which keeps its place and its discount. */
export function cartLineMerge(cart: readonly CartLine[], added: Omit<CartLine, 'discount'>): CartLine[] {
  const index = cart.findIndex(({ variantId, uomId }) => variantId === added.variantId && uomId === added.uomId);
  const line = cart[index];
  if (!line) return [...cart, { ...added, discount: null }];
  return cart.with(index, { ...line, qtyMilli: line.qtyMilli + added.qtyMilli });
}
