import { expect, test } from 'vitest';
import { type CartLine, cartLineMerge } from './cart-lines.ts';

test('goods join the line of their own unit, which keeps its place and its discount', () => {
  const pieces: CartLine = {
    variantId: 'bolt',
    uomId: null,
    qtyMilli: 1000,
    discount: { type: 'AMOUNT', value: 500 },
  };
  const boxes: CartLine = { variantId: 'bolt', uomId: 'dus', qtyMilli: 1000, discount: null };

  const cart = cartLineMerge([pieces], { variantId: 'bolt', uomId: 'dus', qtyMilli: 1000 });
  expect(cart).toEqual([pieces, boxes]);
  expect(cartLineMerge(cart, { variantId: 'bolt', uomId: null, qtyMilli: 1500 })).toEqual([
    { ...pieces, qtyMilli: 2500 },
    boxes,
  ]);
});
