export const pad2 = (value: number): string => String(value).padStart(2, '0');

/** 1234567 as "1.234.567". */
export function groupThousands(value: number): string {
  const digits = String(Math.abs(value)).replace(/\B(?=(\d{3})+(?!\d))/g, '.');
  return value < 0 ? `-${digits}` : digits;
}

/** Money on screens: the sign stands before the currency, "-Rp1.000". */
export function formatRupiah(amount: number): string {
  return amount < 0 ? `-Rp${groupThousands(-amount)}` : `Rp${groupThousands(amount)}`;
}

/** Money in reports and messages, where the sign follows the currency: "Rp-1.000". */
export const prefixRupiah = (amount: number): string => `Rp${groupThousands(amount)}`;

/** Thousandths of a unit as people write them: 1500 is "1,5". */
export const formatQtyMilli = (qtyMilli: number): string => qtyText(qtyMilli, String);

/** The same within a sentence, where thousands are grouped: "1.234,5". */
export const formatQtyMilliText = (qtyMilli: number): string => qtyText(qtyMilli, groupThousands);

function qtyText(qtyMilli: number, wholeText: (units: number) => string): string {
  const size = Math.abs(qtyMilli);
  const fraction = String(size % 1000)
    .padStart(3, '0')
    .replace(/0+$/, '');
  return `${qtyMilli < 0 ? '-' : ''}${wholeText(Math.trunc(size / 1000))}${fraction && `,${fraction}`}`;
}

/** "12 pcs", or the number alone where goods have no unit. */
export const formatQtyWithUnit = (qtyMilli: number, unitCode: string | null): string =>
  `${formatQtyMilli(qtyMilli)} ${unitCode ?? ''}`.trim();

/**
 * The amount that a money field shows while someone types: digits only, grouped, at most 12 of them. Cents come with pasted
 * amounts, behind a comma as in "Rp 125.000,00", or behind a point that follows one as in "125,000.00": "1.25" alone is
 * what is left of "1.250".
 */
export function moneyFieldText(typed: string): string {
  const digits = typed
    .replace(/(,|(?<=,.*)\.)\d{1,2}\D*$/, '')
    .replace(/\D/g, '')
    .slice(0, 12);
  return digits === '' ? '' : groupThousands(Number(digits));
}

/** The amount behind the text of a money field. */
export const amountFromField = (text: string): number => Number.parseInt(text.replaceAll('.', ''), 10) || 0;

/** "12.500" as 12500, where a field may stay empty: null then, and NaN for what is no number. */
export function numberFromField(text: string): number | null {
  const digits = text.replaceAll('.', '').trim();
  if (digits === '') return null;
  return /^\d+$/.test(digits) ? Number(digits) : Number.NaN;
}

/** The text with which a money field starts: an amount of 0 leaves it empty. */
export const amountFieldText = (amount: number | null | undefined): string => (amount ? groupThousands(amount) : '');

/** The nearest whole number; halves go away from zero, as on paper. */
export const roundHalfAwayFromZero = (value: number): number => Math.sign(value) * Math.round(Math.abs(value)) || 0;

/** "kategori, wilayah & titik lokasi" */
export function joinWithAnd(items: readonly string[]): string {
  if (items.length < 2) return items.join('');
  return `${items.slice(0, -1).join(', ')} & ${items.at(-1)}`;
}

/** Outlets without a country are Indonesian. */
export const isIndonesia = (countryCode: string | null): boolean => !countryCode || countryCode === 'ID';

const mebibyte = 1024 ** 2;

/** "350 KB", "1,5 MB" or "1,25 GB" */
export function formatBytes(bytes: number): string {
  if (bytes < mebibyte) return `${Math.round(bytes / 1024)} KB`;
  const [size, decimals, unit] = bytes < 1024 * mebibyte ? [mebibyte, 1, 'MB'] : [1024 * mebibyte, 2, 'GB'];
  return `${(bytes / size).toFixed(decimals).replace('.', ',')} ${unit}`;
}
