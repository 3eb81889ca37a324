/*
 * Checks how text is fitted into columns and how the same lines then read on paper and in a chat.
 * Narrow widths force the wraps and cuts, and the expected strings show the exact spaces.
 */
import { describe, expect, test } from 'vitest';
import {
  centeredReceiptLines,
  emptyReceiptLine,
  formatNumericDate,
  formatNumericDateTime,
  receiptDashLine,
  receiptLayout,
  receiptLine,
  receiptLinesToText,
  receiptMessage,
  receiptQrLine,
  twoColumnText,
  wrapReceiptText,
} from './receipt-lines.ts';

// A line may fill the width exactly, as `ganti oli` does with 9. A longer word is cut into full
// pieces, and its rest takes further words: 34 letters leave `xx`, which `y` joins.
test.each([
  ['', 32, ['']],
  ['a\r\n\nb', 32, ['a', '', 'b']],
  ['  a   b  ', 32, ['a b']],
  ['ganti oli mesin', 9, ['ganti oli', 'mesin']],
  [`no ${'x'.repeat(70)}`, 32, ['no', 'x'.repeat(32), 'x'.repeat(32), 'x'.repeat(6)]],
  [`${'x'.repeat(34)} y`, 32, ['x'.repeat(32), 'xx y']],
])('wraps %j at %i columns', (text, width, lines) => {
  expect(wrapReceiptText(text, width)).toEqual(lines);
});

// At 20 columns the value takes 9 and a space 1, which leaves 10 for the label. At 10 nothing is
// left, so the label goes; at 6 the value keeps its end.
test.each([
  ['Total', 'Rp 10.000', 20, 'Total      Rp 10.000'],
  ['Total belanja', 'Rp 10.000', 15, 'Total Rp 10.000'],
  ['Total', 'Rp 10.000', 10, 'Rp 10.000'],
  ['Total', 'Rp 10.000', 6, '10.000'],
])('sets %j and %j in %i columns', (left, right, width, text) => {
  expect(twoColumnText(left, right, width)).toBe(text);
});

// 5 + 14 characters leave one column for the space, so the first pair fits into 20. The others
// wrap, the label with its indent and the value at the right edge.
test.each([
  ['Kasir', 'Siti Nurhaliza', 'Kasir Siti Nurhaliza'],
  ['  - Makan siang semua mekanik', '12.000', '  - Makan siang\n  semua mekanik\n              12.000'],
  ['Kasir', 'Siti Nurhaliza binti Rahman', 'Kasir\nSiti Nurhaliza binti\n              Rahman'],
])('%j and %j both stay whole on narrow paper, and are one line of a message', (label, value, paper) => {
  const lines = receiptLayout(20).pair(label, value);
  expect(receiptLinesToText(lines, 20)).toBe(paper);
  expect(receiptMessage(lines)).toBe(`${label.trim()}: ${value}`);
});

test('a message has whole sentences and links, amounts with their currency, and no columns', () => {
  const { centered, money, paragraph } = receiptLayout(20);
  // The link has 29 characters and is cut on paper; its first piece carries the whole message and
  // the other one null.
  const lines = [
    ...centered('https://toko.example/c/abcdef'),
    ...money('Total', 150_000),
    ...paragraph('Bawa nota ini bila ada keluhan.'),
  ];
  expect(receiptMessage([...lines, receiptQrLine('x')])).toBe(
    'https://toko.example/c/abcdef\nTotal: Rp150.000\nBawa nota ini bila ada keluhan.',
  );
});

test('a document as text keeps its alignment and leaves QR codes out', () => {
  const lines = [
    ...centeredReceiptLines('Bengkel Maju', 15, true),
    receiptDashLine(15),
    receiptQrLine('https://toko.example'),
    emptyReceiptLine,
    receiptLine('lunas', { align: 'right' }),
    receiptLine('lebih panjang dari kertas', { align: 'center' }),
  ];
  // The QR code leaves no blank line behind, and a text wider than the paper is neither cut nor
  // padded.
  expect(receiptLinesToText(lines, 15)).toBe(
    ' Bengkel Maju\n---------------\n\n          lunas\nlebih panjang dari kertas',
  );
});

describe('numeric dates', () => {
  test('a moment is shown in local time', () => {
    // Holds where local time is UTC+7.
    expect(formatNumericDateTime('2026-01-05T01:02:03Z')).toBe('05/01/2026 08:02');
    expect(() => formatNumericDateTime('kemarin')).toThrow();
  });

  test('a day stays the day that it names', () => {
    // The day is cut from the text without a `Date`, which at UTC+7 would make it the 6th.
    expect(formatNumericDate('2026-01-05T23:59:00Z')).toBe('05/01/2026');
  });
});
