import { parseYmd } from '../../../core/dates.ts';
import { fail } from '../../../core/errors.ts';
import { groupThousands, pad2, roundHalfAwayFromZero } from '../../../core/formats.ts';
import { toInternationalPhone } from '../../../core/phone.ts';
import { isEmailAddress } from '../../../core/texts.ts';
import { excelSerialToDate } from '../file/cell-values.ts';

/** What is wrong with one cell. It stands beside its row, and the other cells are read all the same. */
export class CellProblem extends Error {}

/** One cell of a row, trimmed, with the words that its column goes by. */
export interface Cell {
  /** "limit kredit" */
  label: string;
  text: string;
  /** The spreadsheet stored a number: it has no thousands marks, and its decimal mark is a point. */
  isNumber: boolean;
}

const refuse = (message: string): never => fail(new CellProblem(message));

const refuseScientific = (label: string, text: string): never =>
  refuse(
    `${label} "${text}" ditulis Excel dalam format ilmiah (E+). Ubah kolom ke format Angka / Teks lalu ketik ulang`,
  );

/** A number in thousandths. */
function parseNumberCell({ label, text, isNumber }: Cell, isStrict = false): number {
  const typed = text.trim().replaceAll('\u00A0', ' ');
  if (isNumber) return parseThousandths(label, typed, typed);
  // "Rp 12.500,-" and "IDR 12.500"
  const withoutCurrency = typed.replace(/^(?:rp|idr)\.?\s*/i, '').replace(/[.,]-+$/, '');
  const isBracketed = withoutCurrency.startsWith('(') && withoutCurrency.endsWith(')');
  const isNegative = isBracketed || withoutCurrency.startsWith('-');
  const unsigned = isBracketed ? withoutCurrency.slice(1, -1) : withoutCurrency.slice(isNegative ? 1 : 0);
  const digits = unsigned.replace(/\s/g, '');
  if (/^\d+(?:[.,]\d+)?e[+-]?\d+$/i.test(digits)) refuseScientific(label, text);
  if (!/^[\d.,]+$/.test(digits) || !/\d/.test(digits)) refuse(`${label} bukan angka: "${text}"`);
  const size = parseThousandths(label, withDecimalPoint(label, text, digits, isStrict), text);
  return isNegative ? -size || 0 : size;
}

/** "1.234,5" and "1,234.5" are both 1234.5; one mark alone is told by what stands around it. */
function withDecimalPoint(label: string, text: string, digits: string, isStrict: boolean): string {
  const points = digits.split('.').length - 1;
  const commas = digits.split(',').length - 1;
  const withoutGroups = (whole: string, mark: string): string => {
    const [first = '', ...groups] = whole.split(mark);
    const areGroups = /^\d{1,3}$/.test(first) && groups.every((group) => /^\d{3}$/.test(group));
    return areGroups ? first + groups.join('') : refuse(`${label} bukan angka yang benar: "${text}"`);
  };
  if (points > 0 && commas > 0) {
    const [decimal, thousands] = digits.lastIndexOf('.') > digits.lastIndexOf(',') ? ['.', ','] : [',', '.'];
    const [whole = '', fraction = '', ...more] = digits.split(decimal);
    if (more.length > 0) refuse(`${label} bukan angka yang benar: "${text}"`);
    return `${withoutGroups(whole, thousands)}.${fraction}`;
  }
  if (points > 1) return withoutGroups(digits, '.');
  if (commas > 1) return withoutGroups(digits, ',');
  // Indonesians write fifteen thousand as "15.000", but nobody writes "15000.000" for fifteen million.
  if (/^(?!0\.)\d{1,3}\.\d{3}$/.test(digits)) return digits.replace('.', '');
  if (isStrict && /^\d*,\d{3}$/.test(digits)) {
    refuse(`${label} "${text}" membingungkan (15,000 = 15 atau 15 ribu?). Tulis 15000 atau 15.000`);
  }
  return digits.replace(',', '.');
}

function parseThousandths(label: string, digits: string, text: string): number {
  const [, sign, whole = '', fraction = ''] = /^(-?)(\d*)(?:\.(\d*))?$/.exec(digits) ?? [];
  if (whole === '' && fraction === '') return refuse(`${label} bukan angka: "${text}"`);
  const significant = whole.replace(/^0+/, '');
  if (significant.length > 12) refuse(`${label} terlalu besar: "${text}"`);
  const roundedUp = Number(fraction[3] ?? 0) >= 5 ? 1 : 0;
  const value = Number(significant) * 1000 + Number(fraction.slice(0, 3).padEnd(3, '0')) + roundedUp;
  return sign ? -value || 0 : value;
}

export function parseRupiah(cell: Cell): number {
  const value = parseNumberCell(cell, true);
  if (value < 0) refuse(`${cell.label} tidak boleh minus`);
  // English spreadsheets make 12.5 of "12.500". What costs more may be an average.
  if (value < 1_000_000 && value % 1000 !== 0) {
    refuse(`${cell.label} "${cell.text}" membingungkan: ribuan atau pecahan? Tulis lengkap, mis. 12500 atau 12.500`);
  }
  return roundHalfAwayFromZero(value / 1000);
}

