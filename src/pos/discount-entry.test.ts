import { expect, test } from 'vitest';
import { discountFieldText, discountText, parseDiscount } from './discount-entry.ts';

test.each([
  ['PERCENT', '12,5', 1250],
  ['PERCENT', '12.345', 1235],
  ['PERCENT', ' 100 ', 10_000],
  ['PERCENT', '100,01', null],
  ['PERCENT', '0', null],
  ['PERCENT', '1,2,3', null],
  ['AMOUNT', '15.000', 15_000],
  ['AMOUNT', '0', null],
  ['AMOUNT', '-5000', null],
  ['AMOUNT', '', null],
] as const)('%s "%s" is %s', (type, text, value) => {
  expect(parseDiscount(type, text)).toEqual(value && { type, value });
});

test('a discount comes back into the field as it was typed', () => {
  expect(discountFieldText({ type: 'PERCENT', value: 1000 })).toBe('10');
  expect(discountFieldText({ type: 'PERCENT', value: 1250 })).toBe('12.5');
  expect(discountText({ type: 'PERCENT', value: 1250 })).toBe('12.5%');
  expect(discountFieldText({ type: 'AMOUNT', value: 15_000 })).toBe('15.000');
});
