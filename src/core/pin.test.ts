/*
 * Checks that hashing and both ways of verifying a PIN agree, and that unusable input gives false
 * instead of an error.
 */
import { expect, test } from 'vitest';
import { testPin, testPinHash } from '../testing/test-store.ts';
import { hashPinInBackground, verifyPin, verifyPinInBackground } from './pin.ts';

test('a PIN is stored as a salted hash that proves it', async () => {
  const [first, second] = await Promise.all([hashPinInBackground(testPin), hashPinInBackground(testPin)]);
  expect(first).toMatch(/^\$2b\$10\$.{53}$/);
  expect(second).not.toBe(first);
  expect(await verifyPinInBackground(testPin, first)).toBe(true);
});

test('an overlong PIN and a damaged hash are simply wrong', async () => {
  // bcrypt reads no more than 72 bytes. Without the check for overlong PINs, the same digits with
  // a "2" behind them would match this hash.
  const cut = '1'.repeat(72);
  const cutHash = await hashPinInBackground(cut);
  for (const [pin, hash] of [
    ['4321', testPinHash],
    [`${cut}2`, cutHash],
    [testPin, ''],
    [testPin, 'x'.repeat(60)],
  ] as const) {
    expect([verifyPin(pin, hash), await verifyPinInBackground(pin, hash)]).toEqual([false, false]);
  }
});
