import { useSyncExternalStore } from 'react';
import { type Cart, emptyCart } from '../cart.ts';

/** The cart at this counter; the cashier screen empties it when it is left. */
let openCart = emptyCart;
const watchers = new Set<() => void>();

export const currentCart = (): Cart => openCart;

export function changeCart(change: (cart: Cart) => Cart): void {
  openCart = change(openCart);
  for (const watcher of watchers) watcher();
}

export const useOpenCart = (): Cart => useSyncExternalStore(watch, currentCart);

function watch(watcher: () => void): () => void {
  watchers.add(watcher);
  return () => watchers.delete(watcher);
}
