import { expect, test } from 'vitest';
import { bestPromotion, type PromotionLine, type PromotionRule, promotionEligible } from './promotions.ts';

const promotion = (more: Partial<PromotionRule>): PromotionRule => ({
  id: 'p',
  name: 'Promo',
  type: 'PERCENT_OFF',
  scope: 'ALL',
  targetIds: new Set(),
  value: 1000,
  ...more,
});

const lateFriday = { timeFrom: '22:00', timeTo: '02:00', weekdays: [5] };

// 2026-01-02 is a Friday; the times are those of Jakarta, seven hours before UTC.
test.each([
  { rule: lateFriday, at: '2026-01-02T23:00', runs: true },
  { rule: lateFriday, at: '2026-01-03T01:00', runs: true },
  { rule: lateFriday, at: '2026-01-02T01:00', runs: false },
  { rule: lateFriday, at: '2026-01-03T23:00', runs: false },
  { rule: lateFriday, at: '2026-01-02T12:00', runs: false },
  { rule: { timeFrom: '08:00', timeTo: '12:00' }, at: '2026-01-02T08:00', runs: true },
  { rule: { timeFrom: '08:00', timeTo: '12:00' }, at: '2026-01-02T12:00', runs: false },
  { rule: { timeFrom: '08:00', timeTo: 'noon' }, at: '2026-01-02T23:59', runs: true },
  { rule: { startsAt: '2026-01-02' }, at: '2026-01-02T06:59', runs: false },
  { rule: { startsAt: '2026-01-02' }, at: '2026-01-02T07:00', runs: true },
  { rule: { endsAt: '2026-01-02' }, at: '2026-01-02T07:01', runs: false },
  { rule: { usageLimit: 3, usageCount: 2 }, at: '2026-01-02T12:00', runs: true },
  { rule: { usageLimit: 3, usageCount: 3 }, at: '2026-01-02T12:00', runs: false },
  { rule: { code: 'Hemat' }, at: '2026-01-02T12:00', runs: true },
  { rule: { code: 'Lebaran' }, at: '2026-01-02T12:00', runs: false },
])('$rule at $at: $runs', ({ rule, at, runs }) => {
  expect(promotionEligible(promotion(rule), new Date(at), ['HEMAT'])).toBe(runs);
});

const oil: PromotionLine = { variantId: 'oil', categoryId: 'fluids', price: 10_000, qtyMilli: 7000 };
const buyTwoGetOne = { type: 'BUY_X_GET_Y', buyQty: 2, getQty: 1 };

test.each([
  { rules: [{ value: 1000 }], discount: 7_000 },
  { rules: [{ type: 'AMOUNT_OFF', value: 1_500 }], discount: 10_500 },
  { rules: [{ type: 'AMOUNT_OFF', value: 15_000 }], discount: 70_000 },
  { rules: [buyTwoGetOne], discount: 20_000 },
  { rules: [{ ...buyTwoGetOne, getQty: 0 }], discount: undefined },
  { rules: [{ minQtyMilli: 7000 }], discount: 7_000 },
  { rules: [{ minQtyMilli: 7001 }], discount: undefined },
  { rules: [{ scope: 'CATEGORY', targetIds: new Set(['fluids']) }], discount: 7_000 },
  { rules: [{ scope: 'CATEGORY', targetIds: new Set(['oil']) }], discount: undefined },
  { rules: [{ scope: 'VARIANT', targetIds: new Set(['oil']) }], discount: 7_000 },
  { rules: [{ value: 500 }, buyTwoGetOne, { value: 1000 }], discount: 20_000 },
])('$rules take $discount off 7 cans at 10.000', ({ rules, discount }) => {
  expect(bestPromotion(rules.map(promotion), oil)?.discount).toBe(discount);
});

test('of two equal promotions the earlier one is used', () => {
  const rules = [promotion({ id: 'first' }), promotion({ id: 'second' })];
  expect(bestPromotion(rules, oil)?.promotion.id).toBe('first');
});
