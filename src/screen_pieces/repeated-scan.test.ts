/*
 * Pins the edge of the window: 1499 ms after the accepted scan is a repeat, 1500 isn't.
 */
import { expect, test } from 'vitest';
import { isRepeatedScan } from './repeated-scan.ts';

test.each([
  ['the same code at once', '899', 1499, true],
  ['the same code later', '899', 1500, false],
  ['another code at once', '777', 100, false],
])('%s', (_, code, at, repeated) => {
  expect(isRepeatedScan({ code: '899', at: 0 }, { code, at })).toBe(repeated);
});
