import { expect, test } from 'vitest';
import { parseQtyMilli, scaleMilli, stockValueOf } from './quantities.ts';

test.each([
  ['1,5', 1500],
  ['0.25', 250],
  [' 2 ', 2000],
  ['1.000', 1000],
  ['12.345', 12_345],
  ['0', 0],
  ['', null],
  ['123456', null],
  ['1,2345', null],
  ['1,', null],
  ['-1', null],
  ['1,5kg', null],
])('the typed quantity "%s"', (text, expected) => {
  expect(parseQtyMilli(text)).toBe(expected);
});

test.each([
  [1001, 500, 501],
  [-1001, 500, -501],
  [3500, 12_000, 42_000],
])('%i for one, taken times %i thousandths', (amount, qtyMilli, expected) => {
  expect(scaleMilli(amount, qtyMilli)).toBe(expected);
});

test('stock below zero is worth nothing', () => {
  expect([stockValueOf(1500, 333), stockValueOf(-1500, 333)]).toEqual([500, 0]);
});
