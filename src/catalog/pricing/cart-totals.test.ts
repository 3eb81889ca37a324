import { expect, test } from 'vitest';
import { allocateByWeights, type CartTerms, cartTotals, type TotalsLine } from './cart-totals.ts';

test.each([
  { amount: 100, weights: [1, 1, 1], shares: [34, 33, 33] },
  { amount: 10, weights: [3, 1], shares: [8, 2] },
  { amount: 100, weights: [0, 5, 0], shares: [0, 100, 0] },
  { amount: 100, weights: [0, 0], shares: [0, 0] },
  { amount: 1_000_000_000, weights: [1_000_000_000, 1_000_000_000, 1], shares: [500_000_000, 500_000_000, 0] },
])('$amount over $weights is shared as $shares', ({ amount, weights, shares }) => {
  expect(allocateByWeights(amount, weights)).toEqual(shares);
});

const plain: CartTerms = { cartDiscount: null, roundingUnit: 0, taxRateBps: 0, taxInclusive: true };

const line = (unitPrice: number, more: Partial<TotalsLine> = {}): TotalsLine => ({
  key: 'l',
  unitPrice,
  qtyMilli: 1000,
  isTaxable: true,
  discount: null,
  promotionDiscount: 0,
  excluded: false,
  ...more,
});

test.each([
  {
    name: 'tax that is part of the price',
    lines: [line(111_000)],
    terms: { taxRateBps: 1100 },
    totals: { taxTotal: 11_000, grandTotal: 111_000 },
  },
  {
    name: 'tax on top, and a total in steps of 500',
    lines: [line(111_000)],
    terms: { taxRateBps: 1100, taxInclusive: false, roundingUnit: 500 },
    totals: { taxTotal: 12_210, roundingAdjustment: -210, grandTotal: 123_000 },
  },
  {
    name: 'a person discounts what the promotion has left, and the cart what both have left',
    lines: [
      line(100_000, { promotionDiscount: 20_000, discount: { type: 'PERCENT', value: 1000 } }),
      line(28_000, { isTaxable: false }),
    ],
    terms: { cartDiscount: { type: 'PERCENT', value: 1000 }, taxRateBps: 1000, taxInclusive: false },
    totals: { subtotal: 128_000, discountTotal: 28_000 + 10_000, taxTotal: 6_480, grandTotal: 96_480 },
  },
  {
    name: 'a line kept out of the cart discount still pays tax',
    lines: [line(50_000), line(10_000, { excluded: true })],
    terms: { cartDiscount: { type: 'AMOUNT', value: 60_000 }, taxRateBps: 1000, taxInclusive: false },
    totals: { discountTotal: 50_000, taxTotal: 1_000, grandTotal: 11_000 },
  },
  {
    name: 'discounts beyond the price make a line free, not negative',
    lines: [line(5_000, { promotionDiscount: 4_000, discount: { type: 'AMOUNT', value: 4_000 } })],
    terms: { cartDiscount: { type: 'AMOUNT', value: 1 } },
    totals: { discountTotal: 5_000, grandTotal: 0 },
  },
  {
    name: 'half a rupiah goes up in a sale and down in a return',
    lines: [line(1001, { qtyMilli: 500 }), line(-1001, { qtyMilli: 2500 })],
    terms: {},
    totals: { subtotal: 501 - 2503, grandTotal: -2002 },
  },
  { name: 'an empty cart', lines: [], terms: { roundingUnit: 500 }, totals: { subtotal: 0, grandTotal: 0 } },
] satisfies { name: string; lines: TotalsLine[]; terms: Partial<CartTerms>; totals: object }[])(
  '$name',
  ({ lines, terms, totals }) => {
    expect(cartTotals(lines, { ...plain, ...terms })).toMatchObject(totals);
  },
);
