import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { debtStatusLabel } from '../core/debts.ts';
import { currentLocationId } from '../core/location.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addGoods } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addOutlet, addStaff, roleIdOf, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { PayableSearch } from './payable-list.ts';

let store: TestStore;
let oil: string;
let maju: string;

beforeEach(() => {
  vi.setSystemTime('2026-03-02T03:00:00Z');
  store = openWorkshop();
  oil = addGoods(store, { name: 'Oli' });
  maju = addSupplier(store, { name: 'Maju' });
});

const buy = (supplierId: string, amount: number, dueDate: string) => {
  const credit = { paymentType: 'CREDIT', dueDate } as const;
  return store.call.purchasing.postGoodsReceipt(
    delivery(store, supplierId, [{ variantId: oil, unitCost: amount }], credit),
  );
};
const list = (change: Partial<PayableSearch> = {}) =>
  store.call.purchasing.listPayables({ tab: 'OPEN', search: '', supplierId: null, limit: 100, ...change });
const amounts = async (change: Partial<PayableSearch>) => (await list(change)).payables.map(({ amount }) => amount);
const payment = { accountId: '', amount: 40_000, note: '' };

test('what is owed is listed by its day, and summed up by how late it is', async () => {
  const jaya = addSupplier(store, { name: 'Jaya' });
  await buy(maju, 100_000, '2026-03-02');
  await buy(maju, 200_000, '2026-03-01');
  await buy(jaya, 400_000, '2026-01-30');
  await buy(jaya, 800_000, '2025-12-31');
  await buy(jaya, 50_000, '2026-04-01');
  const { payables } = await list({ search: ' jaya ' });
  const { accountId } = await store.call.purchasing.loadPaymentAccounts();
  await store.call.purchasing.recordPayablePayment({
    ...payment,
    payableId: payables[2]?.id as string,
    accountId,
    amount: 50_000,
  });
  expect(payables.map(debtStatusLabel)).toEqual(['Lewat 61 hari', 'Lewat 31 hari', 'Jatuh tempo 1 April 2026']);

  expect(await list()).toMatchObject({
    totalOutstanding: 1_500_000,
    overdueOutstanding: 1_400_000,
    openCount: 4,
    aging: {
      CURRENT: { count: 1, amount: 100_000 },
      D1_30: { count: 1, amount: 200_000 },
      D31_60: { count: 1, amount: 400_000 },
      D60_PLUS: { count: 1, amount: 800_000 },
    },
  });
  expect(await amounts({ tab: 'ALL' })).toEqual([800_000, 400_000, 200_000, 100_000, 50_000]);
  expect(await amounts({ tab: 'OVERDUE' })).toEqual([800_000, 400_000, 200_000]);
  expect(await amounts({ tab: 'PAID' })).toEqual([50_000]);
  expect(await amounts({ supplierId: maju, limit: 1 })).toEqual([200_000]);
  // The sums follow the supplier, and nothing else.
  expect(await list({ supplierId: maju, tab: 'PAID', search: 'x' })).toMatchObject({ openCount: 2, payables: [] });
});

test('a debt is paid off in parts, and never more than that', async () => {
  const { call } = store;
  await buy(maju, 100_000, '2026-03-09');
  const payableId = (await list()).payables[0]?.id as string;
  const typed = { ...payment, payableId, amount: 0, note: 'x'.repeat(501) };
  const change = (part: object) => () => Object.assign(typed, part);
  await expectRefusals(store, () => call.purchasing.recordPayablePayment(typed), [
    ['VALIDATION', 'amount: Nominal harus lebih dari 0', change({ amount: 100_001 })],
    ['VALIDATION', 'accountId: Pilih akun kas/bank', change({ accountId: 'gone' })],
    ['VALIDATION', 'note: Too big: expected string to have <=500 characters', change({ note: ' DP ' })],
    [
      'NOT_FOUND',
      'Akun kas/bank tidak ditemukan',
      change({ accountId: (await call.purchasing.loadPaymentAccounts()).accountId }),
    ],
    ['INVALID', 'Nominal melebihi sisa utang', change({ amount: 40_000 })],
  ]);
  expect(await call.purchasing.recordPayablePayment(typed)).toEqual({ rest: 60_000, status: 'OPEN' });
  const rest = { ...typed, amount: 60_000 };
  expect(await call.purchasing.recordPayablePayment(rest)).toEqual({ rest: 0, status: 'PAID' });
  await expect(call.purchasing.recordPayablePayment(rest)).rejects.toThrow('Utang sudah lunas atau dibatalkan');
  expect(await call.purchasing.getPayableDetail(payableId)).toMatchObject({
    payable: { status: 'PAID', paidAmount: 100_000, daysOverdue: 0, supplierName: 'Maju' },
    receipt: { total: 100_000 },
    payments: [{ amount: 40_000, note: 'DP', accountName: 'Laci Kasir', userName: 'Ani' }, { amount: 60_000 }],
    mayPay: true,
  });
  await expect(call.purchasing.getPayableDetail('gone')).rejects.toThrow('Utang tidak ditemukan');
});

