import { foldAccents } from '../core/fold-accents.ts';
import { sumOf } from '../core/sum-of.ts';
import { drawQrSymbol, masks, type QrMatrix } from './qr-symbol.ts';
import { correctionCodewords } from './reed-solomon.ts';

interface Version {
  number: number;
  /** Codewords of data in the whole symbol. */
  data: number;
  blocks: number;
  /** Codewords of error correction in each block. */
  correction: number;
}

/** Error correction level M, and only the versions that are still readable on receipt paper. */
const versions: readonly Version[] = [
  { number: 1, data: 16, blocks: 1, correction: 10 },
  { number: 2, data: 28, blocks: 1, correction: 16 },
  { number: 3, data: 44, blocks: 1, correction: 26 },
  { number: 4, data: 64, blocks: 2, correction: 18 },
  { number: 5, data: 86, blocks: 2, correction: 24 },
  { number: 6, data: 108, blocks: 4, correction: 16 },
  { number: 7, data: 124, blocks: 4, correction: 18 },
  { number: 8, data: 154, blocks: 4, correction: 22 },
  { number: 9, data: 182, blocks: 5, correction: 22 },
  { number: 10, data: 216, blocks: 5, correction: 26 },
];

/** The length of the data is written with 8 bits, and with 16 from version 10 on. */
const lengthBits = (version: Version): number => (version.number < 10 ? 8 : 16);
const capacity = (version: Version): number => Math.floor((8 * version.data - 4 - lengthBits(version)) / 8);
const mostBytes = capacity(versions.at(-1) as Version);

/** The symbol of a text, or null when the text is too long for one. */
export function encodeQrText(text: string): QrMatrix | null {
  const bytes = foldAccents(text);
  return bytes.length > mostBytes ? null : encodeQr(bytes);
}

export function encodeQr(bytes: readonly number[]): QrMatrix {
  const version = versions.find((version) => bytes.length <= capacity(version));
  if (!version) throw new RangeError(`Data QR terlalu panjang (${bytes.length} byte, maks. ${mostBytes})`);
  const codewords = interleavedCodewords(dataCodewords(bytes, version), version);
  const symbols = masks.map((_, mask) => drawQrSymbol(version.number, codewords, mask));
  return symbols.reduce((best, symbol) => (penalty(symbol) < penalty(best) ? symbol : best));
}

const byteMode = '0100';
const terminator = '0000';
const padding = [0b11101100, 0b00010001];

/** Behind the capacity there is always room for the terminator, which ends at a full codeword. */
function dataCodewords(bytes: readonly number[], version: Version): number[] {
  const bits = [
    byteMode,
    bytes.length.toString(2).padStart(lengthBits(version), '0'),
    ...bytes.map((byte) => byte.toString(2).padStart(8, '0')),
    terminator,
  ].join('');
  const used = bits.match(/.{8}/g) ?? [];
  return Array.from({ length: version.data }, (_, index) => {
    const codeword = used[index];
    return codeword ? Number.parseInt(codeword, 2) : (padding[(index - used.length) % 2] as number);
  });
}

/** Neighbouring codewords come from different blocks, so that a stain on the paper harms each of them only a little. */
function interleavedCodewords(data: readonly number[], version: Version): number[] {
  const blocks: number[][] = [];
  for (let index = 0, start = 0; index < version.blocks; index++) {
    // Where the data can't be shared out evenly, the last blocks are one longer.
    const end = start + Math.floor((version.data + index) / version.blocks);
    blocks.push(data.slice(start, end));
    start = end;
  }
  return [...takeInTurn(blocks), ...takeInTurn(blocks.map((block) => correctionCodewords(block, version.correction)))];
}

function takeInTurn(blocks: readonly (readonly number[])[]): number[] {
  const longest = blocks.at(-1) as readonly number[];
  return longest.flatMap((_, index) => blocks.flatMap((block) => block[index] ?? []));
}

/** How hard a symbol is to read. Patterns that look like a finder are not counted. */
function penalty(symbol: QrMatrix): number {
  const columns = symbol.map((_, column) => symbol.map((row) => row[column] as boolean));
  return runPenalty(symbol) + runPenalty(columns) + blockPenalty(symbol) + balancePenalty(symbol);
}

function runPenalty(lines: QrMatrix): number {
  const text = lines.map((line) => line.map(Number).join('')).join('|');
  return sumOf((text.match(/0{5,}|1{5,}/g) ?? []).map((run) => run.length - 2));
}

function blockPenalty(symbol: QrMatrix): number {
  let blocks = 0;
  for (const [index, row] of symbol.slice(1).entries()) {
    const above = symbol[index] as readonly boolean[];
    for (let column = 1; column < row.length; column++) {
      const dark = row[column];
      if (row[column - 1] === dark && above[column] === dark && above[column - 1] === dark) blocks++;
    }
  }
  return 3 * blocks;
}

function balancePenalty(symbol: QrMatrix): number {
  const modules = symbol.flat();
  const dark = modules.filter(Boolean).length;
  const steps = Math.ceil(Math.abs(20 * dark - 10 * modules.length) / modules.length);
  return 10 * Math.max(0, steps - 1);
}
