import { beforeEach, expect, test } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { registerSaleHooks } from '../catalog/pricing/sale-hooks.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { writeSetting } from '../core/settings.ts';
import { addCustomerCredit } from '../customers/store-credit.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods, addService, unitId } from '../testing/test-products.ts';
import { expectRefusals, storedData } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';
import { addTables } from '../testing/test-tables.ts';
import { postSale } from './post-sale.ts';
import type { SaleCheckoutRequest } from './sale-check.ts';
import type { PaymentInput } from './tender.ts';

const stamps = { created_at: '2026-01-01T00:00:00.000Z', updated_at: '2026-01-01T00:00:00.000Z' };

let store: TestStore;
let oil: string;
let budi: string;
beforeEach(() => {
  store = openWorkshop();
  const litres = { unitId: unitId(store, 'l'), initialStockMilli: 10_000 };
  oil = addGoods(store, { ...litres, name: 'Oli', sellPrice: 50_000, costPrice: 30_000 });
  budi = addCustomer(store, 'Budi');
});

const line = (variantId: string, qtyMilli = 1000) => ({ key: variantId, variantId, qtyMilli });
const cash = (amount: number): PaymentInput => ({ method: 'CASH', amount });

let attempts = 0;
const sale = (change: Partial<SaleCheckoutRequest> = {}): SaleCheckoutRequest => ({
  lines: [line(oil, 2000)],
  payments: [cash(100_000)],
  idempotencyKey: `sale-${++attempts}`,
  allowPayLater: false,
  ...change,
});
const post = (change?: Partial<SaleCheckoutRequest>) => postSale(store.context, sale(change));

const rows = (sql: string) => store.database.selectAll(sql);
const onHand = () =>
  Object.fromEntries(
    store.database
      .selectAll<{ id: string; stock: number }>('SELECT variant_id AS id, on_hand_milli AS stock FROM stock_levels')
      .map(({ id, stock }) => [id, stock]),
  );

interface PaymentCase {
  how: string;
  paid: PaymentInput[];
  status?: string;
  change?: number;
  due?: number;
  /** What the accounts have in the end. */
  kept?: { CASH?: number; TRANSFER?: number };
  /** The methods that somebody still has to confirm. */
  waiting?: string[];
}

test.each<PaymentCase>([
  { how: 'notes', paid: [cash(0), cash(30_000), cash(90_000)], change: 20_000, kept: { CASH: 100_000 } },
  {
    how: 'three ways',
    paid: [
      { method: 'TRANSFER', amount: 60_000 },
      { method: 'EWALLET', amount: 10_000, verificationStatus: 'VERIFIED' },
      cash(50_000),
    ],
    change: 20_000,
    kept: { CASH: 30_000, TRANSFER: 70_000 },
    waiting: ['TRANSFER'],
  },
  { how: 'a gift card', paid: [{ method: 'GIFT_CARD', amount: 100_000 }] },
  { how: 'nothing yet', paid: [], status: 'UNPAID', due: 100_000 },
  { how: 'a part', paid: [cash(30_000)], status: 'PARTIAL', due: 70_000, kept: { CASH: 30_000 } },
])('paid with $how', ({ paid, status = 'PAID', change = 0, due = 0, kept = {}, waiting = [] }) => {
  const posted = post({ customerId: budi, payments: paid, allowPayLater: true });

  const paidTotal = 100_000 - due;
  expect(posted).toMatchObject({ grandTotal: 100_000, paidTotal, changeAmount: change, dueAmount: due });
  expect(rows('SELECT payment_status FROM sales')).toEqual([{ payment_status: status }]);
  expect(rows('SELECT method, amount FROM payments ORDER BY rowid')).toEqual(
    paid.filter(({ amount }) => amount > 0).map(({ method, amount }) => ({ method, amount })),
  );
  expect(rows("SELECT method FROM payments WHERE verification_status = 'PENDING'")).toEqual(
    waiting.map((method) => ({ method })),
  );
  const balance = (method: string) => accountBalance(store.database, accountForPaymentMethod(store.database, method));
  expect({ CASH: balance('CASH'), TRANSFER: balance('TRANSFER') }).toEqual({ CASH: 0, TRANSFER: 0, ...kept });
  expect(rows('SELECT customer_id, amount, status, note FROM receivables')).toEqual(
    due > 0 ? [{ customer_id: budi, amount: due, status: 'OPEN', note: `Penjualan ${posted.number}` }] : [],
  );
});

