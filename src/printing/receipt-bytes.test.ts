/*
 * Compares the whole byte sequence from `encodeReceipt` with one spelled out by hand, so a command
 * that is extra, absent or out of order fails the test. The constants hold commands that several
 * cases share, and `encode` spreads the result into a plain array, by default for 58 mm paper, QR
 * codes as images and no drawer.
 */
import { describe, expect, test } from 'vitest';
import { encodeReceipt } from './receipt-bytes.ts';
import { centeredReceiptLines, type ReceiptLine, receiptLine, receiptQrLine } from './receipt-lines.ts';

const initialise = [27, 64];
const left = [27, 97, 0];
const center = [27, 97, 1];
const feedAndCut = [27, 97, 0, 27, 100, 4, 29, 86, 66, 0];
const printed = (text: string) => [...text].map((letter) => letter.charCodeAt(0));

const encode = (
  lines: ReceiptLine[],
  { kickDrawer = false, qrMode = 'image' as 'image' | 'native', widthMm = 58 } = {},
) => [...encodeReceipt(lines, kickDrawer, qrMode, widthMm)];

test('an empty document only feeds and cuts; the drawer opens before anything prints', () => {
  expect(encode([])).toEqual([...initialise, ...feedAndCut]);
  expect(encode([], { kickDrawer: true })).toEqual([...initialise, 27, 112, 0, 25, 250, ...feedAndCut]);
});

test('styles are sent where they change and switched off at the end', () => {
  // `Maju` has the style of `Bengkel`, so no command stands between them. The second text keeps
  // its 23 positions, an emoji of two UTF-16 units becoming two spaces, so columns laid out by
  // string length still line up.
  const lines = [
    ...centeredReceiptLines('Bengkel Maju', 8, true),
    receiptLine('Kafé · 2 × №1 – →\t😀❤️|'),
    receiptLine('TOTAL', { bold: true, big: true }),
  ];
  expect(encode(lines)).toEqual([
    ...initialise,
    ...[...center, 27, 69, 1, ...printed('Bengkel\n')],
    ...printed('Maju\n'),
    ...[...left, 27, 69, 0, ...printed('Kafe - 2 x ?1 - >?    |\n')],
    ...[27, 69, 1, 29, 33, 1, ...printed('TOTAL\n')],
    ...[27, 69, 0, 29, 33, 0],
    ...feedAndCut,
  ]);
});

test('a barcode prints as CODE128, and only from ASCII', () => {
  const barcode = (data: string) => ({ ...receiptLine(data), barcode: data });
  // The 6 counts the prefix `{B` and the four characters of `WO-7`; the closing 10 is the line
  // feed.
  const bars = [29, 104, 60, 29, 119, 2, 29, 72, 2, 29, 107, 73, 6, ...printed('{BWO-7'), 10];
  expect(encode([barcode('WO-7')])).toEqual([...initialise, ...left, ...bars, ...feedAndCut]);
  expect(() => encode([barcode('№7')])).toThrow();
});

describe('a QR code', () => {
  test('drawn by the printer', () => {
    expect(encode([receiptQrLine('Kafé')], { qrMode: 'native', widthMm: 80 })).toEqual([
      ...[...initialise, ...center],
      ...[29, 40, 107, 4, 0, 49, 65, 50, 0],
      ...[29, 40, 107, 3, 0, 49, 67, 6],
      ...[29, 40, 107, 3, 0, 49, 69, 49],
      ...[29, 40, 107, 7, 0, 49, 80, 48, ...printed('Kafe')],
      ...[29, 40, 107, 3, 0, 49, 81, 48],
      ...[10, ...feedAndCut],
    ]);
  });

  test.each([
    [58, 5, 19],
    [80, 6, 22],
  ])('as an image for %i mm paper', (widthMm, scale, rowLength) => {
    // 21 modules and a quiet zone of 4 on both sides make 29: 5 × 29 = 145 dots take 19 bytes a
    // row, 6 × 29 = 174 take 22.
    const side = scale * 29;
    const start = initialise.length + center.length;
    const bytes = encode([receiptQrLine('Kovani')], { widthMm });
    expect(bytes.slice(start, start + 8)).toEqual([29, 118, 48, 0, rowLength, 0, side, 0]);
    expect(bytes.slice(start + 8 + rowLength * side)).toEqual([10, ...feedAndCut]);

    // One row of dots as a string of 0 and 1, padded because `toString(2)` drops leading zeros.
    const dotRow = (y: number) =>
      bytes
        .slice(start + 8 + y * rowLength, start + 8 + (y + 1) * rowLength)
        .map((byte) => byte.toString(2).padStart(8, '0'))
        .join('');
    const firstDark = 4 * scale;
    expect(dotRow(firstDark - 1)).not.toContain('1');
    // The upper edge of the corner marks, 7 modules long, stands 4 modules away from the edges.
    expect(dotRow(firstDark)).toMatch(new RegExp(`^0{${firstDark}}1{${7 * scale}}0.*01{${7 * scale}}0+$`));
    // The seventh row of modules begins and ends alike, as a module is repeated `scale` times
    // downwards: dot rows 50 and 54 at scale 5.
    expect(dotRow(firstDark + 7 * scale - 1)).toBe(dotRow(firstDark + 7 * scale - scale));
  });

  test('that is too long is left out of the document', () => {
    expect(encode([receiptQrLine('x'.repeat(214))], { qrMode: 'native' })).toEqual(encode([]));
  });
});
