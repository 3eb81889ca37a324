/*
 * Builds a ZIP archive as a list of byte pieces, without joining them into one buffer. Entries may
 * be deflated beforehand, one at a time, and carry their original size and checksum along; entries
 * without these are stored as they are and get their checksum while the archive is put together.
 * Both ways yield after each piece, so that other work can pass in between. The archive's
 * directory comes last and points back to the entries by their offsets.
 */
import { utf8ToBytes } from '@noble/hashes/utils.js';
import type { FileContent } from '../../platform/share.ts';
import type { LongWork, Progress, Steps } from '../long-work.ts';
import { sumOf } from '../sum-of.ts';
import { type FilePiece, type FileWork, underWay } from './rows.ts';

export interface ZipData {
  data: FileContent;
  /** What the data was before it was deflated; left out where it wasn't. */
  original?: { size: number; crc: number };
}

interface ZipEntry extends ZipData {
  /** With "/" between folders. */
  name: string;
}

/** Deflates an entry while it is being written: years of sales would fill the memory of a phone. */
export async function* deflatedData(pieces: Iterable<FilePiece>, progress: Progress): LongWork<ZipData> {
  const { writable, readable } = new CompressionStream('deflate-raw');
  const writer = writable.getWriter();
  const reader = readable.getReader();
  // Reading has to begin before the first write: the stream takes in only a little while nobody
  // fetches its output, and the awaited writes below could then wait for ever.
  const data = readAll(() => reader.read());
  let size = 0;
  let crc = -1;
  for (const piece of pieces) {
    size += piece.length;
    crc = continueCrc(crc, piece);
    await writer.write(piece);
    yield progress;
  }
  await writer.close();
  return { data: await data, original: { size, crc: ~crc } };
}

async function readAll(read: () => Promise<{ value?: FilePiece }>): Promise<FileContent> {
  const pieces = [];
  for (;;) {
    const { value } = await read();
    // Only the end of the stream gives no value; an empty piece is still an object and doesn't end
    // the loop.
    if (!value) return pieces;
    pieces.push(value);
  }
}

/** An archive with its entries as they are: nothing is compressed here. */
export function* storedZip(entries: readonly ZipEntry[], progress = underWay): FileWork {
  const file = [];
  const directory = [];
  let offset = 0;
  for (const { data, ...entry } of entries) {
    const name = utf8ToBytes(entry.name);
    const size = lengthOf(data);
    const original = entry.original ?? { size, crc: yield* crcOf(data, progress) };
    // It stands twice: in front of the data and in the directory at the end.
    const description = [
      twoBytes(version),
      zeros(2),
      twoBytes(entry.original ? deflated : 0),
      zeros(2),
      twoBytes(firstOfJanuary1980),
      fourBytes(original.crc),
      fourBytes(size),
      fourBytes(original.size),
      twoBytes(name.length),
    ].flat();
    const header = Uint8Array.of(...signature(3, 4), ...description, ...zeros(2));
    for (const piece of [header, name, ...data]) file.push(piece);
    directory.push(
      Uint8Array.of(...signature(1, 2), ...twoBytes(version), ...description, ...zeros(12), ...fourBytes(offset)),
      name,
    );
    // The header has 30 bytes, so a name of 5 bytes with 100 bytes of data puts the next entry 135
    // bytes further. After the last entry this is where the directory begins.
    offset += header.length + name.length + size;
  }
  const end = [
    signature(5, 6),
    zeros(4),
    twoBytes(entries.length),
    twoBytes(entries.length),
    fourBytes(lengthOf(directory)),
    fourBytes(offset),
    zeros(2),
  ].flat();
  return [...file, ...directory, Uint8Array.from(end)];
}

const version = 20;
const deflated = 8;
/**
 * Seven bits of years since 1980, four of the month, five of the day: 0, 1 and 1 make 1 * 32 + 1.
 */
const firstOfJanuary1980 = 33;

const signature = (first: number, second: number): number[] => [0x50, 0x4b, first, second];
const zeros = (count: number): number[] => Array(count).fill(0);
const twoBytes = (value: number): number[] => [value & 255, (value >>> 8) & 255];
/**
 * Lowest byte first: 0x12345678 becomes 78 56 34 12. The shifts also take the negative numbers
 * that "~crc" can give.
 */
const fourBytes = (value: number): number[] => [...twoBytes(value), ...twoBytes(value >>> 16)];

const lengthOf = (pieces: FileContent): number => sumOf(pieces.map((piece) => piece.length));

const crc32Table = Uint32Array.from({ length: 256 }, (_, index) => {
  let value = index;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1;
  return value;
});

function* crcOf(data: FileContent, progress: Progress): Steps<number> {
  let crc = -1;
  for (const piece of data) {
    crc = continueCrc(crc, piece);
    yield progress;
  }
  return ~crc;
}

/** Begins with -1; the checksum is what all bytes left there, inverted. */
export function continueCrc(crc: number, bytes: Uint8Array): number {
  let next = crc;
  // The lowest byte picks the table's entry for eight bits at once. Nothing but this number passes
  // from piece to piece, so where the data is cut doesn't change the checksum.
  for (const byte of bytes) next = (next >>> 8) ^ (crc32Table[(next ^ byte) & 255] as number);
  return next;
}
