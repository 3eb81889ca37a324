import { beforeEach, expect, test, vi } from 'vitest';
import { selectPeriodPreset } from '../core/periods.ts';
import { salesSummary } from '../finance/sales-summary.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { SaleDetail } from './sale-detail.ts';
import { refundDetails } from './transaction-text.ts';

let store: TestStore;
let sale: TestSale;
beforeEach(async () => {
  vi.setSystemTime(new Date(2026, 4, 9, 8, 5));
  store = openWorkshop();
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000 });
  sale = await sell(store, [[oil, 2_000]], { customerId: addCustomer(store, 'Budi'), payments: [] });
});

const today = () => ({ period: selectPeriodPreset('today'), branch: 'ALL', limit: 9 });
const detail = () => store.call.sales.loadSaleDetail(sale.saleId) as Promise<SaleDetail>;

test('a sale says what can still be done to it, and why it can no longer be voided', async () => {
  const { database, call } = store;
  const actions = async () => {
    const { canRefund, canVoid, voidBlockedReason } = await detail();
    return [canRefund, canVoid, voidBlockedReason];
  };
  expect(await actions()).toEqual([true, true, null]);
  database.execute('UPDATE receivables SET paid_amount = 1');
  expect(await actions()).toEqual([true, false, 'Piutang transaksi ini sudah ada pembayaran']);
  database.execute("UPDATE shifts SET status = 'CLOSED'");
  expect(await actions()).toEqual([true, false, 'Laci hari itu sudah ditutup — gunakan retur']);
  await takeBack(store, sale, { 0: 500 });
  expect(await actions()).toEqual([true, false, 'Sudah ada retur — gunakan retur untuk sisa barang']);
  await takeBack(store, sale, { 0: 1_500 });
  expect(await actions()).toEqual([false, false, 'Sudah ada retur — gunakan retur untuk sisa barang']);
  database.execute("UPDATE roles SET permissions_json = '[\"sales.view\"]' WHERE system_role = 'GUDANG'");
  workAs(store, addStaff(store, 'Eko', 'GUDANG'));
  expect(await actions()).toEqual([false, false, null]);
  expect(await call.sales.loadSaleDetail('?')).toEqual({ unavailable: 'Transaksi tidak ditemukan' });
});

test('a voided sale shows why, and leaves nothing to do', async () => {
  expect((await detail()).receipt).not.toContain('DIBATALKAN');
  await store.call.sales.voidSale(sale.saleId, 'Salah input');
  const voided = {
    isVoided: true,
    voidReason: 'Salah input',
    canRefund: false,
    canVoid: false,
    voidBlockedReason: null,
  };
  expect(await detail()).toMatchObject({ number: sale.number, ...voided });
  expect((await detail()).receipt).toContain('*** DIBATALKAN ***');
});

test('money that nobody has seen arrive can be checked off', async () => {
  const { call, database } = store;
  const oil = (database.selectOne('SELECT id FROM item_variants') as { id: string }).id;
  const payments = [{ method: 'TRANSFER', amount: 50_000, verificationStatus: 'PENDING' }] as const;
  sale = await sell(store, [[oil, 1_000]], { payments });
  const listed = async () => (await call.sales.loadTransactions({ ...today(), search: sale.number })).transactions;
  const [payment] = (await detail()).paymentsToCheck;
  expect([payment, ...(await listed())]).toMatchObject([{ method: 'TRANSFER', amount: 50_000 }, { needsCheck: true }]);
  await call.sales.markPaymentReceived(String(payment?.id));
  expect((await detail()).paymentsToCheck).toEqual([]);
  expect(await listed()).toMatchObject([{ needsCheck: false }]);
});

test.each([
  ['TRANSFER', 0, 0],
  ['CASH', 0, 50_000],
  ['STORE_CREDIT', 0, 50_000],
  ['TRANSFER', 20_000, 30_000],
] as const)(
  'what nobody has seen arrive and went back whole by %s, %i paid in cash besides, leaves %i to look for',
  async (method, cash, left) => {
    const { call, context, database } = store;
    const oil = (database.selectOne('SELECT id FROM item_variants') as { id: string }).id;
    sale = await sell(store, [[oil, 1_000]], {
      customerId: addCustomer(store, 'Siti'),
      payments: [
        { method: 'CASH', amount: cash },
        { method: 'QRIS_STATIC', amount: 50_000 - cash },
      ],
    });
    expect((await call.sales.loadRefundForm(sale.saleId, [])).usualMethod).toBe('TRANSFER');
    await takeBack(store, sale, { 0: 400 }, { method: 'TRANSFER' });
    expect((await detail()).paymentsToCheck).toHaveLength(1);
    await takeBack(store, sale, { 0: 600 }, { method });

    const { transactions } = await call.sales.loadTransactions({ ...today(), period: 'MONEY', search: '' });
    const [listed] = (await call.sales.loadTransactions({ ...today(), search: sale.number })).transactions;
    const { toCheck } = salesSummary(context, [new Date(2026, 4, 9).toISOString(), new Date().toISOString()]);
    const isLookedFor = left > 0;
    expect([transactions.length, (await detail()).paymentsToCheck.length]).toEqual(isLookedFor ? [1, 1] : [0, 0]);
    expect([listed?.needsCheck, toCheck]).toEqual([isLookedFor, left]);
  },
);

test('returns are listed with all that was taken back', async () => {
  store.database.execute('UPDATE receivables SET paid_amount = 60000');
  const first = await takeBack(store, sale, { 0: 500 });
  await takeBack(store, sale, { 0: 1_500 }, { restock: false });
  const { refunds } = await detail();
  expect(refunds[0]).toMatchObject({ id: first.refundId, number: first.number, total: 25_000 });
  expect(refunds.map(refundDetails)).toEqual([
    '9 Mei 08:05 · Tunai · memotong piutang Rp25.000 · Bocor · Oli ×0,5',
    '9 Mei 08:05 · Tunai · memotong piutang Rp15.000 · Bocor · Oli ×1,5 (tidak kembali ke stok)',
  ]);
});

test('sales of other outlets stay closed, with all their papers', async () => {
  const { refundId } = await takeBack(store, sale, { 0: 500 });
  const outlets = JSON.stringify([addOutlet(store, 'Cabang Timur')]);
  workAs(store, addStaff(store, 'Dewi', 'CASHIER', { location_ids_json: outlets }));
  expect(await detail()).toEqual({ unavailable: 'Transaksi ini milik cabang lain — di luar akses Anda' });
  const { sales } = store.call;
  const papers = [
    sales.loadSaleReceipt(sale.saleId),
    sales.loadRefundForm(sale.saleId, []),
    sales.loadRefundNote(refundId),
    sales.loadVoidDialog(sale.saleId),
  ];
  for (const paper of papers) await expect(paper).rejects.toMatchObject({ code: 'OTHER_OUTLET' });
});
