/*
 * Builds tiny JPEG and PNG byte sequences from hex pieces and runs them through
 * stripPhotoMetadata. The first JPEG table and the PNG test compare the result as hex with a
 * second sequence put together from the pieces that must remain. The last table feeds unsound
 * input and expects the very same array back.
 */
import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { expect, test } from 'vitest';
import { stripPhotoMetadata } from './photo-metadata.ts';

const hex = (text: string) => hexToBytes(text.replaceAll(' ', ''));
const number = (value: number, bytes: number) => hex(value.toString(16).padStart(2 * bytes, '0'));

/**
 * The length counts its own two bytes and the content, but not the marker: "JFIF" has 4 bytes, so
 * 0006 is written.
 */
const segment = (marker: string, content: Uint8Array) =>
  concatBytes(hex(`ff${marker}`), number(content.length + 2, 2), content);
const jpeg = (...segments: Uint8Array[]) => concatBytes(hex('ffd8'), ...segments);

const frame = segment('e0', utf8ToBytes('JFIF'));
const tables = segment('db', hex('01 02 03'));
/**
 * From ffda on, the stripper copies whatever is left without parsing it, so the bytes after the
 * scan header needn't form segments.
 */
const scan = hex('ffda 0002 1234 ffd9');
const xmp = segment('e1', utf8ToBytes('http://ns.adobe.com/xap/1.0/ Budi'));

/** A camera's block: the maker first, then the orientation. */
const exif = (orientation: number, order: 'II' | 'MM') => {
  // The maker's entry stands first, so the reader has to step over 12 bytes to reach tag 0112. The
  // orientation is a two-byte value at the start of a four-byte field: 6 is 00060000 in big-endian
  // order and 06000000 in little-endian.
  const tiff =
    order === 'MM'
      ? `4d4d 002a 00000008 0002 010f 0002 00000004 42756469 0112 0003 00000001 00${orientation.toString(16).padStart(2, '0')}0000`
      : `4949 2a00 08000000 0200 0f01 0200 04000000 42756469 1201 0300 01000000 ${orientation.toString(16).padStart(2, '0')}000000`;
  return segment('e1', concatBytes(utf8ToBytes('Exif\0\0'), hex(tiff)));
};
/**
 * 0022 is 34: 2 for the length, 6 for the Exif name, 8 for the header, 2 for the entry count, 12
 * for the entry and 4 for the closing offset. The template has room for one digit only.
 */
const rotationOnly = (orientation: number) =>
  hex(`ffe1 0022 457869660000 4d4d002a 00000008 0001 0112 0003 00000001 000${orientation}0000 00000000`);

// In the case with xmp, that block sets the place at index 1, right after ffd8. The orientation 8
// is found later, behind the tables, and is still inserted at index 1.
test.each([
  ['a turned photo keeps its rotation', [frame, exif(6, 'MM'), tables, scan], [frame, rotationOnly(6), tables, scan]],
  ['the same from a little-endian camera', [exif(6, 'II'), tables, scan], [rotationOnly(6), tables, scan]],
  ['an upright photo keeps nothing', [exif(1, 'MM'), tables, scan], [tables, scan]],
  ['a rotation that does not exist is none', [exif(9, 'MM'), scan], [scan]],
  [
    'the rotation stands where the first block stood',
    [xmp, tables, exif(8, 'II'), scan],
    [rotationOnly(8), tables, scan],
  ],
  [
    'comments, captions and fill bytes go',
    [segment('fe', utf8ToBytes('Budi')), segment('ed', utf8ToBytes('Budi')), hex('ff'), tables, scan],
    [tables, scan],
  ],
])('JPEG: %s', (_, given, kept) => {
  expect(bytesToHex(stripPhotoMetadata(jpeg(...given)))).toBe(bytesToHex(jpeg(...kept)));
});

/**
 * The checksum is left at zero, as the stripper copies chunks without checking it. The length
 * counts characters, so the content must be ASCII.
 */
const chunk = (type: string, content: string) =>
  concatBytes(number(content.length, 4), utf8ToBytes(type + content), hex('00000000'));
const png = (...chunks: Uint8Array[]) => concatBytes(hex('89504e470d0a1a0a'), ...chunks);
const picture = [chunk('IHDR', 'size'), chunk('IDAT', 'pixels')];

test('PNG: texts, times and whatever follows the picture go', () => {
  const given = png(chunk('tEXt', 'Budi'), ...picture, chunk('tIME', 'now'), chunk('IEND', ''), utf8ToBytes('Budi'));
  expect(bytesToHex(stripPhotoMetadata(given))).toBe(bytesToHex(png(...picture, chunk('IEND', ''))));
});

// Most of these carry metadata ahead of the damage, so a half-finished strip would show. toBe asks
// for the same object, not just for equal bytes.
test.each([
  ['a segment that runs past the end', jpeg(xmp, hex('ffe1 ffff 00'))],
  ['a segment shorter than its own length', jpeg(xmp, hex('ffe1 0001'), scan)],
  ['no picture data', jpeg(xmp, tables)],
  ['something else between segments', jpeg(xmp, hex('00'), scan)],
  ['a PNG cut off', png(chunk('tEXt', 'Budi'), ...picture)],
  ['the start of a JPEG', hex('ffd8ff')],
  ['the start of a PNG', png()],
  ['a GIF', utf8ToBytes('GIF89a…')],
])('%s stays as it is', (_, photo) => {
  expect(stripPhotoMetadata(photo)).toBe(photo);
});
