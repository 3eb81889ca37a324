import { ymdText } from '../../../core/dates.ts';

/** Digits with an optional fraction and exponent. */
const number = /^[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?$/i;

/**
 * The day behind the number that spreadsheets store for a date; null when there is no such day. Their calendar has a 29
 * February 1900, which is day 60: before it they are one day behind.
 */
export function excelSerialToDate(serial: number, date1904 = false): string | null {
  const day = Math.floor(serial);
  if (!(day >= 0 && day < 2_958_466)) return null;
  return ymdText(date1904 ? new Date(1904, 0, 1 + day) : new Date(1899, 11, (day < 60 ? 31 : 30) + day));
}

/** A number as people write it, without ".0" and powers of ten. */
export function normalizeNumberCell(text: string): string {
  if (!number.test(text.trim())) return text;
  const value = Number(text);
  if (!Number.isFinite(value)) return text;
  if (Number.isInteger(value) && Math.abs(value) < 1e15) return String(value || 0);
  if (!/e/i.test(text)) return text;
  return Math.abs(value) < 1e21 ? value.toFixed(6).replace(/\.?0+$/, '') : BigInt(value).toString();
}

/** The number of a cell that is shown as a date; null when it holds none. */
export const dateOfCell = (text: string, date1904: boolean): string | null =>
  number.test(text.trim()) ? excelSerialToDate(Number(text), date1904) : null;

const isDateFormatId = (id: number): boolean =>
  (id >= 14 && id <= 22) || (id >= 27 && id <= 36) || (id >= 45 && id <= 47) || (id >= 50 && id <= 58);

/** Whether a format shows a day: "dd/mm/yyyy" does, "0.00" and the time "hh:mm" don't. */
function isDateFormatCode(code: string): boolean {
  const marks = code.replace(/"[^"]*"|\[[^\]]*\]|\\./g, '');
  return /[dy]/i.test(marks);
}

/** How many digits a format such as "0000000000000" shows at least; 0 for all others. */
export const fewestDigits = (code = ''): number => /^0*(?=;|$)/.exec(code)?.[0].length ?? 0;

export const isDateFormat = (id: number, customCodes: ReadonlyMap<number, string>): boolean =>
  isDateFormatId(id) || isDateFormatCode(customCodes.get(id) ?? '');
