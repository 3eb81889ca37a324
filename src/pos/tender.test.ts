import { expect, test } from 'vitest';
import { computeTender, type PaymentInput, withoutChange } from './tender.ts';

const cash = (amount: number): PaymentInput => ({ method: 'CASH', amount });
const transfer = (amount: number): PaymentInput => ({ method: 'TRANSFER', amount });

test.each([
  { total: 100_000, paid: [], applied: 0, change: 0, due: 100_000, kept: [] },
  { total: 0, paid: [cash(5_000)], applied: 0, change: 5_000, due: 0, kept: [0] },
  {
    total: 100_000,
    paid: [transfer(60_000), cash(50_000)],
    applied: 100_000,
    change: 10_000,
    due: 0,
    kept: [60_000, 40_000],
  },
  {
    total: 110_000,
    paid: [cash(30_000), cash(100_000)],
    applied: 110_000,
    change: 20_000,
    due: 0,
    kept: [10_000, 100_000],
  },
  {
    total: 50_000,
    paid: [cash(20_000), cash(20_000), cash(50_000)],
    applied: 50_000,
    change: 40_000,
    due: 0,
    kept: [0, 0, 50_000],
  },
  // Nobody gets cash back for a transfer.
  { total: 50_000, paid: [cash(10_000), transfer(60_000)], applied: 60_000, change: 10_000, due: 0, kept: [0, 60_000] },
])('$paid for $total', ({ total, paid, kept, ...summary }) => {
  const tender = computeTender(total, paid);
  expect(tender).toMatchObject(summary);
  expect(withoutChange(paid, tender.change).map((payment) => payment.kept)).toEqual(kept);
});