test('one key is one sale, whatever the second attempt holds', () => {
  const first = post({ idempotencyKey: 'again' });
  const before = storedData(store);
  const second = post({ idempotencyKey: 'again', lines: [], payments: [], customerId: '?' });
  expect(second).toEqual({ ...first, replayed: true });
  expect(storedData(store)).toEqual(before);
});

test('a package takes its parts from the stock, at what they cost now', () => {
  const filter = addGoods(store, { name: 'Filter', costPrice: 9_999 });
  const components = [
    { componentVariantId: oil, qtyMilli: 800 },
    { componentVariantId: filter, qtyMilli: 1000 },
  ];
  const kit = addGoods(store, { name: 'Paket servis', itemType: 'COMPOSITE', sellPrice: 80_000, components });
  const work = addService(store, 'Ganti oli', 20_000);
  updateWhere(store.database, 'item_variants', { cost_price: 1 }, 'id = ?', [kit]);

  post({ lines: [line(kit, 3000), line(work)], payments: [cash(260_000)] });
  expect(onHand()).toEqual({ [oil]: 7_600, [filter]: -3_000 });
  expect(rows("SELECT variant_id, reason, unit_cost FROM stock_movements WHERE type = 'SALE'")).toEqual([
    { variant_id: oil, reason: 'Paket: Paket servis', unit_cost: 30_000 },
    { variant_id: filter, reason: 'Paket: Paket servis', unit_cost: 9_999 },
  ]);
  const parts = [
    { variantId: oil, qtyMilli: 800, unitCost: 30_000 },
    { variantId: filter, qtyMilli: 1000, unitCost: 9_999 },
  ];
  expect(rows('SELECT cost_snapshot, components_json FROM sale_items ORDER BY rowid')).toEqual([
    { cost_snapshot: 33_999, components_json: JSON.stringify(parts) },
    { cost_snapshot: 0, components_json: null },
  ]);
  expect(rows('SELECT cost_total FROM sales')).toEqual([{ cost_total: 101_997 }]);
  expect(rows(`SELECT cost_price FROM item_variants WHERE id = '${kit}'`)).toEqual([{ cost_price: 33_999 }]);
});

test('a selling unit counts in base units wherever stock and cost are concerned', () => {
  const bolts = addGoods(store, {
    name: 'Baut',
    unitId: unitId(store, 'pcs'),
    sellPrice: 1_000,
    costPrice: 600,
    units: [{ id: null, unitId: unitId(store, 'box'), factorMilli: 12_000, sellPrice: 10_000, barcode: null }],
  });
  const [box] = rows('SELECT id FROM variant_units') as [{ id: string }];
  post({ lines: [{ ...line(bolts, 2000), uomId: box.id }] });
  expect(rows('SELECT qty_milli, unit_price, total, cost_snapshot, uom_code FROM sale_items')).toEqual([
    { qty_milli: 24_000, unit_price: 10_000, total: 20_000, cost_snapshot: 600, uom_code: 'box' },
  ]);
  expect(rows('SELECT cost_total FROM sales')).toEqual([{ cost_total: 14_400 }]);
  expect(onHand()[bolts]).toBe(-24_000);
});

test('pieces are sold whole, though half of one has a price', async () => {
  const pieces = { name: 'Filter', sellPrice: 20_000 };
  const filter = addGoods(store, { ...pieces, unitId: unitId(store, 'pcs') });
  const set = addGoods(store, {
    ...pieces,
    unitId: unitId(store, 'set'),
    itemType: 'COMPOSITE',
    components: [{ componentVariantId: filter, qtyMilli: 1_000 }],
  });
  const work = addService(store, 'Ganti oli', 20_000);
  const parts = [line(work, 500), line(oil, 300)];
  for (const [whole, message] of [
    [filter, 'Jumlah pcs harus bilangan bulat'],
    [set, 'Jumlah set harus bilangan bulat'],
    [addGoods(store, pieces), 'Jumlah pcs harus bilangan bulat'],
  ] as const) {
    const lines = [...parts, line(whole, 1_200)];
    expect(await store.call.catalog.quoteCart({ lines })).toMatchObject({ grandTotal: 49_000 });
    expect(() => post({ lines })).toThrow(expect.objectContaining({ code: 'INVALID', message }));
  }
  post({ lines: parts });
});

