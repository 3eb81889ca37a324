/*
 * Checks that changing one's own PIN needs the present one and shares its count of wrong answers
 * with the sign-in.
 */
import { expect, test } from 'vitest';
import { openWorkshop, testPin } from '../testing/test-store.ts';

test('staff change their own PIN, and guesses at the old one count like those at the sign-in', async () => {
  const { call } = openWorkshop();
  await expect(call.staff.changeOwnPin(testPin, '12')).rejects.toMatchObject({ message: 'PIN harus 4–8 digit angka' });
  await call.staff.changeOwnPin(testPin, '5678');
  for (let guess = 1; guess <= 5; guess++) {
    await expect(call.staff.changeOwnPin(testPin, '8765')).rejects.toMatchObject({ code: 'LOGIN_FAILED' });
  }
  // By now 5678 is the right PIN, yet five wrong answers have locked the account, so even the
  // right one is refused.
  await expect(call.staff.changeOwnPin('5678', '8765')).rejects.toMatchObject({ code: 'LOGIN_LOCKED' });
  await expect(call.staff.signIn('ani', '5678')).rejects.toMatchObject({ code: 'LOGIN_LOCKED' });
});
