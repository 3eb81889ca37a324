import { expect, test } from 'vitest';
import { encodeQr, encodeQrText } from './qr-code.ts';
import type { QrMatrix } from './qr-symbol.ts';

const text = (length: number) => 'https://toko.example/s/'.repeat(10).slice(0, length);

test.each([
  [1, 14],
  [2, 26],
  [3, 42],
  [4, 62],
  [5, 84],
  [6, 106],
  [7, 122],
  [8, 152],
  [9, 180],
  [10, 213],
])('a symbol of version %i holds up to %i characters and reads back', (version, capacity) => {
  const full = encodeQrText(text(capacity)) as QrMatrix;
  expect(full).toHaveLength(4 * version + 17);
  expect(readQr(full).text).toBe(text(capacity));
  expect(encodeQrText(text(capacity + 1))?.length).toBe(version === 10 ? undefined : 4 * version + 21);
});

test('data beyond the largest symbol is refused', () => {
  expect(() => encodeQr(new Array(214).fill(65))).toThrow('Data QR terlalu panjang (214 byte, maks. 213)');
});

/** The mask with the lowest penalty of all eight, found with a separate program. */
test.each([
  ['', 0],
  ['A'.repeat(15), 1],
  ['A'.repeat(123), 3],
  [text(24), 6],
])('%j gets the mask that is easiest to read', (data, mask) => {
  expect(readQr(encodeQrText(data) as QrMatrix)).toMatchObject({ text: data, mask });
});

test('the fixed patterns stand where a reader looks for them', () => {
  const symbol = encodeQrText(text(20)) as QrMatrix;
  const picture = fixedPatterns.map((row, y) =>
    [...row].map((module, x) => (module === '.' ? '.' : symbol[y]?.[x] ? '#' : ' ')).join(''),
  );
  expect(picture).toEqual(fixedPatterns);
});

/** Version 2; a point stands for what depends on the data. */
const fixedPatterns = [
  '####### ......... #######',
  '#     # ......... #     #',
  '# ### # ......... # ### #',
  '# ### # ......... # ### #',
  '# ### # ......... # ### #',
  '#     # ......... #     #',
  '####### # # # # # #######',
  '        .........        ',
  '......#..................',
  '...... ..................',
  '......#..................',
  '...... ..................',
  '......#..................',
  '...... ..................',
  '......#..................',
  '...... ..................',
  '......#.........#####....',
  '        #.......#   #....',
  '####### ........# # #....',
  '#     # ........#   #....',
  '# ### # ........#####....',
  '# ### # .................',
  '# ### # .................',
  '#     # .................',
  '####### .................',
];

// What follows reads a symbol with the tables of the QR code standard. It corrects nothing, so that one wrong module
// is enough to fail.

/** The 15 format bits of correction level M with the masks 0 to 7. */
const formats = [
  '101010000010010',
  '101000100100101',
  '101111001111100',
  '101101101001011',
  '100010111111001',
  '100000011001110',
  '100111110010111',
  '100101010100000',
];

const versionBits: Record<number, string> = {
  7: '000111110010010100',
  8: '001000010110111100',
  9: '001001101010011001',
  10: '001010010011010011',
};

const alignmentPositions = [
  [],
  [6, 18],
  [6, 22],
  [6, 26],
  [6, 30],
  [6, 34],
  [6, 22, 38],
  [6, 24, 42],
  [6, 26, 46],
  [6, 28, 50],
];

/** Correction codewords of each block, then the data codewords of every block. */
const blockTable: [number, number[]][] = [
  [10, [16]],
  [16, [28]],
  [26, [44]],
  [18, [32, 32]],
  [24, [43, 43]],
  [16, [27, 27, 27, 27]],
  [18, [31, 31, 31, 31]],
  [22, [38, 38, 39, 39]],
  [22, [36, 36, 36, 37, 37]],
  [26, [43, 43, 43, 43, 44]],
];

function isInverted(mask: number, i: number, j: number): boolean {
  const product = i * j;
  const sums = [
    i + j,
    i,
    j % 3,
    (i + j) % 3,
    Math.floor(i / 2) + Math.floor(j / 3),
    (product % 2) + (product % 3),
    (product % 2) + (product % 3),
    ((i + j) % 2) + (product % 3),
  ];
  const sum = sums[mask] as number;
  return [2, 3, 5].includes(mask) ? sum === 0 : sum % 2 === 0;
}

