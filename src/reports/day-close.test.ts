import { beforeEach, expect, test, vi } from 'vitest';
import { formatRupiah } from '../core/formats.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addOrder } from '../testing/test-orders.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { cashDiffText } from './cash-difference.ts';
import { cashMoved } from './day-close.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T01:00:00Z');
  store = openWorkshop();
});

const recapOf = async (day: string) => `\n${(await store.call.reports.printDayClose(day)).text}\n`;

test('a busy day is closed on one page', async () => {
  const { call } = store;
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000, initialStockMilli: 100_000 });
  const hose = addGoods(store, {
    name: 'Selang',
    unitId: unitId(store, 'kg'),
    sellPrice: 20_000,
    initialStockMilli: 100_000,
  });
  await call.cash.changeCashMode('SHIFT');
  await call.cash.openShift(100_000);
  const sale = await sell(store, [[oil, 3000]], { payments: [{ method: 'CASH', amount: 200_000 }] });
  await sell(store, [[hose, 2500]], { payments: [{ method: 'TRANSFER', amount: 50_000 }] });
  const mistake = await sell(store, [[oil, 1000]]);
  await call.sales.voidSale(mistake.saleId, 'Salah ketik');
  await takeBack(store, sale, { 0: 1000 });
  await payExpense(store);
  await payExpense(store, { isPrive: true });
  vi.setSystemTime('2026-01-05T10:30:00Z');
  await call.cash.closeOwnShift(155_000, '');
  await call.cash.openShift(100_000);

  expect(await recapOf('2026-01-05')).toBe(`
Bengkel Maju
TUTUP HARI
Senin, 5 Januari 2026
--------------------------------
Transaksi: 2
Penjualan: Rp200.000
Omzet (penjualan neto): Rp150.000
Total tertagih: Rp200.000
Retur (1): -Rp50.000
Dibatalkan (1): Rp50.000
--------------------------------
Pembayaran
Tunai (1): Rp150.000
Transfer (1): Rp50.000
Perlu dicek: Rp50.000
Retur Tunai (1): -Rp50.000
--------------------------------
Kas
Penjualan tunai: Rp150.000
Kas keluar: -Rp40.000
Retur tunai: -Rp50.000
Pengeluaran (1): Rp20.000
Selisih kas: kurang 5.000
PERHATIAN: 1 shift belum ditutup
--------------------------------
Shift
SFT-20260105-0001 Ani: Rp200.000
SFT-20260105-0002 Ani: masih buka
    Modal awal Rp100.000, seharusnya Rp155.000
--------------------------------
Terlaris
Selang: 2,5
Oli: 2
--------------------------------
Dicetak 5 Jan 17:30
`);
});

test('a drawer that the app opens and closes by itself is no shift that somebody forgot', async () => {
  await store.call.cash.recordDrawerCash('IN', 50_000, 'Uang kecil');
  const recap = await recapOf('2026-01-05');
  expect(recap).toMatch(/Pembayaran\n {2}belum ada\n/);
  expect(recap).toMatch(
    /Pengeluaran \(0\): Rp0\nSelisih kas: belum dihitung\n-+\nPenjualan per laci\nLACI-20260105: Rp0\n-+\nDicetak/,
  );
  await store.call.cash.countDailyDrawer(50_000, '');
  expect(await recapOf('2026-01-05')).toContain('Selisih kas: tidak ada');
  const quietDay = await recapOf('2026-01-04');
  expect(quietDay).not.toMatch(/per laci|Terlaris|PERHATIAN/);
  expect(quietDay).toContain('Selisih kas: tidak ada');

  // The change that lay there in the morning says nothing of the evening.
  const oil = addGoods(store, { sellPrice: 50_000, initialStockMilli: 1000 });
  vi.setSystemTime('2026-01-06T01:00:00Z');
  await store.call.cash.countDailyDrawer(50_000, '');
  vi.setSystemTime('2026-01-06T02:00:00Z');
  await sell(store, [[oil, 1000]]);
  expect(await recapOf('2026-01-06')).toContain('Selisih kas: belum dihitung');
  vi.setSystemTime('2026-01-06T10:00:00Z');
  await store.call.cash.countDailyDrawer(100_000, '');
  expect(await recapOf('2026-01-06')).toContain('Selisih kas: tidak ada');
});

