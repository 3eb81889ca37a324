import { beforeEach, expect, test } from 'vitest';
import { insertRow } from '../../../core/database/rows.ts';
import { addCustomer } from '../../../testing/test-customers.ts';
import { importFile, previewImport } from '../../../testing/test-imports.ts';
import { openWorkshop, type TestStore } from '../../../testing/test-store.ts';
import { addTables } from '../../../testing/test-tables.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
  addTables(store, 'laundry_packages', 'laundry_quota_txns');
  const bought = { quota_milli: 30_000, sale_variant_id: '', created_at: '', updated_at: '' };
  insertRow(store.database, 'laundry_packages', { id: 'kg', name: 'Cuci 30 kg', ...bought });
  insertRow(store.database, 'laundry_packages', { id: 'pcs', name: 'Jas', unit: 'pcs', ...bought });
  addCustomer(store, 'Ani', { phone: '0812345678' });
});

const grants = () =>
  store.database.selectAll("SELECT id, package_id, qty_milli, expires_at FROM laundry_quota_txns WHERE kind = 'GRANT'");

test('what is left of a package comes once, and can be corrected', async () => {
  const file = 'hp;paket;sisa;berlaku sampai\n0812345678;cuci 30 KG;12,5;\n0812345678;Jas;3;31/12/2026\n';
  expect(await importFile(store, 'quota', file)).toMatchObject({ created: 2, openingBalances: 2 });
  expect(grants()).toMatchObject([
    { package_id: 'kg', qty_milli: 12_500, expires_at: expect.stringMatching(/^2999/) },
    { package_id: 'pcs', qty_milli: 3000, expires_at: '2026-12-31T16:59:59.999Z' },
  ]);
  expect(await importFile(store, 'quota', file)).toMatchObject({ unchanged: 2 });
  await importFile(store, 'quota', 'hp;paket;sisa\n0812345678;Jas;5\n');
  expect(grants()[1]).toMatchObject({ qty_milli: 5000, expires_at: '2026-12-31T16:59:59.999Z' });
});

test('a quota needs its customer and package, and covers what was used', async () => {
  await importFile(store, 'quota', 'hp;paket;sisa\n0812345678;Jas;5\n');
  const use = { customer_id: '', package_id: 'pcs', kind: 'USE', at: '', created_at: '', updated_at: '' };
  const [{ id: grant_id = '' } = {}] = grants();
  store.database.execute('PRAGMA foreign_keys = OFF');
  insertRow(store.database, 'laundry_quota_txns', { id: 'use', grant_id: String(grant_id), qty_milli: -4000, ...use });
  const { rows } = await previewImport(
    store,
    'quota',
    'hp;paket;sisa\n0812345678;Jas;3\n0899999999;Sepatu;1\n0812345678;Jas;1,5\n',
  );
  expect(rows.map(({ errors }) => errors)).toEqual([
    ['sisa kuota tidak boleh di bawah yang sudah dipakai (4)'],
    [
      'pelanggan dengan nomor +62899999999 belum ada. Impor pelanggannya dulu',
      'paket "Sepatu" belum ada. Buat dulu di menu Paket',
    ],
    ['sisa kuota harus bilangan bulat: "1,5"'],
  ]);
});

test('other trades have no quotas to bring in', async () => {
  await expect(importFile(openWorkshop(), 'quota', 'hp\n1\n')).rejects.toThrow('Paket langganan tidak dipakai');
});