test('a strict store sells only what is there, counting all lines together', () => {
  const filter = addGoods(store, { name: 'Filter', unitId: unitId(store, 'l'), initialStockMilli: 1_500 });
  const components = [{ componentVariantId: filter, qtyMilli: 1000 }];
  const kit = addGoods(store, { itemType: 'COMPOSITE', components });
  const big = { lines: [line(filter), line(kit), line(oil, 10_001)], payments: [cash(600_000)] };
  store.database.execute('UPDATE business_profile SET allow_negative_stock = 0');
  expect(() => post(big)).toThrow('Stok tidak cukup: Filter (sisa 1.5), Oli (sisa 10)');

  store.database.execute('UPDATE business_profile SET allow_negative_stock = 1');
  post(big);
  expect(onHand()).toEqual({ [filter]: -500, [oil]: -1 });
});

test('who may not give the discount needs somebody who may, and the log names that person', () => {
  const supervisor = addStaff(store, 'Citra', 'SUPERVISOR');
  const notes = () => rows("SELECT note FROM audit_logs WHERE entity = 'sales' ORDER BY rowid").map(({ note }) => note);
  const discounted = (value: number, change: Partial<SaleCheckoutRequest> = {}) =>
    post({ cartDiscount: { type: 'PERCENT', value }, ...change });

  discounted(5000);
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));
  discounted(1000);
  discounted(1001, {
    allowSupervisorApproval: true,
    supervisorCredentials: { username: 'Citra', pin: testPin },
  });
  discounted(5000, { discountApprovedBy: supervisor });
  expect(notes()).toEqual([null, null, `Diskon disetujui oleh ${supervisor}`, `Diskon disetujui oleh ${supervisor}`]);
});

test('store credit, promotions and a cart put aside are settled with the sale', () => {
  const { database, context } = store;
  addTables(store, 'held_sales');
  addCustomerCredit(context, { customerId: budi, amount: 60_000, kind: 'TOPUP', refType: 'topup', note: '' });
  insertRow(database, 'promotions', {
    id: 'p',
    name: 'Promo',
    type: 'PERCENT_OFF',
    value: 1000,
    code: 'hemat',
    ...stamps,
  });
  insertRow(database, 'held_sales', { id: 'h', user_id: 'u', cart_json: '{}', history_json: 'broken', ...stamps });
  const { saleId, number } = post({
    customerId: budi,
    couponCode: ' HEMAT ',
    lines: [line(oil), { ...line(oil), key: 'other' }],
    heldSaleId: 'h',
    payments: [{ method: 'STORE_CREDIT', amount: 60_000 }, cash(30_000)],
  });

  expect(rows("SELECT amount, note, ref_id FROM customer_credits WHERE kind = 'PAYMENT'")).toEqual([
    { amount: -60_000, note: `Pembayaran ${number}`, ref_id: saleId },
  ]);
  expect(rows('SELECT usage_count FROM promotions')).toEqual([{ usage_count: 1 }]);
  expect(rows('SELECT coupon_code FROM sales')).toEqual([{ coupon_code: 'HEMAT' }]);
  const [held] = rows('SELECT status, sale_id, history_json FROM held_sales');
  expect(held).toMatchObject({ status: 'COMPLETED', sale_id: saleId });
  expect(JSON.parse(String(held?.history_json))).toMatchObject([{ status: 'COMPLETED', note: `Dibayar: ${number}` }]);

  expect(() => post({ heldSaleId: 'h' })).toThrow('Pesanan sudah selesai atau dibatalkan');
});