test('what an expense of an earlier day takes out of a drawer leaves it on the day on which that was open', async () => {
  await store.call.cash.recordDrawerCash('IN', 50_000, 'Uang kecil');
  await payExpense(store, { amount: 20_000, at: '2026-01-03T03:00:00Z' });
  const figuresOf = async (day: string) => (await store.call.reports.loadDayClose(day)).figures;
  expect(await figuresOf('2026-01-05')).toMatchObject({ cashOut: 20_000, expensesTotal: 0 });
  expect(await figuresOf('2026-01-03')).toMatchObject({ cashOut: 0, expensesTotal: 20_000 });
});

test('goods that come back against a debt take no money with them', async () => {
  const oil = addGoods(store, { sellPrice: 50_000 });
  const payments = [{ method: 'CASH' as const, amount: 30_000 }];
  const sale = await sell(store, [[oil, 2000]], { customerId: addCustomer(store, 'Tono'), payments });
  await takeBack(store, sale, { 0: 1000 });
  expect(await recapOf('2026-01-05')).toMatch(
    /Retur \(1\): -Rp50\.000\n-+\nPembayaran\nTunai \(1\): Rp30\.000\n-+\nKas/,
  );
  await takeBack(store, sale, { 0: 1000 });
  expect(await recapOf('2026-01-05')).toMatch(/Retur Tunai \(1\): -Rp30\.000/);
});

test('what was paid in advance without cash is named, so that the owner can look for it in the bank account', async () => {
  const { call, database } = store;
  const tono = addCustomer(store, 'Tono');
  const topUp = (number: string, method: string) =>
    call.customers.topUpCustomerCredit({ customerId: tono, number, method, productId: null, amount: 100_000 });
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));
  await topUp('topup-0001', 'TRANSFER');
  await topUp('topup-0002', 'CASH');
  const orderId = addOrder(store, { customer_id: addCustomer(store, 'Rina') });
  await call.serviceOrders.receiveDownPayment(orderId, { method: 'QRIS_STATIC', amount: 50_000 });
  const page = async (locationId: string) => {
    workAs(
      store,
      addStaff(store, 'Evi', 'MANAGER', { username: uuidV7(), location_ids_json: JSON.stringify([locationId]) }),
    );
    return recapOf('2026-01-05');
  };
  expect(await page(currentLocationId(database))).toContain(
    '\n  Top up & DP bukan tunai:\nTono · diterima Dewi: Rp100.000\nRina · diterima Dewi: Rp50.000\n---',
  );
  expect(await page(addOutlet(store, 'Timur'))).not.toContain('Dewi');
});

test('who manages one outlet reads of its money alone, and cash that is missing is told beside what is too much', async () => {
  const { call, database } = store;
  const east = addOutlet(store, 'Timur');
  await call.cash.answerFirstCashQuestion(1_000_000);
  await payExpense(store, { amount: 100_000 });
  // What the first count has missed lies there at the second, but for Rp50.000.
  await call.cash.countDailyDrawer(500_000, '');
  await call.cash.countDailyDrawer(850_000, '');
  addOrder(store, { status: 'CANCELLED' });
  const sale = await sell(store, [[addGoods(store, { sellPrice: 20_000 }), 1000]]);
  manageOutlet(database, east);
  await call.cash.countDailyDrawer(50_000, '');
  await takeBack(store, sale, { 0: 1000 });
  addOrder(store, { location_id: east });
  const day = async () => (await call.reports.loadDayClose('2026-01-05')).figures;
  const found = await day();
  expect(found).toMatchObject({ expensesTotal: 100_000, cashOut: 100_000, shiftCashDiff: 0, ordersIn: 1 });
  expect(cashDiffText(found, formatRupiah)).toBe('kurang Rp50.000, lebih Rp50.000');

  workAs(store, addStaff(store, 'Evi', 'MANAGER', { location_ids_json: JSON.stringify([east]) }));
  const there = await day();
  expect(there).toMatchObject({ expensesTotal: 0, cashOut: 0, cashShort: 0, cashOver: 50_000, ordersIn: 1 });
  // It came out of this drawer, though the goods had been bought elsewhere.
  expect(cashMoved(there)).toContainEqual({ label: 'Retur tunai', amount: -20_000 });
});
