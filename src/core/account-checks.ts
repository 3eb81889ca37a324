import { validationError } from './errors.ts';
import { toInternationalPhone } from './phone.ts';

export const usernamePattern = /^[a-z0-9._-]{3,32}$/;
export const pinPattern = /^\d{4,8}$/;
export const longestPin = 8;

export const usernameRule = 'Username 3–32 karakter (huruf kecil, angka, . _ -)';
export const pinRule = 'PIN harus 4–8 digit angka';
export const phoneRule = 'No. HP tidak valid (contoh: 0812-3456-7890)';

/** The form in which usernames are stored and looked up. */
export const normalizeUsername = (username: string): string => username.trim().toLowerCase();

export function validateUsername(text: string): string {
  const username = normalizeUsername(text);
  if (!usernamePattern.test(username)) throw validationError(usernameRule, 'username');
  return username;
}

export function validatePinFormat(pin: string): string {
  if (!pinPattern.test(pin)) throw validationError(pinRule, 'pin');
  return pin;
}

/** The number as it was typed, or null when there is none. */
export function validateOptionalPhone(text: string | null): string | null {
  const phone = text?.trim() ?? '';
  if (phone === '') return null;
  if (phone.length > 30) throw validationError('No. HP terlalu panjang', 'phone');
  if (toInternationalPhone(phone) === null) throw validationError(phoneRule, 'phone');
  return phone;
}
