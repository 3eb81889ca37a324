import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { writeMeta } from '../../core/settings.ts';
import { importFile, previewImport } from '../../testing/test-imports.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import type { ColumnChoice } from './columns/column-choice.ts';
import type { ImportStep } from './import-steps.ts';

const read = (content: readonly Uint8Array<ArrayBuffer>[]) => Uint8Array.from(Buffer.concat(content));

test.each([
  ['products', 'xlsx', 'templat-impor-jasa-dan-sparepart.xlsx', 2],
  ['products', 'csv', 'templat-impor-jasa-dan-sparepart.csv', 2],
  ['customers', 'xlsx', 'templat-impor-pelanggan.xlsx', 1],
] as const)('the template for %s as %s can be brought in as it is', async (kind, format, fileName, count) => {
  const { call } = openWorkshop();
  const { name, content } = await call.dataIo.exportImportTemplate(kind, format);
  expect(name).toBe(fileName);
  const batch = await call.dataIo.prepareImportBatch(kind, name, read(content));
  expect(batch).toMatchObject({ needsReview: false, headerNote: null });
  expect(await call.dataIo.saveImport(batch)).toMatchObject({ total: count, created: count });
});

test.each(['libreoffice', 'gnumeric', 'openpyxl'])(
  'a workbook that %s has written is read as people see it',
  async (by) => {
    const file = readFileSync(new URL(`file/written-by/${by}.xlsx`, import.meta.url));
    const { call } = openWorkshop();
    const batch = await call.dataIo.prepareImportBatch('customers', `${by}.xlsx`, Uint8Array.from(file));
    expect(batch.choice).toEqual(['nama', 'telepon', 'alamat', 'tanggal_lahir', 'poin']);
    expect(batch.sheet.sheetNote).toBe('Lembar "Pelanggan" dibaca. Yang tidak dibaca: "Lama".');
    expect(batch.sheet.dataRows.map(({ line, cells }) => [line, ...cells])).toEqual([
      [4, 'Budi "Oli" & Co', '0812-3456-7890', 'Jl. Melati 5\nBandung', '1990-08-17', '120'],
      [5, 'Siti', '81298765432', '', '1985-02-03', '1500.5'],
    ]);
  },
);

test('wrong rows leave as they stand in the file, with what is wrong beside them', async () => {
  const store = openWorkshop();
  const csv = 'Laporan;;\nNama Lengkap;No HP;Kota\nAni;0812345678;Bogor\nBudi;12\n';
  const { batch, rows } = await previewImport(store, 'customers', csv);
  const { name, content } = await store.call.dataIo.exportWrongRows(batch, rows);
  expect(name).toBe('baris-salah-pelanggan.xlsx');
  const { sheet } = await store.call.dataIo.prepareImportBatch('customers', name, read(content));
  expect([sheet.headers, ...sheet.dataRows.map(({ cells }) => cells)]).toEqual([
    ['Nama Lengkap', 'No HP', 'Kota', 'Kesalahan'],
    ['Budi', '12', '', 'nomor HP tidak valid (terlalu pendek): 12'],
  ]);
});

test('the second of two prices under one title is shown to whoever knows which is which', async () => {
  const needsReview = async (csv: string) => (await previewImport(openWorkshop(), 'products', csv)).batch.needsReview;
  expect(await needsReview('Nama;Harga;;Stok\nOli;40000;52000;3\n')).toBe(true);
  expect(await needsReview('Nama;Stok;Harga\nOli;3;40000;52000\n')).toBe(true);
  expect(await needsReview('Nama;Harga;;Stok;\nOli;40000;;3;\n')).toBe(false);
});

test('the sum below a list is none of its rows', async () => {
  const { batch, rows } = await previewImport(openWorkshop(), 'products', 'No;Nama;Harga\n1;Total;9000\n;Total;9000\n');
  expect(batch.totalNote).toBe('Baris 3 ("Total") dilewati: itu jumlah, bukan data.');
  expect(rows.map(({ label }) => label)).toEqual(['Total']);
  const brands = await previewImport(
    openWorkshop(),
    'products',
    'Merek;Nama;Harga\nShell;Helix;9000\nTotal;Quartz;9000\n',
  );
  expect(brands.rows.map(({ label }) => label)).toEqual(['Helix', 'Quartz']);
});

test('a choice of columns counts for files with the same titles, and for its own step', async () => {
  const store = openWorkshop();
  const csv = 'Orang;HP;Sisa\nAni;0812345678;5000\n';
  const open = async (step: ImportStep) => (await previewImport(store, step, csv).catch(() => null))?.batch;
  const choice: ColumnChoice = ['nama', 'telepon', 'saldo_piutang'];
  await store.call.dataIo.rememberImportColumns({
    step: 'receivables',
    choice,
    sheet: { headers: ['Orang', 'HP', 'Sisa'] },
  });
  expect(await open('receivables')).toMatchObject({ choice, needsReview: false });
  expect(await open('customers')).toBeUndefined();
});

test('a guess that nobody changed is remembered once something was brought in with it, other pairs at once', async () => {
  const store = openWorkshop();
  const list = (brush: string) => `Nama Barang;Harga;\nBusi;9000;15000\nKampas;${brush};45000\n`;
  const open = async (brush: string) => {
    const { batch } = await previewImport(store, 'products', list(brush));
    if (batch.needsReview) await store.call.dataIo.rememberImportColumns(batch);
    return batch;
  };
  await expect(store.call.dataIo.saveImport(await open('x'))).rejects.toThrow('Ada 1 baris yang salah');
  const again = await open('30000');
  expect(again.needsReview).toBe(true);
  await store.call.dataIo.saveImport(again);
  expect(await open('30000')).toMatchObject({ needsReview: false, choice: again.choice });

  const byHand = ['nama', 'harga_modal', 'harga_jual'];
  for (const choice of [byHand, again.choice]) {
    await store.call.dataIo.rememberImportColumns({ ...again, choice });
    expect(await open('30000')).toMatchObject({ needsReview: false, choice });
  }
});

test('a book of debts whose balance an earlier version took for money of its customers is paired anew', async () => {
  const store = openWorkshop();
  const former = ['nama', 'telepon', 'saldo_piutang', null, 'saldo_deposit'];
  writeMeta(
    store.database,
    'import_column_choices',
    JSON.stringify({ 'customers:nama|hp|hutang|bayar|saldo': former }),
  );
  const { batch } = await previewImport(
    store,
    'customers',
    'Nama;HP;Hutang;Bayar;Saldo\nAni;0812345678;9000;5000;4000\n',
  );
  expect(batch).toMatchObject({ needsReview: true, choice: ['nama', 'telepon', null, null, 'saldo_piutang'] });
});

test('what was brought in is remembered step by step', async () => {
  const store = openWorkshop();
  await importFile(store, 'customers', 'nama;hp\nAni;0812345678\n');
  expect(await store.call.dataIo.loadImportSteps()).toEqual([
    { step: 'products', isAllowed: true, doneRows: null },
    { step: 'customers', isAllowed: true, doneRows: 1 },
    { step: 'receivables', isAllowed: true, doneRows: null },
  ]);
});
