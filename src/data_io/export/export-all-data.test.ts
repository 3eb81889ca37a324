import { expect, test, vi } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addGoods, unitId } from '../../testing/test-products.ts';
import { addSupplier, delivery } from '../../testing/test-purchases.ts';
import { sell, takeBack } from '../../testing/test-sales.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';
import { readZip } from '../../testing/written-files.ts';
import { sheetsOf } from './data-sheets.ts';
import { exportAllData, readRows } from './export-all-data.ts';

test('all data leaves as sheets to read and as plain tables, without passwords', async () => {
  vi.setSystemTime('2026-03-07T02:05:03Z');
  const store = openWorkshop();
  const { context, database } = store;
  const oil = addGoods(store, {
    name: 'Oli',
    sellPrice: 55_000,
    unitId: unitId(store, 'l'),
    initialStockMilli: 12_500,
  });
  await sell(store, [[oil, 2000]]);
  const siti = addCustomer(store, 'Siti');
  const known = addCustomer(store, 'Siti (lama)', { merged_into: siti });
  for (const [customer_id, points] of [
    [siti, 30],
    [known, 12],
  ] as const) {
    const at = '2026-03-01T00:00:00Z';
    insertRow(database, 'loyalty_ledger', { id: customer_id, customer_id, at, points, kind: 'EARN', created_at: at });
  }

  let name = '';
  const files = await readZip(
    (async function* () {
      const file = yield* exportAllData(context);
      name = file.name;
      return file.content;
    })(),
  );
  expect(name).toBe('kovani-data-bengkel-maju-20260307-0905.zip');
  const readme = files.get('BACA-SAYA.txt') ?? '';
  expect([...files.keys()][0]).toBe('BACA-SAYA.txt');
  expect(readme).toContain('EKSPOR SEMUA DATA — KOVANI BENGKEL\r\n\r\nUsaha        : Bengkel Maju\r\n');
  expect(readme).toContain('- pelanggan.xlsx           Pelanggan (1 baris)\r\n');

  const cellsOf = (file: string) =>
    Array.from(files.get(`${file}/xl/worksheets/sheet1.xml`)?.matchAll(/<row r="2">.*?<\/row>/g) ?? [], ([row]) =>
      row.replace(/<[^>]+>/g, '|'),
    )[0];
  expect(cellsOf('pelanggan.xlsx')).toMatch(/\|Siti\|.*\|42\|/);
  expect(cellsOf('stok.xlsx')).toMatch(/\|Oli\|.*\|10\.5\|/);
  expect(cellsOf('penjualan_item.xlsx')).toMatch(/\|Oli\|.*\|55000\|.*\|110000\|/);

  expect(files.get('lengkap/sale_items.csv')?.split('\r\n')).toHaveLength(3);
  expect(files.get('lengkap/users.csv')).toMatch(/^\uFEFFid,.*username/);
  expect(files.get('lengkap/users.csv')).not.toMatch(/pin_hash|\$2b\$/);
  expect(files.has('lengkap/settings.csv')).toBe(false);
  expect(database.selectOne("SELECT entity FROM audit_logs WHERE action = 'EXPORT_ALL_DATA'")).toEqual({
    entity: 'system',
  });
});

test('returns, deliveries and debts to suppliers have their sheets, and appointments where a build has them', async () => {
  const store = openWorkshop();
  const { call, database } = store;
  const oil = addGoods(store, { sellPrice: 55_000, initialStockMilli: 12_000 });
  await takeBack(store, await sell(store, [[oil, 2000]]), { 0: 1000 });
  const bought = [{ variantId: oil, qtyMilli: 3000, unitCost: 40_000 }];
  const later = { paymentType: 'CREDIT', accountId: null, dueDate: '2027-03-01' } as const;
  await call.purchasing.postGoodsReceipt(delivery(store, addSupplier(store), bought, later));

  const cellsOf = (file: string) => {
    const sheet = sheetsOf(database).find((one) => one.file === file);
    return sheet && [...readRows(database, sheet)].slice(1);
  };
  expect(cellsOf('retur.xlsx')).toEqual([expect.arrayContaining(['Bocor', 55_000, 'Ani'])]);
  expect(cellsOf('terima_barang.xlsx')).toEqual([expect.arrayContaining(['PT Maju', 120_000])]);
  expect(cellsOf('utang_supplier.xlsx')).toEqual([expect.arrayContaining(['PT Maju', '2027-03-01', 120_000])]);
  expect(cellsOf('janji.xlsx')).toBeUndefined();
  addTables(store, 'appointments');
  const at = '2026-03-07T02:00:00Z';
  const booked = { number: 'JT-1', customer_name: 'Siti', start_at: at, end_at: at, created_at: at, updated_at: at };
  insertRow(database, 'appointments', { id: 'a', ...booked });
  expect(cellsOf('janji.xlsx')).toEqual([expect.arrayContaining(['JT-1', 'Siti', at])]);
});
