import { beforeEach, expect, test } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { registerSaleHooks, type SaleHook } from '../catalog/pricing/sale-hooks.ts';
import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import { writeSetting } from '../core/settings.ts';
import { customerCreditBalance } from '../customers/store-credit.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods, addService, unitId } from '../testing/test-products.ts';
import { expectRefusals, sell, storedData, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';
import { postRefund, type RefundRequest } from './refund-sale.ts';

let store: TestStore;
let oil: string;
let budi: string;
beforeEach(() => {
  store = openWorkshop();
  const litres = { unitId: unitId(store, 'l'), initialStockMilli: 10_000 };
  oil = addGoods(store, { ...litres, name: 'Oli', sellPrice: 50_000, costPrice: 30_000 });
  budi = addCustomer(store, 'Budi');
});

const rows = (sql: string) => store.database.selectAll(sql);

interface ValueCase {
  prices: number[];
  qtyMilli?: number;
  roundingUnit?: number;
  returns: Record<number, number>[];
  worth: number[];
}

test.each<[string, ValueCase]>([
  [
    'the last third of a line is the rest',
    { prices: [1_001], qtyMilli: 1_500, returns: [{ 0: 500 }, { 0: 500 }, { 0: 500 }], worth: [501, 501, 500] },
  ],
  [
    'parts of a rupiah never add up to more than the line',
    {
      prices: [1, 90],
      qtyMilli: 2_000,
      returns: [{ 0: 500 }, { 0: 500 }, { 0: 500 }, { 0: 500, 1: 2_000 }],
      worth: [1, 1, 0, 180],
    },
  ],
  [
    'a sale that was rounded up gives the difference with its last line',
    { prices: [10_100, 5_200], roundingUnit: 500, returns: [{ 0: 1_000 }, { 1: 1_000 }], worth: [10_100, 5_400] },
  ],
  [
    'a sale that was rounded down gives back no more than was paid, though a free line stays out',
    { prices: [15_200, 0, 0], roundingUnit: 500, returns: [{ 0: 1_000, 1: 1_000 }, { 2: 1_000 }], worth: [15_000, 0] },
  ],
])('%s', async (_, { prices, qtyMilli = 1_000, roundingUnit = 0, returns, worth }) => {
  store.database.execute('UPDATE business_profile SET rounding_unit = ?', [roundingUnit]);
  const variantIds = prices.map((sellPrice) => addGoods(store, { unitId: unitId(store, 'l'), sellPrice }));
  const sale = await sell(
    store,
    variantIds.map((variantId) => [variantId, qtyMilli]),
  );
  const totals: number[] = [];
  for (const returned of returns) totals.push((await takeBack(store, sale, returned)).total);
  expect(totals).toEqual(worth);
  expect(rows('SELECT refunded_total FROM sales')).toEqual([{ refunded_total: sale.grandTotal }]);
});

interface MoneyCase {
  way: string;
  method: RefundRequest['method'];
  /** What the customer still owes for a sale of 100,000, half of which comes back. */
  debt?: number;
  receivableCredit?: number;
  /** What is where in the end. */
  left: { cash: number; bank?: number; credit?: number; debt?: number };
}

test.each<MoneyCase>([
  { way: 'cash', method: 'CASH', left: { cash: 50_000 } },
  { way: 'a transfer', method: 'TRANSFER', left: { cash: 100_000, bank: -50_000 } },
  { way: 'store credit', method: 'STORE_CREDIT', left: { cash: 100_000, credit: 50_000 } },
  {
    way: 'a smaller debt',
    method: 'CASH',
    debt: 70_000,
    receivableCredit: 50_000,
    left: { cash: 30_000, debt: 20_000 },
  },
  { way: 'no debt and cash', method: 'CASH', debt: 20_000, receivableCredit: 20_000, left: { cash: 50_000 } },
])('the customer gets $way', async ({ method, debt = 0, receivableCredit = 0, left }) => {
  const { database } = store;
  const payments = [{ method: 'CASH' as const, amount: 100_000 - debt }];
  const sale = await sell(store, [[oil, 2_000]], { customerId: budi, payments });
  const { number, ...refund } = await takeBack(store, sale, { 0: 1_000 }, { method });

  expect(refund).toMatchObject({ total: 50_000, receivableCredit, refundedAmount: 50_000 - receivableCredit });
  const balance = (paidWith: string) => accountBalance(database, accountForPaymentMethod(database, paidWith));
  const [sold] = rows('SELECT due_amount AS debt, payment_status FROM sales');
  expect({
    cash: balance('CASH'),
    bank: balance('TRANSFER'),
    credit: customerCreditBalance(database, budi),
    debt: sold?.debt,
  }).toEqual({ bank: 0, credit: 0, debt: 0, ...left });
  expect(sold?.payment_status).toBe(left.debt ? 'PARTIAL' : 'PAID');
  expect(rows('SELECT amount, status FROM receivables')).toEqual(
    debt > 0 ? [{ amount: left.debt ?? 0, status: left.debt ? 'OPEN' : 'PAID' }] : [],
  );
  expect(rows('SELECT note FROM receivable_notes')).toEqual(
    debt > 0 ? [{ note: `Dikurangi retur ${number} sebesar ${receivableCredit}` }] : [],
  );
});

test('a return that only makes a debt smaller needs no open shift', async () => {
  const sale = await sell(store, [[oil, 1_000]], { customerId: budi, payments: [] });
  writeSetting(store.database, 'cash', { mode: 'SHIFT' });
  await takeBack(store, sale, { 0: 1_000 });
  expect(rows('SELECT shift_id, receivable_credit FROM refunds')).toEqual([
    { shift_id: null, receivable_credit: 50_000 },
  ]);
});

test('what was taken from the stock comes back, to the last thousandth and at its own cost', async () => {
  const { database } = store;
  const components = [{ componentVariantId: oil, qtyMilli: 333 }];
  const kit = addGoods(store, { name: 'Paket', itemType: 'COMPOSITE', sellPrice: 80_000, components });
  const sale = await sell(store, [
    [kit, 1_000],
    [oil, 1_000],
    [addService(store, 'Ganti oli', 20_000), 1_000],
  ]);
  // As options do whose ingredients were taken too.
  database.execute('UPDATE sale_items SET cost_snapshot = 46000');

  for (let part = 0; part < 4; part++) await takeBack(store, sale, { 0: 250 });
  await takeBack(store, sale, { 1: 1_000, 2: 1_000 });
  expect(rows("SELECT qty_milli, unit_cost, reason FROM stock_movements WHERE type = 'REFUND' ORDER BY rowid")).toEqual(
    [83, 84, 83, 83, 1_000].map((qty_milli) => ({ qty_milli, unit_cost: 30_000, reason: 'Bocor' })),
  );
  expect(rows('SELECT on_hand_milli, avg_cost FROM stock_levels')).toEqual([
    { on_hand_milli: 10_000, avg_cost: 30_000 },
  ]);
});

test('broken goods stay out of the stock, and so do those of a sale that took none', async () => {
  const broken = await sell(store, [[oil, 1_000]]);
  await takeBack(store, broken, { 0: 1_000 }, { restock: false });
  const imported = await sell(store, [[oil, 1_000]]);
  store.database.execute('DELETE FROM stock_movements WHERE ref_id = ?', [imported.saleId]);
  await takeBack(store, imported, { 0: 1_000 });
  expect(rows('SELECT restock FROM refund_items')).toEqual([{ restock: 0 }, { restock: 0 }]);
  expect(rows("SELECT 1 FROM stock_movements WHERE type = 'REFUND'")).toEqual([]);
});

test('one key is one return', async () => {
  const sale = await sell(store, [[oil, 2_000]]);
  const first = await takeBack(store, sale, { 0: 1_000 }, { idempotencyKey: 'refund-again' });
  const before = storedData(store);
  expect(await takeBack(store, sale, { 0: 2_000 }, { idempotencyKey: 'refund-again' })).toEqual(first);
  expect(storedData(store)).toEqual(before);

  const other = await sell(store, [[oil, 1_000]]);
  await expect(takeBack(store, other, { 0: 1_000 }, { idempotencyKey: 'refund-again' })).rejects.toMatchObject({
    code: 'INVALID',
    message: 'Kunci retur sudah dipakai untuk transaksi lain',
  });
});

test('every hook has its turn after each line, and one that fails takes the whole return back', async () => {
  const sale = await sell(store, [
    [oil, 2_000],
    [oil, 1_000],
  ]);
  const turns: unknown[] = [];
  const note: SaleHook['afterRefundLine'] = (_context, { number }, { item, qtyMilli, restock }, { refunded_total }) => {
    const [stored] = rows('SELECT refunded_total FROM sales');
    turns.push([number.slice(0, 3), sale.itemIds.indexOf(item.id), qtyMilli, restock, refunded_total, stored]);
  };
  const fail: SaleHook['afterRefundLine'] = (_context, _refund, { item }) => {
    if (item.id === sale.itemIds[1]) throw new Error('Poin habis');
  };
  registerSaleHooks([{ afterRefundLine: note }, { afterRefundLine: fail }]);
  const before = storedData(store);
  await expect(takeBack(store, sale, { 0: 1_000, 1: 1_000 })).rejects.toThrow('Poin habis');
  // The stored total holds the whole return already; the sale is given as it was.
  expect(turns).toEqual([0, 1].map((line) => ['RFD', line, 1_000, true, 0, { refunded_total: 100_000 }]));
  expect(storedData(store)).toEqual(before);
});

test('refusals come in their order, and none of them leaves a trace', async () => {
  const { database } = store;
  const east = addOutlet(store, 'Cabang Timur');
  const west = addOutlet(store, 'Cabang Barat');
  const supervisor = addStaff(store, 'Citra', 'SUPERVISOR');
  const sale = await sell(store, [[oil, 1_500]]);
  const other = await sell(store, [[oil, 1_000]]);
  writeSetting(database, 'cash', { mode: 'SHIFT' });
  const change =
    (sql: string, ...values: string[]) =>
    () =>
      database.execute(sql, values);
  const setOutlets = (...ids: string[]) =>
    change('UPDATE users SET location_ids_json = ? WHERE name = ?', JSON.stringify(ids), 'Dewi');
  const setSale = (column: string, value: string) =>
    change(`UPDATE sales SET ${column} = ? WHERE id = ?`, value, sale.saleId);
  const cashier = addStaff(store, 'Dewi', 'CASHIER');
  workAs(store, addStaff(store, 'Eko', 'GUDANG'));
  setOutlets(west)();
  setSale('location_id', east)();
  setSale('status', 'VOIDED')();
  // As after a return on another device, of which only the sale itself has been synced.
  setSale('refunded_total', '1')();

  let request: RefundRequest = {
    // Screens can't name an approver, whatever they send.
    ...{ approvedBy: supervisor },
    saleId: '?',
    items: [],
    method: 'GIFT_CARD' as 'CASH',
    reason: ' ab ',
    idempotencyKey: '1234567',
  };
  const mend = (part: Partial<RefundRequest>) => () => {
    request = { ...request, ...part };
  };
  const line = (saleItemId: unknown, qtyMilli: number) => ({ saleItemId: String(saleItemId), qtyMilli, restock: true });
  const [item] = sale.itemIds;
  const approve = (pin: string) => mend({ supervisorCredentials: { username: ' Citra', pin } });
  // Somebody without a name has no balance either.
  const nameCustomer = () => setSale('customer_id', addCustomer(store, '', { id: walkInCustomer.id }))();

  await expectRefusals(store, () => store.call.sales.refundSale(request), [
    ['FORBIDDEN', 'Anda tidak memiliki akses untuk tindakan ini', () => workAs(store, cashier)],
    ['INVALID', 'Alasan retur wajib diisi', mend({ reason: ' abc ' })],
    ['INVALID', 'Pilih barang yang dikembalikan', mend({ items: [line(item, 0)] })],
    ['INVALID', 'Cara pengembalian uang tidak valid', mend({ method: 'STORE_CREDIT' })],
    ['INVALID', 'Kunci retur tidak valid', mend({ idempotencyKey: '12345678' })],
    ['NOT_FOUND', 'Transaksi tidak ditemukan', mend({ saleId: sale.saleId })],
    ['OTHER_OUTLET', 'Dokumen ini milik cabang Cabang Timur — di luar akses Anda', setOutlets(west, east)],
    ['INVALID', 'Transaksi yang di-void tidak bisa diretur', setSale('status', 'COMPLETED')],
    ['APPROVAL_REQUIRED', 'Tindakan ini memerlukan otorisasi supervisor', approve('0000')],
    ['APPROVAL_INVALID', 'Username atau PIN supervisor salah', approve(testPin)],
    ['INVALID', 'Jumlah retur harus lebih dari 0', mend({ items: [line(item, 500), line(item, 500)] })],
    ['INVALID', 'Barang retur tercantum lebih dari sekali', mend({ items: [line(other.itemIds[0], 1_000)] })],
    ['NOT_FOUND', 'Barang transaksi tidak ditemukan', mend({ items: [line(item, 1_501)] })],
    ['INVALID', 'Jumlah retur Oli melebihi sisa (1.5)', mend({ items: [line(item, 1_500)] })],
    ['INVALID', 'Total retur melebihi nilai transaksi', setSale('refunded_total', '0')],
    ['INVALID', 'Refund ke saldo pelanggan hanya untuk transaksi yang memiliki pelanggan', nameCustomer],
    ['INVALID', 'Refund ke saldo pelanggan hanya untuk transaksi yang memiliki pelanggan', mend({ method: 'CASH' })],
    ['SHIFT_REQUIRED', 'Refund tunai memerlukan shift yang terbuka', () => store.call.cash.openShift(0)],
  ]);
  await store.call.sales.refundSale(request);
  expect(rows('SELECT user_id, approved_by, reason FROM refunds')).toEqual([
    { user_id: cashier, approved_by: supervisor, reason: 'abc' },
  ]);
});

test('a return that somebody has approved before asks nobody again', async () => {
  const supervisor = addStaff(store, 'Citra', 'SUPERVISOR');
  const { saleId, itemIds } = await sell(store, [[oil, 1_000]]);
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));
  const items = [{ saleItemId: String(itemIds[0]), qtyMilli: 1_000, restock: true }];
  const request = { saleId, items, method: 'CASH', reason: 'Berkurang', idempotencyKey: 'pickup-1-lebih' } as const;
  postRefund(store.context, request, supervisor);
  expect(rows('SELECT approved_by FROM refunds')).toEqual([{ approved_by: supervisor }]);
});
