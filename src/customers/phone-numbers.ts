const digitsOf = (text: string): string => text.replace(/\D/g, '');

/** A number as people dial it, "0812…", however it was typed. Only in this form are two numbers compared. */
export function toLocalPhone(phone: string | null): string {
  const digits = digitsOf(phone ?? '');
  if (digits.startsWith('62')) return `0${digits.slice(2)}`;
  return digits.startsWith('8') ? `0${digits}` : digits;
}

/** Shorter numbers are extensions or typing errors: two customers may share one and still be two people. */
export const isComparablePhone = (localPhone: string): boolean => localPhone.length >= 6;

/** What to look for within stored numbers; empty when the text is no part of a number. */
export const searchPhoneDigits = (text: string): string =>
  /\p{Letter}/u.test(text) ? '' : digitsOf(text).replace(/^62/, '0');

/** What was searched for in vain, as the first fields of a new customer. */
export function newCustomerFromSearch(text: string): { name: string; phone: string } {
  const typed = text.trim();
  return /^\d+$/.test(typed.replace(/[\s+-]/g, '')) ? { name: '', phone: typed } : { name: typed, phone: '' };
}
