import { expect, test } from 'vitest';
import type { CommissionRule } from './best-rule.ts';
import { type CommissionTerms, earnedCommission, type SoldWork } from './line-commission.ts';

const rule = (change: Partial<CommissionRule>): CommissionRule => ({
  id: 'rule',
  staff_user_id: null,
  scope: 'ALL',
  target_id: null,
  type: 'PERCENT',
  value: 1000,
  active: 1,
  created_at: '2026-01-01',
  updated_at: '2026-01-01',
  deleted_at: null,
  version: 1,
  ...change,
});

const work = (change: Partial<SoldWork> = {}): SoldWork => ({
  saleId: 'sale',
  staffUserId: 'joko',
  variantId: 'tune-up',
  categoryId: 'engine',
  promotionId: null,
  isOrderPart: false,
  qtyMilli: 1000,
  refundedQtyMilli: 0,
  value: 100_000,
  ...change,
});

const terms = (rules: CommissionRule[], change: Partial<CommissionTerms> = {}): CommissionTerms => ({
  rules,
  commissionOnParts: false,
  packages: null,
  ...change,
});

test.each<[string, Partial<SoldWork>, Partial<CommissionRule>, base: number, commission: number]>([
  ['half of it was returned', { qtyMilli: 2000, refundedQtyMilli: 1000 }, {}, 50_000, 5000],
  ['more was returned than sold', { refundedQtyMilli: 3000 }, {}, 0, 0],
  ['nothing was sold', { qtyMilli: 0 }, {}, 0, 0],
  ['half a rupiah counts as a whole one', { value: 12_345 }, {}, 12_345, 1235],
  [
    'the base is rounded before its share',
    { value: 25, qtyMilli: 2000, refundedQtyMilli: 1000 },
    { value: 5000 },
    13,
    7,
  ],
  ['an amount for each unit', { qtyMilli: 1500 }, { type: 'AMOUNT', value: 5000 }, 100_000, 7500],
  [
    'more than a number can hold',
    { value: 9_007_199_254_740_991 },
    { value: 9999 },
    9_007_199_254_740_991,
    9_006_298_534_815_517,
  ],
])('what a line earns: %s', (_, line, change, base, commission) => {
  expect(earnedCommission(terms([rule(change)]), work(line))).toMatchObject({ base, commission });
});

const forAll = rule({ id: 'all' });
const forAllByJoko = rule({ id: 'all, Joko', staff_user_id: 'joko' });
const forEngine = rule({ id: 'engine', scope: 'CATEGORY', target_id: 'engine' });
const forEngineByJoko = rule({ id: 'engine, Joko', scope: 'CATEGORY', target_id: 'engine', staff_user_id: 'joko' });
const forTuneUp = rule({ id: 'tune-up', scope: 'VARIANT', target_id: 'tune-up' });
const newer = { updated_at: '2026-02-01' };

test.each<[string, CommissionRule[], Partial<SoldWork>, winner: string | undefined]>([
  ['one service before a category', [forTuneUp, forEngineByJoko, forAll], {}, 'tune-up'],
  ['a category before all, whoever it names', [forAllByJoko, forEngine], {}, 'engine'],
  ['one person before everybody', [forEngineByJoko, { ...forEngine, ...newer }], {}, 'engine, Joko'],
  ['the newer of two', [forEngine, { ...forEngine, id: 'newer', ...newer }, forAll], {}, 'newer'],
  ['the first of two equal ones', [forEngine, { ...forEngine, id: 'second' }], {}, 'engine'],
  ['none that is for somebody else', [forAllByJoko, forEngineByJoko], { staffUserId: 'budi' }, undefined],
  ['none for a category, without one', [rule({ scope: 'CATEGORY' })], { categoryId: null }, undefined],
  ['a part of an order only by a special rule', [forAll], { isOrderPart: true }, undefined],
  ['a part of an order by its category', [forAll, forEngine], { isOrderPart: true }, 'engine'],
])('the rule that counts: %s', (_, rules, line, winner) => {
  expect(earnedCommission(terms(rules), work(line)).rule?.id).toBe(winner);
});

test('parts of orders earn by the rule for all where the workshop says so', () => {
  const onParts = terms([forAll], { commissionOnParts: true });
  expect(earnedCommission(onParts, work({ isOrderPart: true })).commission).toBe(10_000);
});
