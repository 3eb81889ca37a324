import { useState } from 'react';
import { type Cart, emptyCart } from '../cart.ts';

/** Outlives its screen: a stray tap on "back" must not cost a customer's ten lines. */
let openCart = emptyCart;

/** The cart of this device. Each change starts from what the cart is by then, not from what the screen shows. */
export function useOpenCart() {
  const [cart, show] = useState(openCart);
  const changeCart = (step: (cart: Cart) => Cart) => {
    openCart = step(openCart);
    show(openCart);
  };
  return [cart, changeCart] as const;
}

export type ChangeCart = ReturnType<typeof useOpenCart>[1];
