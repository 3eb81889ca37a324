import { beforeEach, expect, test, vi } from 'vitest';
import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { selectPeriodPreset } from '../core/periods.ts';
import { nowIso } from '../core/time.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';
import { readZip } from '../testing/written-files.ts';

let store: TestStore;
beforeEach(async () => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
  takePayment(store, { CASH: 1_250_000 });
  vi.setSystemTime('2026-01-05T04:05:00Z');
  await payExpense(store, { amount: 50_000, payee: 'PDAM, Dago' });
  await payExpense(store, { amount: 7000, payee: 'PDAM, Dago', isPrive: true });
  recordAccountTransaction(store.database, {
    ...{ accountId: accountForPaymentMethod(store.database, 'TRANSFER'), direction: 'IN', amount: 1, at: nowIso() },
    category: 'Hadiah undian bank',
  });
});

async function fileAs(format: 'csv' | 'xlsx' | 'pdf') {
  const wanted = { period: selectPeriodPreset('today'), branch: 'ALL', accountId: null, userId: null, direction: null };
  const file = await store.call.finance.exportCashBook({ ...wanted, order: 'LARGEST' }, format);
  return { ...file, text: Buffer.concat(file.content).toString() };
}

test('a table has each amount in its column', async () => {
  const { name, subject, text } = await fileAs('csv');
  expect([name, subject]).toEqual([`pemasukan-pengeluaran-${Date.now()}.csv`, 'Pemasukan & pengeluaran 5 Jan 2026']);
  expect(text).toBe(`\uFEFFWaktu,Jenis,Akun,Masuk,Keluar,Pegawai,Keterangan
2026-01-05 10:00,Penjualan,Laci Kasir,1250000,,,
2026-01-05 11:05,Pengeluaran,Laci Kasir,,50000,Ani,"EXP-20260105-0001 · Air · PDAM, Dago"
2026-01-05 11:05,Pengeluaran,Laci Kasir,,7000,Ani,"EXP-20260105-0002 · Air · PDAM, Dago"
2026-01-05 11:05,Hadiah undian bank,Rekening Bank,1,,,
`);
});

test('a workbook ends with the totals', async () => {
  const sheet = (await readZip((await fileAs('xlsx')).content)).get('xl/worksheets/sheet1.xml') ?? '';
  const amounts = [...sheet.matchAll(/<c r="([DE]\d+)"><v>(-?\d+)<\/v>/g)].map(([, place, amount]) => [place, amount]);
  expect(amounts.slice(4)).toEqual([
    ['D7', '1250001'],
    ['E8', '57000'],
    ['D9', '1250000'],
    ['E10', '50000'],
    ['D11', '1200000'],
  ]);
});

test('a report has its columns in line', async () => {
  addOutlet(store, 'Timur');
  const { text } = await fileAs('pdf');
  const lines = [...text.matchAll(/Td \((.*)\) Tj/g)].map(([, line]) => line?.replace(/\\([()])/g, '$1'));
  expect(`\n${lines.join('\n')}\n`).toBe(`
Pemasukan & pengeluaran - Bengkel Maju
5 Jan 2026 - Semua cabang

Pemasukan (tanpa transfer antar akun)                                Rp1.250.001
Pengeluaran (tanpa transfer antar akun)                                 Rp57.000
Omzet penjualan                                                      Rp1.250.000
Biaya (pengeluaran, tanpa prive)                                        Rp50.000
Sisa sebelum modal barang                                            Rp1.200.000
Prive (uang pribadi pemilik)                                             Rp7.000

Per pegawai
  - (2)                                                      +Rp1.250.001 / -Rp0
  Ani (2)                                                       +Rp0 / -Rp57.000

Waktu       Jenis             Akun                Pegawai                 Jumlah
05/01 10:00 Penjualan         Laci Kasir          -                 +Rp1.250.000
05/01 11:05 Pengeluaran       Laci Kasir          Ani                  -Rp50.000
            EXP-20260105-0001 - Air - PDAM, Dago
05/01 11:05 Pengeluaran       Laci Kasir          Ani                   -Rp7.000
            EXP-20260105-0002 - Air - PDAM, Dago
05/01 11:05 Hadiah undian ba~ Rekening Bank       -                         +Rp1
`);
});
