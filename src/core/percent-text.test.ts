/*
 * Checks percentages written from basis points and read back, so that both directions must agree.
 */
import { expect, test } from 'vitest';
import { bpsToPercentText, percentTextToBps } from './percent-text.ts';

test.each([
  [1100, '11'],
  [1150, '11,5'],
  [1105, '11,05'],
  [1234, '12,34'],
  [50, '0,5'],
  [0, '0'],
  [10_000, '100'],
])('%d basis points are %s percent', (bps, text) => {
  expect(bpsToPercentText(bps)).toBe(text);
  expect(percentTextToBps(text)).toBe(bps);
});

// Empty text converts to 0, while "abc" becomes NaN, which fails both range comparisons.
test.each([
  [' 11.5 ', 1150],
  ['', 0],
  ['100,01', null],
  ['-1', null],
  ['abc', null],
])('a percentage typed as "%s" is %s', (text, bps) => expect(percentTextToBps(text)).toBe(bps));
