import { beforeEach, expect, test } from 'vitest';
import { walkInCustomer } from '../../core/config/walk-in-customer.ts';
import { addLoyaltyPoints } from '../../customers/loyalty/loyalty-points.ts';
import { saveServicePackage } from '../../price_list/save-service.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { importFile } from '../../testing/test-imports.ts';
import { addProduct, addService, goods, withVariants } from '../../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import type { SheetRow } from './file/sheet.ts';
import { ZipReader } from './file/zip-reader.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

async function exportedSheet(step: 'customers' | 'products') {
  const file = step === 'customers' ? 'pelanggan.xlsx' : 'produk.xlsx';
  const { content } = await store.call.dataIo.exportAllData();
  const bytes = await new ZipReader(Uint8Array.from(Buffer.concat(content))).content(file);
  return store.call.dataIo.prepareImportBatch(step, file, bytes);
}

/** A sheet of the export, with other cells in the rows of these names: what it changes in the store, and what is said. */
async function bringBack(step: 'customers' | 'products', edits: Record<string, Record<string, string>>) {
  const batch = await exportedSheet(step);
  const { headers, dataRows } = batch.sheet;
  const edited = dataRows.map((row) => {
    const name = [row.cells[headers.indexOf('Nama')], row.cells[headers.indexOf('Varian')]].filter(Boolean).join(' ');
    return { ...row, cells: row.cells.map((cell, column) => edits[name]?.[headers[column] as string] ?? cell) };
  });
  const request = { ...batch, sheet: { ...batch.sheet, dataRows: edited } };
  const { rows } = await store.call.dataIo.checkImport(request);
  const before = storedValues();
  await store.call.dataIo.saveImport(request);
  const changed = storedValues().filter((value) => !before.includes(value));
  return { changed, errors: rows.flatMap(({ errors }) => errors), warnings: rows.flatMap(({ warnings }) => warnings) };
}

const storedValues = () =>
  ['customers', 'loyalty_ledger', 'items', 'item_variants', 'stock_movements'].flatMap((table) =>
    store.database
      .selectAll(`SELECT * FROM ${table}`)
      .flatMap(({ updated_at, version, ...row }) =>
        Object.entries(row).map(([column, value]) => `${table}.${row.id}.${column} = ${value}`),
      ),
  );

test('of exported customers exactly the changed cell changes', async () => {
  const budi = addCustomer(store, 'Budi', { phone: '+6281234567890', address: 'Jl. Melati 5\nBandung', notes: 'VIP' });
  const eko = addCustomer(store, 'Eko');
  addCustomer(store, 'Lim', { phone: '+6598765432' });
  addLoyaltyPoints(store.context, { customerId: budi, points: 120, kind: 'EARN', refType: 'sale', note: '' });
  expect(await bringBack('customers', {})).toEqual({ changed: [], errors: [], warnings: [] });
  expect(await bringBack('customers', { Budi: { Telepon: '0812 9999 999' }, Eko: { Nama: 'Eko S' } })).toEqual({
    changed: [`customers.${budi}.phone = +628129999999`, `customers.${eko}.name = Eko S`],
    errors: [],
    // Another name stands first.
    warnings: ['diubah: nama', 'diubah: nomor HP'],
  });
  const refused = { Budi: { Poin: '500', Catatan: '' }, [walkInCustomer.name]: { Nama: 'Umum' } };
  expect((await bringBack('customers', refused)).warnings).toEqual(
    expect.arrayContaining([
      'tidak dihapus: Catatan (sel kosong tidak mengubah data)',
      'poin tidak diubah: poin mengikuti transaksi pelanggan',
    ]),
  );
});

