/*
 * Checks three readings of typed phone numbers: Indonesian only, foreign ones allowed with their
 * country code, and Indonesian mobile numbers for WhatsApp.
 */
import { expect, test } from 'vitest';
import { debtWhatsAppNumber, normaliseWhatsapp, toInternationalPhone } from './phone.ts';

// After 62 or a single 0, eight to twelve digits must follow, the first not 0. So "62 0812…"
// fails, as does "1234567890", which has no prefix and doesn't begin with 8.
test.each([
  ['0812-3456-7890', '+6281234567890'],
  ['(0812) 3456.7890', '+6281234567890'],
  ['6281234567890', '+6281234567890'],
  ['+62 812 3456 7890', '+6281234567890'],
  ['81234567890', '+6281234567890'],
  ['+62-812-3456-7', '+6281234567'],
  ['62 0812 3456 7890', null],
  ['+1 555 0100 200', null],
  ['1234567890', null],
  ['021 123', null],
  ['0812345678901234', null],
  ['0812a3456789', null],
  [null, null],
])('the phone number %s is %s', (typed, number) => {
  expect(toInternationalPhone(typed)).toBe(number);
});

test.each([
  ['0812-3456-7890', '+6281234567890'],
  ['+60 12-345 6789', '+60123456789'],
  ['0060 (12) 345.6789', '+60123456789'],
  ['+62 812', null],
  ['60123456789', null],
  ['', null],
])('the WhatsApp number "%s" is %s', (typed, number) => expect(normaliseWhatsapp(typed)).toBe(number));

// Eight digits from the 8 onwards are the least: "81234567" passes, "08123" doesn't.
test.each([
  ['0812-3456-7890', '6281234567890'],
  ['+62 812 3456 7890', '6281234567890'],
  ['81234567', '6281234567'],
  ['08123', null],
  ['0812345678901234', null],
  ['+1 812 3456 7890', null],
  ['021 5550123', null],
  [null, null],
])('%s can be written to as %s', (phone, number) => {
  expect(debtWhatsAppNumber(phone)).toBe(number);
});