test('refusals come in their order, and none of them leaves a trace', async () => {
  const { database } = store;
  addTables(store, 'held_sales');
  const cashier = addStaff(store, 'Dewi', 'CASHIER');
  const gone = addCustomer(store, 'Tono', { deleted_at: stamps.created_at });
  database.execute("UPDATE roles SET permissions_json = '[\"sales.checkout\"]' WHERE system_role = 'CASHIER'");
  database.execute("UPDATE module_flags SET enabled = 0 WHERE key = 'finance'");
  database.execute('UPDATE business_profile SET allow_negative_stock = 0');
  const voucher = { source: 'BIRTHDAY', kind: 'AMOUNT', value: 1, valid_from: '', status: 'USED', ...stamps };
  insertRow(database, 'loyalty_vouchers', { id: 'v', code: 'VBUDI', ...voucher });
  writeSetting(database, 'cash', { mode: 'SHIFT' });

  const busy = { ...line(oil, 0), staffUserId: 'nobody', discount: { type: 'AMOUNT', value: 50_000 } } as const;
  let request = sale({
    customerId: gone,
    lines: [busy],
    couponCode: 'vbudi',
    payments: [{ method: 'TRANSFER', amount: 9_000_000 }],
    heldSaleId: 'gone',
  });
  const mend = (change: Partial<SaleCheckoutRequest>) => () => {
    request = { ...request, ...change };
  };
  const allow = (...permissions: string[]) => {
    const list = JSON.stringify(['sales.checkout', 'shift.manage', ...permissions]);
    database.execute("UPDATE roles SET permissions_json = ? WHERE system_role = 'CASHIER'", [list]);
    workAs(store, cashier);
  };
  const credit = (amount: number): PaymentInput => ({ method: 'STORE_CREDIT', amount });
  const sold = { ...busy, qtyMilli: 20_000 };

  allow();
  await expectRefusals(store, () => postSale(store.context, request), [
    ['SHIFT_REQUIRED', 'Buka shift terlebih dahulu sebelum melakukan transaksi', () => store.call.cash.openShift(0)],
    ['NOT_FOUND', 'Pelanggan tidak ditemukan', mend({ customerId: null })],
    ['INVALID', 'Jumlah barang harus lebih dari 0', mend({ lines: [sold] })],
    ['NOT_FOUND', 'Staf tidak ditemukan', mend({ lines: [{ ...sold, staffUserId: cashier }] })],
    ['VOUCHER_INVALID', 'Voucher VBUDI sudah dipakai', mend({ couponCode: null })],
    ['FORBIDDEN', 'Anda tidak memiliki hak memberi diskon manual', () => allow('sales.discount')],
    ['INVALID', 'Pembayaran non-tunai tidak boleh melebihi total belanja', mend({ payments: [credit(6_000)] })],
    ['INVALID', 'Pilih pelanggan untuk membayar dengan saldo pelanggan', mend({ customerId: budi })],
    ['INSUFFICIENT_CREDIT', 'Saldo pelanggan tidak cukup (sisa Rp 0)', mend({ payments: [], customerId: null })],
    ['PAYMENT_INSUFFICIENT', 'Pembayaran kurang 950.000', mend({ allowPayLater: true })],
    ['INVALID', 'Pilih pelanggan untuk transaksi bayar nanti / sebagian', mend({ customerId: budi })],
    ['INVALID', 'Modul keuangan (piutang) tidak aktif', mend({ payments: [cash(950_000)] })],
    ['INSUFFICIENT_STOCK', 'Stok tidak cukup: Oli (sisa 10)', mend({ lines: [line(oil)] })],
    ['NOT_FOUND', 'Transaksi tertahan / pesanan tidak ditemukan', mend({ heldSaleId: null })],
  ]);
  postSale(store.context, request);
});

test.each([
  [false, 'Diskon melebihi batas kasir — butuh persetujuan supervisor (lakukan di desktop)'],
  [true, 'Tindakan ini memerlukan otorisasi supervisor'],
])('a discount above the limit where a supervisor can agree to it: %s', (allowSupervisorApproval, message) => {
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));
  const cheap = { ...line(oil), discount: { type: 'PERCENT', value: 1001 } } as const;
  expect(() => post({ lines: [cheap], allowSupervisorApproval })).toThrow(
    expect.objectContaining({ code: 'APPROVAL_REQUIRED', message }),
  );
});

test('every hook has its turn at each step, and one that fails takes the whole sale back', () => {
  const steps: string[] = [];
  const stored = () => rows('SELECT 1 FROM sale_items').length + rows('SELECT 1 FROM payments').length;
  const hook = (name: string, fails = false) => ({
    validateSale: () => steps.push(`${name} checks ${stored()}`),
    afterLinePosted: () => steps.push(`${name} line ${stored()}`),
    afterSalePosted: () => {
      steps.push(`${name} sale ${stored()}`);
      if (fails) throw new Error('Poin habis');
    },
  });
  registerSaleHooks([hook('a'), hook('b', true)]);
  const before = storedData(store);
  const lines = [line(oil), { ...line(oil), key: 'other' }];
  expect(() => post({ lines })).toThrow('Poin habis');
  expect(steps).toEqual([
    ...['a checks 0', 'b checks 0'],
    ...['a line 1', 'b line 1', 'a line 2', 'b line 2'],
    ...['a sale 3', 'b sale 3'],
  ]);
  expect(storedData(store)).toEqual(before);
});
