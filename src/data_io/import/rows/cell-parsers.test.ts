import { expect, test } from 'vitest';
import {
  type Cell,
  parseChoice,
  parseDate,
  parseEmail,
  parsePhone,
  parseProductCode,
  parseQuantity,
  parseRupiah,
  parseText,
  parseWholeInRange,
} from './cell-parsers.ts';

/** What a parser gives, or the message with which it refuses. */
const read = <Value>(parse: (cell: Cell) => Value, text: string, isNumber = false): Value | string => {
  try {
    return parse({ label: 'isi', text, isNumber });
  } catch (error) {
    return (error as Error).message;
  }
};

const confusing = 'isi "15,000" membingungkan (15,000 = 15 atau 15 ribu?). Tulis 15000 atau 15.000';
const broken = (text: string) =>
  `isi "${text}" membingungkan: ribuan atau pecahan? Tulis lengkap, mis. 12500 atau 12.500`;

test.each<[string, string | number, string | number]>([
  ['Rp 15.000', 15_000, 15_000_000],
  ['15000', 15_000, 15_000_000],
  ['15,000.00', 15_000, 15_000_000],
  ['1.234.567,5', 1_234_568, 1_234_567_500],
  ['15000.000', 15_000, 15_000_000],
  ['Rp 12.500,-', 12_500, 12_500_000],
  ['IDR 12.500', 12_500, 12_500_000],
  ['0.125', broken('0.125'), 125],
  ['12,5', broken('12,5'), 12_500],
  ['15,000', confusing, 15_000],
  ['(15.000)', 'isi tidak boleh minus', 'isi tidak boleh minus'],
  ['- 5', 'isi tidak boleh minus', 'isi tidak boleh minus'],
  ['1.234.56', 'isi bukan angka yang benar: "1.234.56"', 'isi bukan angka yang benar: "1.234.56"'],
  ['1,2.3,4', 'isi bukan angka yang benar: "1,2.3,4"', 'isi bukan angka yang benar: "1,2.3,4"'],
  ['dua', 'isi bukan angka: "dua"', 'isi bukan angka: "dua"'],
  ['.', 'isi bukan angka: "."', 'isi bukan angka: "."'],
  ['1,23456', broken('1,23456'), 'isi maksimal 3 angka di belakang koma: "1,23456"'],
  ['2.000.000.000', 2_000_000_000, 'isi terlalu besar'],
  ['1234567890123', 'isi terlalu besar: "1234567890123"', 'isi terlalu besar: "1234567890123"'],
])('the text %s is %s as money and %s as a quantity', (text, amount, quantity) => {
  expect([read(parseRupiah, text), read(parseQuantity, text)]).toEqual([amount, quantity]);
});

test('the number of a cell has no thousands marks', () => {
  expect(read(parseRupiah, '15.000', true)).toBe(15);
  expect(read(parseRupiah, '14999.999999999998', true)).toBe(15_000);
});

test('counts are whole and within their limits', () => {
  const points = (cell: Cell) => parseWholeInRange(cell, 100_000_000);
  expect(['120', '1,5', '200.000.000'].map((text) => read(points, text))).toEqual([
    120,
    'isi harus bilangan bulat: "1,5"',
    'isi harus 0–100.000.000',
  ]);
});

const notInCalendar = (text: string) => `isi tidak ada di kalender: "${text}"`;

test.each<[string, string]>([
  ['31/12/2026', '2026-12-31'],
  ['1.2.2026 10:00', '2026-02-01'],
  ['2026-12-31T10:00', '2026-12-31'],
  ['2026/1/31', '2026-01-31'],
  ['29/02/2025', notInCalendar('29/02/2025')],
  ['00/01/2025', notInCalendar('00/01/2025')],
  ['12/13/2025', notInCalendar('12/13/2025')],
  ['31/12/1999', notInCalendar('31/12/1999')],
  ['besok', 'isi bukan tanggal: "besok" (tulis dd/mm/yyyy, mis. 31/12/2026)'],
])('the date %s', (text, expected) => {
  expect(read(parseDate, text)).toBe(expected);
});

test('a date may be the number of its day, and births go further back', () => {
  expect(read(parseDate, '46387.5', true)).toBe('2026-12-31');
  expect(read(parseDate, '99999', true)).toBe('isi bukan tanggal: "99999"');
  const born = (cell: Cell) => parseDate(cell, 1900);
  expect([read(born, '17/08/1905'), read(born, '2000', true)]).toEqual(['1905-08-17', '1905-06-22']);
});

test.each([
  ['0812-3456-7890', '+6281234567890'],
  ['="081234567890"', '+6281234567890'],
  ['1,5E+12', expect.stringContaining('nomor HP rusak oleh Excel ("1,5E+12" — angka terpotong)')],
  ['+65 9123 4567', 'nomor HP luar negeri belum bisa diimpor: +65 9123 4567'],
  ['0812', 'nomor HP tidak valid (terlalu pendek): 0812'],
  ['123456789', 'nomor HP tidak valid: 123456789'],
])('the phone number %s', (text, expected) => {
  expect(read(parsePhone, text)).toEqual(expected);
});

test.each(['="0899"', "'0899", '0899'])('the barcode %s keeps its zero', (text) => {
  expect(read(parseProductCode, text)).toBe('0899');
});

test('texts are one line of limited length', () => {
  expect(read((cell) => parseText(cell, 9), ' Jl. \n\n Melati ')).toBe('isi terlalu panjang (10 huruf, maks. 9)');
  expect(read((cell) => parseText(cell, 10), ' Jl. \n\n Melati ')).toBe('Jl. Melati');
  expect(read(parseEmail, 'ani@mail')).toBe('format email tidak valid: ani@mail');
  const choices = { jasa: ['jasa', 'jasa servis'], part: ['part'] };
  expect(read((cell) => parseChoice(cell, choices), 'Jasa_Servis')).toBe('jasa');
  expect(read((cell) => parseChoice(cell, choices), 'oli')).toBe('jenis "oli" tidak dikenal. Pilih: jasa / part');
});
