import { useSyncExternalStore } from 'react';
import { Draft } from '../../screen_pieces/drafts.ts';
import { type Cart, emptyCart } from '../cart.ts';

export interface OpenSale {
  cart: Cart;
  /** The cart has it from its first goods on: whatever happens on the way, it is sold once. */
  paymentKey: string;
}

const noSale: OpenSale = { cart: emptyCart, paymentKey: '' };

/** The sale at this counter. The cashier screen opens it, and drops it when it is left. */
export const openSale = new Draft('cart', noSale);

export const currentCart = (): Cart => openSale.current().cart;

export const useOpenCart = (): Cart => useSyncExternalStore(openSale.watch, currentCart);

export const changeCart = (change: (cart: Cart) => Cart): void =>
  openSale.change(({ cart, paymentKey }) => {
    const changed = change(cart);
    if (changed === emptyCart) return noSale;
    return { cart: changed, paymentKey: cart.lines.length > 0 ? paymentKey : `sale-${crypto.randomUUID()}` };
  });

/** Empties the cart that was sold, but remembers its key: the cashier still has to read what the customer gets back. */
export const clearSoldCart = (): void => openSale.change(({ paymentKey }) => ({ cart: emptyCart, paymentKey }));