test('of exported goods and services exactly the changed cell changes', async () => {
  addService(store, 'Cuci', 20_000);
  saveServicePackage(store.context, { itemId: null, name: 'Tune up', prices: { MOTOR: 75_000, CAR_BIG: 250_000 } });
  const busi = addProduct(store, goods({ name: 'Busi' }));
  addProduct(store, withVariants([{ name: '800 ml' }, { name: '1 l' }], { name: 'Oli' }));
  const variant = (name: string) =>
    store.database.selectOne<{ id: string }>('SELECT id FROM item_variants WHERE name = ?', [name])?.id;
  expect(await bringBack('products', {})).toEqual({ changed: [], errors: [], warnings: [] });
  const edits = {
    Busi: { Nama: 'Busi NGK' },
    'Tune up Motor': { 'Harga jual': '80000' },
    'Oli 1 l': { SKU: 'OLI-1' },
  };
  const { changed, errors } = await bringBack('products', edits);
  expect(errors).toEqual([]);
  expect(changed.sort()).toEqual(
    [
      `items.${busi.itemId}.name = Busi NGK`,
      `item_variants.${variant('Motor')}.sell_price = 80000`,
      `item_variants.${variant('1 l')}.sku = OLI-1`,
    ].sort(),
  );
});

test.each(['customers', 'products'] as const)(
  'a row of %s that was copied with its ID, or else with its number, is refused',
  async (step) => {
    addCustomer(store, 'Budi', { phone: '+6281234567890' });
    addProduct(store, goods({ name: 'Busi', sku: 'B1' }));
    const batch = await exportedSheet(step);
    const [first, ...others] = batch.sheet.dataRows;
    const row = first as SheetRow;
    const { headers } = batch.sheet;
    const copy = { ...row, line: 99, cells: row.cells.with(headers.indexOf('Nama'), 'Siti') };
    const withoutId = { ...copy, line: 100, cells: copy.cells.with(headers.indexOf('ID'), '') };
    const { rows } = await store.call.dataIo.checkImport({
      ...batch,
      sheet: { ...batch.sheet, dataRows: [row, ...others, copy, withoutId] },
    });
    expect(rows.filter(({ errors }) => errors.length > 0)).toMatchObject([
      { line: 99, errors: [`ID sama dengan baris ${row.line}. Untuk data baru, kosongkan kolom ID`] },
      {
        line: 100,
        errors: [expect.stringMatching(/^(nomor HP|kode) sudah dipakai (pelanggan "Budi"|produk "Busi")$/)],
      },
    ]);
  },
);

test('who is added as a copy of another row, without its ID, gets none of their points', async () => {
  const budi = addCustomer(store, 'Budi', { phone: '+6281234567890' });
  addLoyaltyPoints(store.context, { customerId: budi, points: 120, kind: 'EARN', refType: 'sale', note: '' });
  const batch = await exportedSheet('customers');
  const { headers, dataRows } = batch.sheet;
  const row = dataRows.find(({ cells }) => cells.includes('Budi')) as SheetRow;
  const changes: Record<string, string> = { Nama: 'Siti', Telepon: '081234567891', ID: '' };
  const copy = { ...row, line: 99, cells: row.cells.map((cell, column) => changes[headers[column] as string] ?? cell) };
  await store.call.dataIo.saveImport({ ...batch, sheet: { ...batch.sheet, dataRows: [...dataRows, copy] } });
  expect(store.database.selectAll('SELECT name, points FROM customers WHERE phone IS NOT NULL ORDER BY name')).toEqual([
    { name: 'Budi', points: 120 },
    { name: 'Siti', points: 0 },
  ]);
});

test.each([[['Nama', 'Telepon', 'Poin', 'ID']], [['Nama', 'Telepon', 'Poin']]])(
  'of an export that was cut down to %j nobody gets points twice',
  async (kept) => {
    const budi = addCustomer(store, 'Budi', { phone: '+6281234567890' });
    addLoyaltyPoints(store.context, { customerId: budi, points: 120, kind: 'EARN', refType: 'sale', note: '' });
    const { headers, dataRows } = (await exportedSheet('customers')).sheet;
    const budis = dataRows.filter(({ cells }) => cells.includes('Budi')).map(({ cells }) => cells);
    const csv = [headers, ...budis].map((cells) => kept.map((title) => cells[headers.indexOf(title)]).join(';'));
    expect(await importFile(store, 'customers', csv.join('\n'))).toMatchObject({ unchanged: 1, openingBalances: 0 });
  },
);
