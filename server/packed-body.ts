import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { fail } from '../src/core/errors.ts';
import { unclearRequest } from './http.ts';

const mostBytes = 8 * 1024 * 1024;

/** How much a body packed with gzip says that it holds: that stands at its end. */
export function unpackedSize(packed: Buffer): number {
  const size = packed.length < 4 ? 0 : packed.readUInt32LE(packed.length - 4);
  return size > mostBytes ? fail(unclearRequest()) : size;
}

/** Whoever has packed more than it said wanted to fill the memory. */
export const unpack = (packed: Buffer, size: number) =>
  promisify(gunzip)(packed, { maxOutputLength: size }).catch(() => fail(unclearRequest()));