/** In thousandths of a unit. */
export function parseQuantity(cell: Cell, { isWhole = false, most = 1_000_000_000_000 } = {}): number {
  const { label, text, isNumber } = cell;
  const value = parseNumberCell(cell);
  if (value < 0) refuse(`${label} tidak boleh minus`);
  if (isWhole && value % 1000 !== 0) refuse(`${label} harus bilangan bulat: "${text}"`);
  if (!isWhole && !isNumber && /[.,]\d{4,}$/.test(text))
    refuse(`${label} maksimal 3 angka di belakang koma: "${text}"`);
  return value > most ? refuse(`${label} terlalu besar`) : value;
}

export function parseWholeInRange(cell: Cell, most: number, least = 0): number {
  const value = parseQuantity(cell, { isWhole: true }) / 1000;
  if (value >= least && value <= most) return value;
  return refuse(`${cell.label} harus ${groupThousands(least)}–${groupThousands(most)}`);
}

/** Null for an empty cell. */
export function parseText({ label, text }: Cell, longest: number): string | null {
  const read = text
    .split(/[\r\n]+/)
    .map((line) => line.trim())
    .filter((line) => line !== '')
    .join(' ');
  if (read.length > longest) refuse(`${label} terlalu panjang (${read.length} huruf, maks. ${longest})`);
  return read || null;
}

/** Other programs write ="0899" or '0899, so that a spreadsheet leaves the digits alone. */
const withoutGuard = (text: string): string => text.replace(/^="(.*)"$/, '$1').replace(/^'/, '');

/** A SKU or barcode. Of a long one that Excel took for a number, a CSV file keeps only the first digits. */
export function parseProductCode(cell: Cell): string | null {
  const text = withoutGuard(cell.text);
  if (/^\d+(?:[.,]\d+)?e\+\d+$/i.test(text)) refuseScientific(cell.label, text);
  return parseText({ ...cell, text }, 40);
}

/** "2026-12-31" */
export function parseDate({ label, text, isNumber }: Cell, firstYear = 2000): string {
  if (isNumber && /^\d{1,5}(?:\.\d+)?$/.test(text)) {
    const date = Number(text) <= 73_415 ? excelSerialToDate(Number(text)) : null;
    return date !== null && Number(date.slice(0, 4)) >= firstYear ? date : refuse(`${label} bukan tanggal: "${text}"`);
  }
  const yearFirst = /^(\d{4})[/.-](\d{1,2})[/.-](\d{1,2})(?:[ T].*)?$/.exec(text);
  const dayFirst = /^(\d{1,2})[/.-](\d{1,2})[/.-](\d{4})(?:\s.*)?$/.exec(text);
  const [year, month, day] = (yearFirst?.slice(1) ?? dayFirst?.slice(1).reverse() ?? []).map(Number);
  if (!year || month === undefined || day === undefined) {
    return refuse(`${label} bukan tanggal: "${text}" (tulis dd/mm/yyyy, mis. 31/12/2026)`);
  }
  const date = `${year}-${pad2(month)}-${pad2(day)}`;
  const isInCalendar = day > 0 && parseYmd(date).toISOString().startsWith(date);
  return isInCalendar && year >= firstYear && year <= 2100 ? date : refuse(`${label} tidak ada di kalender: "${text}"`);
}

export function parseEmail(cell: Cell): string | null {
  const email = parseText(cell, 120);
  if (email === null || isEmailAddress(email)) return email;
  return refuse(`format email tidak valid: ${email}`);
}

/** "+62812…" */
export function parsePhone(cell: Cell): string {
  const text = withoutGuard(cell.text);
  if (/^\+?\d+(?:[.,]\d+)?e\+?\d+$/i.test(text)) {
    refuse(
      `nomor HP rusak oleh Excel ("${text}" — angka terpotong). Ubah kolom telepon ke format Teks lalu ketik ulang nomornya`,
    );
  }
  const phone = toInternationalPhone(text);
  if (phone !== null) return phone;
  if (text.startsWith('+') && !text.startsWith('+62')) refuse(`nomor HP luar negeri belum bisa diimpor: ${text}`);
  const isLong = text.replace(/\D/g, '').length >= 9;
  return refuse(`nomor HP tidak valid${isLong ? '' : ' (terlalu pendek)'}: ${text}`);
}

type Choices<Choice extends string> = Readonly<Partial<Record<Choice, readonly string[]>>>;

/** The choice that goes by this name. */
export function findChoice<Choice extends string>(text: string, choices: Choices<Choice>): Choice | null {
  const plain = (name: string) =>
    name
      .toLowerCase()
      .trim()
      .replace(/[\s_\-./]+/g, ' ');
  const names = Object.keys(choices) as Choice[];
  return names.find((name) => choices[name]?.some((alias) => plain(alias) === plain(text))) ?? null;
}

export const parseChoice = <Choice extends string>({ text }: Cell, choices: Choices<Choice>): Choice =>
  findChoice(text, choices) ?? refuse(`jenis "${text}" tidak dikenal. Pilih: ${Object.keys(choices).join(' / ')}`);
