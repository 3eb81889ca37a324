import { beforeEach, expect, test, vi } from 'vitest';
import { updateSyncSettings } from '../core/sync-settings.ts';
import type { SendRequest } from '../platform/http.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addReceivable } from '../testing/test-debts.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addOrder } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { loadDailyEmailSettings } from './daily-mail-settings.ts';
import { sendDailyReport } from './send-daily-mail.ts';

let store: TestStore;
let mails: Record<string, unknown>[];
beforeEach(() => {
  vi.setSystemTime('2026-01-05T02:00:00Z');
  store = openWorkshop();
  mails = [];
  store.server.answer = deliver;
});

const deliver: SendRequest = async (url, { body }) => {
  mails.push({ url, ...JSON.parse(String(body)) });
  return new Response('{}');
};
const refuse: SendRequest = async () =>
  new Response('{"code":"EMAIL_FAILED","message":"Email belum terkirim."}', { status: 502 });

const save = (enabled: boolean, to: string) => store.call.reports.saveDailyEmailSettings(enabled, to);
const send = async () => (await sendDailyReport(store.services)).status;
const settings = () => loadDailyEmailSettings(store.database);
const exampleOf = async () => (await store.call.reports.loadDailyEmailPage()).example;

test('a busy day reads like a letter', async () => {
  const { call } = store;
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000, initialStockMilli: 100_000 });
  await call.cash.changeCashMode('SHIFT');
  await call.cash.openShift(100_000);
  const sale = await sell(store, [[oil, 3000]]);
  await sell(store, [[oil, 1000]], { payments: [{ method: 'TRANSFER', amount: 50_000 }] });
  await takeBack(store, sale, { 0: 1000 });
  await payExpense(store);
  addOrder(store);
  await call.cash.closeOwnShift(175_000, '');
  vi.setSystemTime('2026-01-06T02:00:00Z');
  const { subject, body } = await exampleOf();
  expect(subject).toBe('Laporan Senin, 5 Januari 2026 — Bengkel Maju');
  expect(`\n${body}\n`).toBe(`
Laporan harian Bengkel Maju
Senin, 5 Januari 2026

Penjualan: Rp200.000
Omzet (penjualan neto): Rp150.000
Jumlah transaksi: 2
Refund: 1× · Rp50.000
Order masuk: 1 · order diambil: 0

Pembayaran
- Tunai: Rp150.000 (1×)
- Transfer: Rp50.000 (1×)
Perlu dicek (transfer/QRIS belum diverifikasi): Rp50.000

Kas & pengeluaran
- Penjualan tunai: Rp150.000
- Kas keluar: Rp20.000
- Retur tunai: Rp50.000
- Pengeluaran: Rp20.000 (1 catatan)
- Selisih kas saat tutup shift: kurang Rp5.000

Terlaris
- Oli: 3

Rincian lengkap: aplikasi Kovani → Tutup hari.
E-mail ini dikirim otomatis. Ubah atau matikan di Pengaturan → Laporan Harian.
`);
});

test.each<[string, () => unknown]>([
  [
    'money that went back',
    async () => {
      const oil = addGoods(store, { sellPrice: 50_000, initialStockMilli: 100_000 });
      vi.setSystemTime('2026-01-04T02:00:00Z');
      const sale = await sell(store, [[oil, 1000]]);
      vi.setSystemTime('2026-01-05T02:00:00Z');
      await takeBack(store, sale, { 0: 1000 });
    },
  ],
  ['cash that was put into the drawer', () => store.call.cash.recordDrawerCash('IN', 50_000, 'Uang kecil')],
  ['an expense', () => payExpense(store)],
  [
    'a debt that is paid into the bank',
    () => {
      const receivableId = addReceivable(store, addCustomer(store, 'Tono'));
      return store.call.receivables.payReceivable({ receivableId, amount: 1000, method: 'TRANSFER', note: '' });
    },
  ],
  [
    'the void of a sale of yesterday',
    async () => {
      vi.setSystemTime('2026-01-04T02:00:00Z');
      const { saleId } = await sell(store, [[addGoods(store, { sellPrice: 50_000 }), 1000]]);
      vi.setSystemTime('2026-01-05T02:00:00Z');
      await store.call.sales.voidSale(saleId, 'Salah ketik');
    },
  ],
])('a day is not empty with nothing but %s', async (_, happens) => {
  const nothing = 'Tidak ada transaksi, order, atau pengeluaran pada hari ini.';
  expect((await exampleOf()).body).toContain(nothing);
  await happens();
  vi.setSystemTime('2026-01-06T02:00:00Z');
  const { body } = await exampleOf();
  expect(body).not.toContain(nothing);
  // The drawer opened by itself, and nobody can close it.
  expect(body).not.toContain('belum ditutup');
});

