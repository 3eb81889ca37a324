import { sha1 } from '@noble/hashes/legacy.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, concatBytes, hexToBytes, randomBytes, utf8ToBytes } from '@noble/hashes/utils.js';

const counterLimit = 2n ** 42n;

/** What the last id was made of. Tests with several phones give each its own. */
export const lastId = { millisecond: -1n, counter: 0n };

/**
 * A new row id. Ids sort in the order in which they were made, also within a millisecond and after the device's
 * clock was set back. The data worker alone makes them: two generators would break that order.
 */
export function uuidV7(): string {
  const now = BigInt(Date.now());
  if (now > lastId.millisecond) {
    lastId.millisecond = now;
    // The top bit stays free, which leaves room to count up within the millisecond.
    lastId.counter = randomBits(41);
  } else {
    lastId.counter += 1n;
    if (lastId.counter === counterLimit) {
      lastId.millisecond += 1n;
      lastId.counter = 0n;
    }
  }
  const time = hex(lastId.millisecond, 12);
  const high = hex(lastId.counter >> 30n, 3);
  const low = hex((lastId.counter & (2n ** 30n - 1n)) | (1n << 31n), 8);
  return `${time.slice(0, 8)}-${time.slice(8)}-7${high}-${low.slice(0, 4)}-${low.slice(4)}${hex(randomBits(32), 8)}`;
}

const hex = (value: bigint, digits: number): string => value.toString(16).padStart(digits, '0');

function randomBits(bits: number): bigint {
  const bytes = randomBytes(Math.ceil(bits / 8));
  return BigInt(`0x${bytesToHex(bytes)}`) & (2n ** BigInt(bits) - 1n);
}

/** An id that every device derives alike from a name, so that the same thing made twice merges: a vehicle's, for one. */
export function uuidV5(namespace: string, name: string): string {
  const digits = namespace.replaceAll('-', '');
  if (!/^[0-9a-f]{32}$/i.test(digits)) throw new Error('uuidV5: invalid namespace');
  return namedUuid(sha1(concatBytes(hexToBytes(digits), utf8ToBytes(name))), 5);
}

/** The same for things of which the text itself says what they are, such as "cash-day|…". */
export const stableTextId = (text: string): string => namedUuid(sha256(utf8ToBytes(text)), 8);

/**
 * The id of an entry that is made in the knowledge of those before it. Two phones that know the same and make the same
 * entry write one row; what is made later, in the knowledge of that, is another.
 */
export const followingEntryId = (what: string, before: readonly { id: string }[]): string =>
  stableTextId([what, ...before.map(({ id }) => id).sort()].join('|'));

/**
 * The id of what a void or a return writes to take an entry back. Two phones that void the same document while they are
 * apart then write the same rows, and money and goods go back once.
 */
export const voidEntryId = (...entry: readonly (string | number)[]): string =>
  stableTextId(['void', ...entry].join('|'));

function namedUuid(digest: Uint8Array, version: number): string {
  const bytes = digest.slice(0, 16);
  bytes[6] = ((bytes[6] as number) & 0x0f) | (version << 4);
  bytes[8] = ((bytes[8] as number) & 0x3f) | 0x80;
  return bytesToHex(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');
}
