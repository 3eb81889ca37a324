import { expect, test } from 'vitest';
import { type DiscountValue, discountAmount } from './discounts.ts';

test.each<[number, DiscountValue | null, number]>([
  [33_333, { type: 'PERCENT', value: 1500 }, 5000],
  [30, { type: 'PERCENT', value: 500 }, 2],
  [30_000, { type: 'AMOUNT', value: 50_000 }, 30_000],
  [30_000, { type: 'AMOUNT', value: -1 }, 0],
  [-5, { type: 'AMOUNT', value: 10 }, 0],
  [30_000, null, 0],
])('%i less %o takes off %i', (total, discount, amount) => {
  expect(discountAmount(total, discount)).toBe(amount);
});
