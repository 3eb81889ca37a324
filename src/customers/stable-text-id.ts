import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { namedUuid } from '../core/ids.ts';

/** The id that every device derives alike from a text, so that a thing done on two of them is there once. */
export const stableTextId = (text: string): string => namedUuid(sha256(utf8ToBytes(text)), 8);