test('a "Kas keluar" that a supplier got becomes what was paid on a debt, once', async () => {
  const { cash, purchasing, reports } = store.call;
  await cash.answerFirstCashQuestion(800_000);
  await cash.recordDrawerCash('OUT', 200_000, 'Maju');
  vi.setSystemTime('2026-03-02T07:10:00Z');
  await cash.recordDrawerCash('OUT', 300_000, 'Maju');
  vi.setSystemTime('2026-03-02T09:00:00Z');

  const { accountId } = await purchasing.loadPaymentAccounts();
  const find = async (amount: number) => (await purchasing.findPaidBefore(accountId, amount))?.id;
  const paidBeforeId = await find(200_000);
  const part = { paymentType: 'CREDIT', paidNow: 200_000, paidBeforeId } as const;
  await purchasing.postGoodsReceipt(delivery(store, maju, [{ variantId: oil, unitCost: 500_000 }], part));
  const payableId = (await list()).payables[0]?.id as string;
  const pay = (amount: number, paidBeforeId?: string) =>
    purchasing.recordPayablePayment({ ...payment, payableId, accountId, amount, paidBeforeId });
  await expect(pay(200_000, paidBeforeId)).rejects.toThrow('sudah dipakai');
  await pay(300_000, await find(300_000));

  expect(await purchasing.getPayableDetail(payableId)).toMatchObject({
    payable: { status: 'PAID', paidAmount: 500_000 },
    payments: [{ at: '2026-03-02T03:00:00.000Z' }, { at: '2026-03-02T07:10:00.000Z' }],
  });
  expect((await cash.loadDrawerToday()).cashInDrawer).toBe(300_000);
  const { figures } = await reports.loadDayClose('2026-03-02');
  expect(figures).toMatchObject({ cashOut: 500_000, paidToSuppliers: 500_000 });
});

test('a "Kas keluar" that two phones note on a debt has paid it once', async () => {
  const devices = new SyncedDevices();
  const ani = await devices.begin();
  await devices.on(ani, async (shop) => {
    await shop.call.cash.answerFirstCashQuestion(800_000);
    await shop.call.cash.recordDrawerCash('OUT', 200_000, 'Maju');
    const goods = [{ variantId: addGoods(shop, { name: 'Oli' }), unitCost: 500_000 }];
    await shop.call.purchasing.postGoodsReceipt(delivery(shop, addSupplier(shop), goods, { paymentType: 'CREDIT' }));
  });
  await devices.sync(ani);
  await devices.join();
  const debt = 'SELECT id, amount - paid_amount AS rest FROM payables';
  for (const device of devices.all) {
    device.isOnline = false;
    await devices.on(device, async ({ call: { purchasing }, database }) => {
      const payableId = database.selectOne<{ id: string }>(debt)?.id as string;
      const { accountId } = await purchasing.loadPaymentAccounts();
      const paidBeforeId = (await purchasing.findPaidBefore(accountId, 200_000))?.id;
      await purchasing.recordPayablePayment({ ...payment, payableId, accountId, amount: 200_000, paidBeforeId });
    });
  }
  await devices.meet();
  for (const { store } of devices.all) expect(store.database.selectOne(debt)).toMatchObject({ rest: 300_000 });
});

test('who pays debts and receives no goods is asked for an earlier "Kas keluar", too', async () => {
  const change = { permissions_json: '["finance.view","finance.manage"]' };
  updateWhere(store.database, 'roles', change, 'id = ?', [roleIdOf(store, 'CASHIER')]);
  workAs(store, addStaff(store, 'Rina', 'CASHIER'));
  const { accountId } = await store.call.purchasing.loadPaymentAccounts();
  expect(await store.call.purchasing.findPaidBefore(accountId, 500_000)).toBeNull();
});

test('debts of the whole store are for who sees all of its outlets', async () => {
  const [main, east] = [currentLocationId(store.database), addOutlet(store, 'Timur')];
  const outlets = (...ids: string[]) => ({ location_ids_json: JSON.stringify(ids) });
  workAs(store, addStaff(store, 'Dewi', 'SUPERVISOR', outlets(main)));
  await expect(list()).rejects.toMatchObject({
    code: 'LOCATION_NOT_ALLOWED',
    message: 'Data ini mencakup semua cabang — hanya untuk pengguna dengan akses semua cabang.',
  });
  workAs(store, addStaff(store, 'Eko', 'SUPERVISOR', outlets(main, east)));
  expect(await list()).toMatchObject({ payables: [] });
});
