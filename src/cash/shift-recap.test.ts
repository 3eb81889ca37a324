import { beforeEach, expect, test, vi } from 'vitest';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { payBack, takeDebtPayment, takePayment } from '../testing/test-takings.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T01:00:00Z');
  store = openWorkshop();
});

const recapOf = async (shiftId: string) => (await store.call.cash.loadShiftRecap(shiftId)).text;

test('the recap of a shift has all that its cashier signs for', async () => {
  const { call, database } = store;
  await call.cash.changeCashMode('SHIFT');
  const { id } = await call.cash.openShift(100_000);
  const sale = takePayment(store, { CASH: 60_000, TRANSFER: 40_000 }, { change_amount: 10_000, discount_total: 5000 });
  takePayment(store, { CASH: 7000 }, { status: 'VOIDED' });
  takePayment(store, { TRANSFER: 15_000 }, { due_amount: 2000 });
  database.execute("UPDATE payments SET verification_status = 'PENDING' WHERE method = 'TRANSFER'");
  payBack(store, sale, 'CASH', 20_000);
  takeDebtPayment(store, 30_000);
  await call.cash.recordDrawerCash('IN', 50_000, 'Uang kecil');
  vi.setSystemTime('2026-01-05T01:30:00Z');
  await call.cash.recordDrawerCash('OUT', 12_000, 'Makan siang untuk semua mekanik');
  expect(await recapOf(id)).toMatch(/Tutup: masih buka\n.*Seharusnya: Rp198\.000\n-+\nKas masuk/s);

  vi.setSystemTime('2026-01-05T10:05:00Z');
  await call.cash.closeOwnShift(190_000, 'Kembalian salah,\nsudah dicari');
  expect(`\n${await recapOf(id)}\n`).toBe(`
Bengkel Maju
REKAP SHIFT
--------------------------------
No: SFT-20260105-0001
Kasir: Ani
Buka: 05/01/2026 08:00
Tutup: 05/01/2026 17:05
--------------------------------
Jumlah transaksi: 2
Total penjualan: Rp107.000
Total diskon: Rp5.000
Belum dibayar: Rp2.000
Void (1): Rp7.000
Refund (1): Rp20.000
--------------------------------
Per metode bayar
Transfer: Rp55.000
Tunai: Rp50.000
Refund per metode
Tunai (1): -Rp20.000
Belum terverifikasi
Perlu cek (2): Rp55.000
--------------------------------
Kas laci
Modal awal: Rp100.000
Penjualan tunai: Rp50.000
Pelunasan piutang: Rp30.000
Kas masuk: Rp50.000
Kas keluar: -Rp12.000
Refund tunai: -Rp20.000
Seharusnya: Rp198.000
Dihitung: Rp190.000
Selisih (kurang): -Rp8.000
--------------------------------
Kas masuk/keluar
+ Uang kecil: Rp50.000
- Makan siang untuk semua mekanik: Rp12.000
Catatan: Kembalian salah,
sudah dicari

Kasir                 Supervisor


(________)            (________)
`);
});

test('a daily drawer shows its counts among the movements', async () => {
  const { call } = store;
  const { drawerId } = await call.cash.countDailyDrawer(5000, '');
  const recap = await call.cash.loadShiftRecap(drawerId);
  expect(recap.subject).toBe('Rekap laci harian');
  expect(recap.text).toMatch(/Dibuka oleh: Ani\n.*Per metode bayar\n {2}-\n.*Sisa kemarin: Rp0\n/s);
  expect(recap.text).toMatch(
    /Seharusnya: Rp5\.000\n-+\nKas masuk\/keluar\n\+ Selisih hitung laci \(lebih\): Rp5\.000\n/,
  );
  await expect(recapOf('?')).rejects.toMatchObject({ code: 'NOT_FOUND', message: 'Shift tidak ditemukan' });
});

test('what lay in the first drawer is its beginning, and no cash that came in', async () => {
  const { call } = store;
  await call.cash.answerFirstCashQuestion(50_000);
  const { current } = await call.cash.loadDrawerToday();
  const recap = await recapOf(current?.shift.id as string);
  expect(recap).toMatch(/Sisa kemarin: Rp50\.000\n.*Kas masuk: Rp0\n/s);
  expect(recap).not.toContain('Kas masuk/keluar');
});
