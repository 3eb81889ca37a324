import { expect, test } from 'vitest';
import { addCartLine, changeLine, emptyCart } from './cart.ts';

const oil = { variantId: 'oil', uomId: null };
const oilByTheBox = { variantId: 'oil', uomId: 'box' };

test('taking the last of the goods away removes their line and no other', () => {
  const cart = addCartLine(addCartLine(emptyCart, oil, 1500), oilByTheBox);
  const half = addCartLine(cart, oil, -1000);
  expect(half.lines.map(({ qtyMilli }) => qtyMilli)).toEqual([500, 1000]);
  expect(addCartLine(half, oil, -1000).lines).toEqual([{ ...oilByTheBox, qtyMilli: 1000, discount: null }]);
  expect(changeLine(half, oilByTheBox, { qtyMilli: 0 }).lines).toEqual([{ ...oil, qtyMilli: 500, discount: null }]);
});
