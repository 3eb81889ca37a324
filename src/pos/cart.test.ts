import { expect, test } from 'vitest';
import { addCartLine, changeLine, emptyCart } from './cart.ts';

const oil = { variantId: 'oil', uomId: null };
const oilByTheBox = { variantId: 'oil', uomId: 'box' };

test('goods join the line of their own unit, which keeps its place and its discount', () => {
  const discount = { type: 'AMOUNT', value: 500 } as const;
  const cart = changeLine(addCartLine(addCartLine(emptyCart, oil), oilByTheBox), oil, { discount });
  expect(addCartLine(cart, oil, 1500).lines).toEqual([
    { ...oil, qtyMilli: 2500, discount },
    { ...oilByTheBox, qtyMilli: 1000, discount: null },
  ]);
});

test('taking the last of the goods away removes their line and no other', () => {
  const cart = addCartLine(addCartLine(emptyCart, oil, 1500), oilByTheBox);
  const half = addCartLine(cart, oil, -1000);
  expect(half.lines.map(({ qtyMilli }) => qtyMilli)).toEqual([500, 1000]);
  expect(addCartLine(half, oil, -1000).lines).toEqual([{ ...oilByTheBox, qtyMilli: 1000, discount: null }]);
  expect(changeLine(half, oilByTheBox, { qtyMilli: 0 }).lines).toEqual([{ ...oil, qtyMilli: 500, discount: null }]);
});

test('an emptied cart keeps its customer, but neither discount nor fees for the next goods', () => {
  const cart = {
    ...addCartLine(emptyCart, oil),
    customerId: 'budi',
    discount: { type: 'AMOUNT', value: 5000 } as const,
    fees: [{ kind: 'SHIPPING', amount: 9000, note: null } as const],
  };
  expect(addCartLine(cart, oil, -1000)).toEqual({ ...emptyCart, customerId: 'budi' });
});
