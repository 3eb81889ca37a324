import { expect, test } from 'vitest';
import { catalogueColumns } from './catalogue-columns.ts';
import { columnMappingProblems, needsMappingReview } from './column-choice.ts';
import { headerKey } from './column-spec.ts';
import { customerColumns } from './customer-columns.ts';
import { autoMatchColumns, detectHeaderRow, type KnownColumns } from './match-columns.ts';

const customers: KnownColumns = { kind: 'customers', columns: customerColumns, hidesCost: false };
const goods: KnownColumns = { kind: 'products', columns: catalogueColumns('BOTH', false), hidesCost: true };

const pairs = (headers: string[], known = customers) =>
  autoMatchColumns(headers, known).map(({ key, level, takenKey }) => [level, takenKey ?? key]);

test('titles are alike however they are written', () => {
  const titles = ['Harga Jual (Rp)*', 'harga-jual', ' _HARGA . jual_', 'Hrg.Jual'];
  expect(titles.map(headerKey)).toEqual(Array(4).fill('harga_jual'));
});

test('columns are paired by their names, by synonyms, and by words in common', () => {
  expect(pairs(['Nama', 'No. HP', 'Nama Lengkap', 'DOB', '', 'Kota'])).toEqual([
    ['sure', 'nama'],
    ['sure', 'telepon'],
    ['none', 'nama'],
    ['sure', 'tanggal_lahir'],
    ['none', null],
    ['none', null],
  ]);
  expect(pairs(['Harga Jual Per Pcs', 'Rp', 'HPP', 'Hrg Beli', 'Sisa'], goods)).toEqual([
    ['guess', 'harga_jual'],
    ['none', null],
    ['ignored', null],
    ['ignored', null],
    ['sure', 'stok_awal'],
  ]);
});

test.each([
  [['Nama', 'HP', 'Hutang', 'Dibayar', 'Sisa Hutang'], customers, 'saldo_piutang'],
  [['Nama', 'HP', 'Total Piutang', 'Bayar', 'Sisa'], customers, 'saldo_piutang'],
  [['Nama', 'HP', 'Hutang', 'Bayar', 'Saldo'], customers, 'saldo_piutang'],
  [['Nama', 'Harga', 'Stok Awal', 'Keluar', 'Stok Akhir'], goods, 'stok_awal'],
  [['Nama', 'Harga', 'Stok', 'Keluar', 'Saldo'], goods, 'stok_awal'],
])('of %j the last column counts: what is left', (titles, known, key) => {
  expect(
    autoMatchColumns(titles, known)
      .map((match) => match.key)
      .lastIndexOf(key),
  ).toBe(4);
  expect(pairs(titles, known)[2]).toEqual(['none', key]);
});

test.each([
  [['Nama', 'HP', 'Saldo', 'Piutang']],
  [['Nama', 'HP', 'Piutang', 'Saldo']],
  [['Nama', 'HP', 'Saldo', 'Hutang', 'Bayar']],
  [['Nama', 'HP', 'Hutang', 'Bayar', 'Sisa', 'Saldo']],
  [['Nama', 'HP', 'Tgl Bayar', 'Hutang', 'Saldo']],
  [['Nama', 'HP', 'Top Up', 'Bayar', 'Saldo']],
])('in %j "Saldo" is money of the customer', (titles) => {
  expect(pairs(titles)[titles.indexOf('Saldo')]).toEqual(['sure', 'saldo_deposit']);
});

test.each([
  [
    ['Deskripsi', 'Hrg. Barang'],
    [null, 'harga_jual'],
  ],
  [
    ['Harga Kulakan', 'Harga Toko'],
    ['harga_modal', 'harga_jual'],
  ],
  [
    ['Harga Barang', 'Harga Jual'],
    [null, 'harga_jual'],
  ],
  [
    ['Harga Normal', 'Harga Jual Per Pcs'],
    [null, 'harga_jual'],
  ],
])('of %j the selling price is that which says so, or else that of the goods', (titles, keys) => {
  const known: KnownColumns = { ...goods, columns: catalogueColumns('BOTH', true), hidesCost: false };
  expect(autoMatchColumns(titles, known).map(({ key }) => key)).toEqual(keys);
});

test('titles that many kinds of lists have are no guess, and neither is what no row needs', () => {
  expect(pairs(['No', 'Tgl', 'Total', 'Poin Bonus', 'Nama Panggilan']).map(([, key]) => key)).toEqual([
    ...Array(4).fill(null),
    'nama',
  ]);
  expect(pairs(['No', 'Stok Minimum', 'Harga Kulakan'], goods).map(([, key]) => key)).toEqual(Array(3).fill(null));
});

test('the pairs are shown when they may be wrong, and not for what is kept out anyway', () => {
  const asks = (headers: string[], known: KnownColumns) =>
    needsMappingReview(headers, known.columns, autoMatchColumns(headers, known));
  expect(asks(['Nama', 'HP', ''], customers)).toBe(false);
  expect(asks(['Nama', 'Jenis', 'HPP'], goods)).toBe(false);
  expect(asks(['Nama', 'Harga Part', 'Harga Beli'], goods)).toBe(false);
  expect(asks(['Nama', 'Harga Part', 'Harga Motor'], goods)).toBe(true);
  expect(asks(['Nama', 'HP', 'Kota'], customers)).toBe(true);
  expect(asks(['Nama'], customers)).toBe(true);
});

test('the header is the first row with most of the columns', () => {
  const line = (...rows: string[][]) =>
    detectHeaderRow(
      rows.map((cells, index) => ({ line: index + 1, cells })),
      customers,
    );
  expect(line(['Laporan pelanggan'], ['Nama Pelanggan', 'No. HP'], ['nama', 'hp'], ['Budi', '0812'])).toBe(2);
  expect(line(['nama', 'hp'], ['nama', 'hp', 'alamat'])).toBe(2);
  expect(line(['nama', 'Budi'], ['poin', 'alamat'])).toBe(null);
  expect(line(...Array(15).fill(['x']), ['nama', 'hp'])).toBe(null);
});

test('a choice needs every required column, and each only once', () => {
  expect(columnMappingProblems('customers', customerColumns, ['nama', 'nama', null])).toEqual([
    'Kolom wajib Nomor HP belum dipasangkan.',
    'Dua kolom file dipasangkan ke Nama pelanggan. Pilih salah satu.',
  ]);
});
