/*
 * Holds the notation of amounts, quantities, file sizes and lists to examples: points between
 * thousands, a comma before decimals. Most cases are tables of an input and the exact text
 * expected for it.
 */
import { expect, test } from 'vitest';
import {
  formatBytes,
  formatQtyMilli,
  formatRupiah,
  groupThousands,
  isIndonesia,
  joinWithAnd,
  moneyFieldText,
  prefixRupiah,
  roundHalfAwayFromZero,
} from './formats.ts';

test.each([
  [0, '0'],
  [999, '999'],
  [1000, '1.000'],
  [100_000, '100.000'],
  [-5000, '-5.000'],
  [1_000_000_000_000, '1.000.000.000.000'],
])('%d is written %s', (value, text) => {
  expect(groupThousands(value)).toBe(text);
});

test('the sign of an amount stands before the currency on screens, after it in reports', () => {
  expect([formatRupiah(15_000), formatRupiah(-2500), formatRupiah(0)]).toEqual(['Rp15.000', '-Rp2.500', 'Rp0']);
  expect([prefixRupiah(1500), prefixRupiah(-1000)]).toEqual(['Rp1.500', 'Rp-1.000']);
});

// Zeros at the end of the fraction go, those before its digits stay: 1005 leaves 5, padded to
// "005". Whole units aren't grouped here, hence "12345".
test.each([
  [0, '0'],
  [1, '0,001'],
  [1000, '1'],
  [1005, '1,005'],
  [1250, '1,25'],
  [-1500, '-1,5'],
  [12_345_000, '12345'],
])('a quantity of %d thousandths is written %s', (qtyMilli, text) => {
  expect(formatQtyMilli(qtyMilli)).toBe(text);
});

// "1.2345" is "1.234" with one more digit typed, "1.25" is "1.250" with one deleted; both are
// grouped anew. One or two digits behind a comma are cents and go, while the three in "12,500" are
// thousands. Sixteen digits are cut to twelve.
test.each([
  ['1234', '1.234'],
  ['1.2345', '12.345'],
  ['1.25', '125'],
  ['125,', '125'],
  ['Rp 125.000,00', '125.000'],
  ['125.000,5 ', '125.000'],
  ['Rp125.000,-', '125.000'],
  ['1,250,000', '1.250.000'],
  ['12,500', '12.500'],
  [' 45,000.00 ', '45.000'],
  ['1,250,000.5', '1.250.000'],
  ['007', '7'],
  ['000', '0'],
  ['abc', ''],
  ['', ''],
  ['1234567890123456', '123.456.789.012'],
])('a money field turns "%s" into "%s"', (typed, text) => {
  expect(moneyFieldText(typed)).toBe(text);
});

// Rounding -0.4 first gives -0, which `toBe` tells from 0.
test.each([
  [2.5, 3],
  [-2.5, -3],
  [-2.4, -2],
  [-0.4, 0],
])('%d is rounded to %d', (value, rounded) => {
  expect(roundHalfAwayFromZero(value)).toBe(rounded);
});

// One byte below a mebibyte still counts in KB, hence "1024 KB".
test.each([
  [1023, '1 KB'],
  [1_048_575, '1024 KB'],
  [1_048_576, '1,0 MB'],
  [1_073_741_824, '1,00 GB'],
])('%i bytes read "%s"', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});

test('lists end with "&"', () => {
  expect([[], ['a'], ['a', 'b'], ['a', 'b', 'c']].map(joinWithAnd)).toEqual(['', 'a', 'a & b', 'a, b & c']);
});

test('only "ID" and nothing at all mean Indonesia', () => {
  expect([null, '', 'ID', 'id', 'MY'].map(isIndonesia)).toEqual([true, true, true, false, false]);
});
