import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import * as v from 'valibot';
import { formatRupiah } from '../../core/formats.ts';
import { debtBookConfig } from './debt-book-config.ts';

const { move } = debtBookConfig;

const fileShape = v.looseObject({ format: v.literal('kovani-utang-move'), sha256: v.string() });

interface MoveFileCheck {
  ok: boolean;
  code: 'OK' | keyof typeof move.messages;
  /** Null when the file is sound. */
  message: string | null;
}

/** Whether a file that the debt-book app has written is whole, and not from a later version than this app knows. */
export function checkDebtBookMoveFile(file: unknown): MoveFileCheck {
  const read = v.safeParse(fileShape, file);
  if (!read.success || digestOf(read.output) !== read.output.sha256) return refused('HASH_BAD');
  const { schema } = read.output;
  if (!Number.isInteger(schema) || (schema as number) > move.schema) return refused('SCHEMA_NEWER');
  return { ok: true, code: 'OK', message: null };
}

const refused = (code: keyof typeof move.messages): MoveFileCheck => ({
  ok: false,
  code,
  message: move.messages[code],
});

function digestOf({ sha256: _given, ...content }: Readonly<Record<string, unknown>>): string {
  return bytesToHex(sha256(utf8ToBytes(canonicalJson(content))));
}

/** The one text for a value, whatever the order of its keys was. */
function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  const entries = Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1));
  return `{${entries.map(([key, part]) => `${JSON.stringify(key)}:${canonicalJson(part)}`).join(',')}}`;
}

/** What becomes of a file: whether it may be moved in, and what it brings. */
export interface DebtMovePlan {
  ok: boolean;
  code: string;
  message: string | null;
  bookName: string | null;
  contactCount: number;
  receivablesTotal: number;
  payablesTotal: number;
  /** The decoded file. */
  content: unknown;
  summary: Readonly<Record<string, number>>;
}

/** This app takes no debt books in yet: a sound file is refused as well. */
export function moveFilePlan(bytes: Uint8Array): DebtMovePlan {
  const content = decode(bytes);
  const check = checkDebtBookMoveFile(content);
  const { code, message } = check.ok ? refused('NOT_POS') : check;
  const nothing = { bookName: null, contactCount: 0, receivablesTotal: 0, payablesTotal: 0, summary: {} };
  return { ok: false, code, message, content, ...nothing };
}

function decode(bytes: Uint8Array): unknown {
  try {
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
  } catch {
    return null;
  }
}

/** "Warung Ani: 12 kontak. Piutang Rp350.000, utang ke pemasok Rp0." */
export const debtMoveSummaryText = (plan: DebtMovePlan): string =>
  `${plan.bookName ?? 'Zire Rizur'}: ${plan.contactCount} kontak. Piutang ${formatRupiah(plan.receivablesTotal)}, utang ke pemasok ${formatRupiah(plan.payablesTotal)}.`;

/** A document keeps its number, or gets "-BU", "-BU2", "-BU3" and so on behind it. */
export function freeMovedNumber(number: string, taken: ReadonlySet<string>): string {
  let free = number;
  for (let count = 1; taken.has(free); count++) free = `${number}-BU${count > 1 ? count : ''}`;
  return free;
}
