/*
 * Checks the chat and call links made from phone numbers as people type them, and that message
 * text survives being put into a URL.
 */
import { expect, test } from 'vitest';
import { telephoneLink, whatsAppLink } from './contact-links.ts';

// Chat links need the country code: a leading 0 or a bare 8 gets 62, while +82 keeps its own. Call
// links keep the number as typed, without its punctuation.
test.each([
  ['0812-3456-7890', 'https://wa.me/6281234567890?text=', 'tel:081234567890'],
  ['+62 812 (3456) 7890', 'https://wa.me/6281234567890?text=', 'tel:+6281234567890'],
  ['812-3456-7890', 'https://wa.me/6281234567890?text=', 'tel:81234567890'],
  ['+82 10-1234-5678', 'https://wa.me/821012345678?text=', 'tel:+821012345678'],
])('%s is reached by chat and by call', (phone, chat, phoneCall) => {
  expect([whatsAppLink(phone, ''), telephoneLink(phone)]).toEqual([chat, phoneCall]);
});

test('a message keeps its signs and lines', () => {
  expect(new URL(whatsAppLink('0812', 'Oli & busi?\nTotal: Rp50.000')).searchParams.get('text')).toBe(
    'Oli & busi?\nTotal: Rp50.000',
  );
});

test('an emoji that was cut in half doesn’t keep a message from being sent', () => {
  // The two halves stand apart around the line break, so both are dropped; encodeURIComponent
  // would throw on either.
  expect(new URL(whatsAppLink('0812', 'Oli 🛵\ud83d\n\udef5')).searchParams.get('text')).toBe('Oli 🛵\n');
});