test('the report goes out once, at the first occasion after six', async () => {
  expect(await send()).toBe('OFF');
  await save(true, ' ani@bengkel.id ');
  vi.setSystemTime('2026-01-05T22:59:00Z');
  expect(await send()).toBe('TOO_EARLY');
  vi.setSystemTime('2026-01-05T23:00:00Z');
  expect(await Promise.all([send(), send()])).toEqual(['SENT', 'BUSY']);
  expect(await send()).toBe('ALREADY_SENT');
  expect(mails).toMatchObject([
    {
      url: 'https://server.test/api/v1/devices/email',
      to: 'ani@bengkel.id',
      subject: 'Laporan Senin, 5 Januari 2026 — Bengkel Maju',
      replyTo: null,
      fromName: 'Bengkel Maju',
      day: '2026-01-05',
    },
  ]);
  // A new reader gets today's too.
  await save(true, 'budi@bengkel.id');
  expect(await send()).toBe('SENT');
  await save(true, 'budi@bengkel.id');
  expect(await send()).toBe('ALREADY_SENT');
});

test('a mail that failed is tried again, and its owner reads why', async () => {
  await save(true, 'ani@bengkel.id');
  store.server.answer = refuse;
  expect(await send()).toBe('FAILED');
  expect(settings()).toMatchObject({ lastError: 'Email belum terkirim.', lastSentFor: null, lastSentAt: null });
  await expect(store.call.reports.sendSampleDailyReport()).rejects.toMatchObject({ message: 'Email belum terkirim.' });
  store.server.answer = deliver;
  expect(await send()).toBe('SENT');
  expect(settings()).toMatchObject({ lastError: null, lastSentFor: '2026-01-04' });
});

test('what keeps a mail from going out is told before anybody waits for one', async () => {
  const { call, server, services } = store;
  const check = () => call.reports.checkMailCanGoOut();
  await expect(check()).rejects.toMatchObject({ code: 'SYNC_REQUIRED' });
  services.serverAccess.saveToken('token');
  server.answer = async () => new Response('{"enabled":false,"missing":"Coba lagi besok."}');
  await expect(check()).rejects.toMatchObject({ message: 'Coba lagi besok.' });
  server.answer = async () => new Response('{"enabled":true,"missing":null}');
  expect(await check()).toBe(true);
});

test('the report waits until this phone knows what others have sold', async () => {
  await save(true, 'ani@bengkel.id');
  updateSyncSettings(store.database, { enabled: true });
  store.server.answer = (url, request) => (url.includes('/email') ? deliver : refuse)(url, request);
  expect(await send()).toBe('FAILED');
  expect([mails, settings().lastSentFor]).toEqual([[], null]);
  expect(settings().lastError).toContain('HP lain');
});

test('a sample goes out at any hour, and the regular report still follows', async () => {
  const { call } = store;
  const sample = () => call.reports.sendSampleDailyReport();
  await expect(sample()).rejects.toMatchObject({ message: 'Isi dan simpan alamat e-mail penerima dulu' });
  await expect(save(false, 'ani@bengkel')).rejects.toMatchObject({ message: 'Alamat e-mail tidak valid' });
  await expect(save(true, ' ')).rejects.toMatchObject({ message: 'Isi alamat e-mail penerima laporan' });
  await save(false, 'ani@bengkel.id');
  vi.setSystemTime('2026-01-05T20:00:00Z');
  await sample();
  expect(mails).toHaveLength(1);
  expect(mails[0]).not.toHaveProperty('day');
  expect(settings()).toMatchObject({ lastSentFor: null, lastSentAt: null, lastAttemptAt: '2026-01-05T20:00:00.000Z' });
});