function readQr(matrix: QrMatrix): { text: string; mask: number } {
  const size = matrix.length;
  const version = (size - 17) / 4;
  const module = (row: number, column: number) => (matrix[row]?.[column] ? '1' : '0');
  const range = (from: number, to: number) =>
    Array.from({ length: Math.abs(to - from) + 1 }, (_, index) => from + index * Math.sign(to - from));

  const format =
    [...range(0, 5), 7, 8].map((column) => module(8, column)).join('') +
    [7, ...range(5, 0)].map((row) => module(row, 8)).join('');
  const formatCopy =
    range(size - 1, size - 7)
      .map((row) => module(row, 8))
      .join('') +
    range(size - 8, size - 1)
      .map((column) => module(8, column))
      .join('');
  expect(formatCopy).toBe(format);
  const mask = formats.indexOf(format);

  if (version >= 7) {
    const across = range(5, 0).flatMap((row) => range(size - 9, size - 11).map((column) => module(row, column)));
    const down = range(5, 0).flatMap((column) => range(size - 9, size - 11).map((row) => module(row, column)));
    expect([across.join(''), down.join('')]).toEqual([versionBits[version], versionBits[version]]);
  }

  const positions = alignmentPositions[version - 1] as number[];
  const isFinder = (i: number, j: number) => (i < 9 && (j < 9 || j > size - 9)) || (i > size - 9 && j < 9);
  const isAlignment = (i: number, j: number) =>
    positions.some((row) =>
      positions.some((column) => !isFinder(row, column) && Math.abs(i - row) < 3 && Math.abs(j - column) < 3),
    );
  const isVersion = (i: number, j: number) => version >= 7 && i < 6 && j > size - 12;
  const isData = (i: number, j: number) =>
    i !== 6 && j !== 6 && !isFinder(i, j) && !isAlignment(i, j) && !isVersion(i, j) && !isVersion(j, i);

  let bits = '';
  let upwards = true;
  for (const right of range(size - 1, 1).filter((column) => (column > 6 ? column % 2 === 0 : column % 2 === 1))) {
    for (const row of upwards ? range(size - 1, 0) : range(0, size - 1)) {
      for (const column of [right, right - 1]) {
        if (isData(row, column)) bits += Number(matrix[row]?.[column] !== isInverted(mask, row, column));
      }
    }
    upwards = !upwards;
  }
  const codewords = (bits.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2));

  const [correction, lengths] = blockTable[version - 1] as [number, number[]];
  const blocks = lengths.map((): number[] => []);
  const deal = (mayTake: (block: number, round: number) => boolean, rounds: number) => {
    for (const round of range(0, rounds - 1)) {
      for (const [index, block] of blocks.entries()) if (mayTake(index, round)) block.push(codewords.shift() as number);
    }
  };
  deal((index, round) => round < (lengths[index] as number), Math.max(...lengths));
  deal(() => true, correction);
  expect(codewords).toEqual([]);
  for (const block of blocks) expect(syndromes(block, correction)).toEqual(new Array(correction).fill(0));

  const data = blocks.flatMap((block, index) => block.slice(0, lengths[index]));
  const stream = data.map((codeword) => codeword.toString(2).padStart(8, '0')).join('');
  const start = version < 10 ? 12 : 20;
  expect(stream.slice(0, 4)).toBe('0100');
  const length = Number.parseInt(stream.slice(4, start), 2);
  const characters = stream.slice(start, start + 8 * length).match(/.{8}/g) ?? [];
  return { text: characters.map((byte) => String.fromCharCode(Number.parseInt(byte, 2))).join(''), mask };
}

/** All zero when a block is without a fault: its polynomial vanishes at the first powers of 2. */
function syndromes(block: readonly number[], count: number): number[] {
  let root = 1;
  return Array.from({ length: count }, () => {
    const sum = block.reduce((value, codeword) => multiply(value, root) ^ codeword, 0);
    root = multiply(root, 2);
    return sum;
  });
}

function multiply(a: number, b: number): number {
  let product = 0;
  for (let bit = 7; bit >= 0; bit--) {
    product <<= 1;
    if (product > 255) product ^= 0x11d;
    if ((b >> bit) & 1) product ^= a;
  }
  return product;
}
