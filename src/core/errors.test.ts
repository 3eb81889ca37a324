/*
 * Checks which part of a refusal reaches the user.
 */
import { expect, test } from 'vitest';
import { errorMessageText, invalidError, validationError } from './errors.ts';

// The prefix must equal the field: "PIN" isn't "pin", and the last refusal has no field.
test.each([
  [validationError('lines.0.name: Nama wajib diisi', 'lines.0.name'), 'Nama wajib diisi'],
  [validationError('PIN: 4 sampai 6 angka', 'pin'), 'PIN: 4 sampai 6 angka'],
  [invalidError('name: tutup hari ini'), 'name: tutup hari ini'],
])('people read of "%s" what is meant for them', (refusal, text) => {
  expect(errorMessageText(refusal)).toBe(text);
});
