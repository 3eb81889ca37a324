/*
 * Runs one text or two through all masks in turn, beside near misses that must stay readable, such
 * as a quoted word without a space, a document number or a code of seven digits.
 */
import { expect, test } from 'vitest';
import { redactSensitiveText } from './redact.ts';

/**
 * Has 32 digits, the shortest run of hex that is masked; mixed text needs 40 characters.
 */
const hex = '0123456789abcdef'.repeat(2);

test.each([
  ['GET https://h/api?token=abc&page[]=2', 'GET https://h/api?token=…&page[]=…'],
  ['authorization: BEARER a.b-c/d', 'authorization: Bearer <token>'],
  ['eyJhbGci.eyJzdWIi.c2ln rejected', '<token> rejected'],
  [`key ${hex}`, 'key <token>'],
  [`id ${'ab_c-d1'.repeat(6)}`, 'id <token>'],
  ['C:\\Users\\Budi Santoso\\data.db', '~\\data.db'],
  ['at /home/budi/app.js and /Users/budi/x', 'at ~/app.js and ~/x'],
  ['open /storage/emulated/0/a.jpg failed', 'open <berkas> failed'],
  ['mail to budi.s@contoh.co.id', 'mail to <email>'],
  ['name "Budi" or “Budi”', 'name "…" or “…”'],
  ["near 'Budi Santoso' but not 'id'", "near '…' but not 'id'"],
  ['kirim ke Jl. Merdeka No. 1, Bandung', 'kirim ke <alamat>, Bandung'],
  ['call +62 812-3456-7890 now', 'call <angka> now'],
  ['INV-H2-20261019-0007 and CMH-20261019-0001', 'INV-H2-20261019-0007 and CMH-20261019-0001'],
  ['kode 1234567', 'kode 1234567'],
])('"%s" becomes "%s"', (text, masked) => {
  expect(redactSensitiveText(text)).toBe(masked);
});
