/*
 * Pins down rounding, the inclusive borders and the texts of points and GPS accuracies.
 */
import { expect, test } from 'vitest';
import { pointInIndonesia, pointInRange, pointText, roundPointE6, toMicroDegrees } from './geo-point.ts';
import { gpsAccuracyText, isGoodGpsAccuracy } from './gps-accuracy.ts';

test.each([
  [107.6098105, 107_609_811],
  [-6.9147445, -6_914_745],
  [-0.0000005, -1],
  [0.0000004, 0],
])('%d degrees are %d millionths', (degrees, millionths) => expect(toMicroDegrees(degrees)).toBe(millionths));

// Three decimals mean steps of 1000: -6914.744 becomes -6915, then -6915000. Decimals are held
// between 0 and 6, so 9 changes nothing and -2 rounds to whole degrees. toBe tells -0 from 0, so
// -499 must give a plain 0.
test.each([
  [-6_914_744, 3, -6_915_000],
  [107_609_499, 3, 107_609_000],
  [-499, 3, 0],
  [-6_914_744, 9, -6_914_744],
  [-6_914_744, -2, -7_000_000],
])('%d with %d decimals is %d', (value, decimals, rounded) => expect(roundPointE6(value, decimals)).toBe(rounded));

test('the edges of the world and of Indonesia belong to them', () => {
  expect(pointInRange({ latE6: 90_000_000, lngE6: -180_000_000 })).toBe(true);
  expect(pointInRange({ latE6: 90_000_001, lngE6: 0 })).toBe(false);
  expect(pointInIndonesia({ latE6: 6_000_000, lngE6: 95_000_000 })).toBe(true);
  expect(pointInIndonesia({ latE6: 6_000_001, lngE6: 95_000_000 })).toBe(false);
});

test('a point is written as map apps read it', () => {
  expect(pointText({ latE6: -6_914_744, lngE6: 107_609_810 })).toBe('-6.914744, 107.609810');
});

// The limit applies to the unrounded value: 100.4 reads as 100 m and still isn't good.
test.each([
  [12.5, '± 13 m', true],
  [100.4, '± 100 m', false],
  [1250, '± 1.250 m', false],
])('an accuracy of %d metres reads "%s"', (accuracyM, text, isGood) => {
  expect(gpsAccuracyText(accuracyM)).toBe(text);
  expect(isGoodGpsAccuracy(accuracyM)).toBe(isGood);
});
