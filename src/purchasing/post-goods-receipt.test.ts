import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { accountBalance } from '../cash/cash-accounts.ts';
import { loadVariantUnits } from '../catalog/variant-units.ts';
import { updateWhere } from '../core/database/rows.ts';
import { clearManagedOutlet, manageOutlet } from '../core/location.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addTables } from '../testing/test-tables.ts';
import { registerArrivalHook } from './goods-arrival.ts';
import type { GoodsReceiptInput } from './goods-receipt-input.ts';

let store: TestStore;
let supplier: string;
let oil: string;
let box: string;

beforeEach(() => {
  vi.setSystemTime('2026-03-02T03:00:00Z');
  store = openWorkshop();
  supplier = addSupplier(store, { paymentTermDays: 14 });
  const units = [{ id: null, unitId: unitId(store, 'box'), factorMilli: 12_000, barcode: null, sellPrice: null }];
  oil = addGoods(store, { name: 'Oli', unitId: unitId(store, 'l'), units });
  box = String(loadVariantUnits(store.context, oil)[0]?.id);
});
afterEach(() => registerArrivalHook(null));

const post = (input: GoodsReceiptInput) => store.call.purchasing.postGoodsReceipt(input);
const rowsOf = (table: string) => store.database.selectAll(`SELECT * FROM ${table} ORDER BY rowid`);
const drawerCash = async () => (await store.call.cash.loadDrawerToday()).cashInDrawer;

test('goods that are paid at once are in the stock, and the money is out of the drawer', async () => {
  await store.call.cash.recordDrawerCash('IN', 500_000, 'Modal');
  const goods = [
    { variantId: oil, uomId: box, qtyMilli: 2000, damagedQtyMilli: 500, unitCost: 120_000 },
    // Nothing of it can be used, but the price is worth knowing.
    { variantId: addGoods(store, { name: 'Busi' }), damagedQtyMilli: 1000, unitCost: 9000 },
  ];
  const input = delivery(store, supplier, goods, { extraCost: 18_000, supplierInvoiceNo: ' F-7 ', note: ' ' });
  const result = await post(input);
  expect(result).toEqual({
    receiptId: input.id,
    number: 'GR-20260302-0001',
    total: 198_000,
    taxTotal: 0,
    paidNow: 0,
    outstanding: 0,
    partsArrived: [],
  });
  expect(rowsOf('stock_movements')).toMatchObject([
    {
      type: 'PURCHASE_RECEIPT',
      qty_milli: 18_000,
      unit_cost: 11_000,
      ref_id: input.id,
      reason: 'Rusak 6 tidak masuk stok',
    },
  ]);
  expect(rowsOf('goods_receipts')).toMatchObject([{ supplier_invoice_no: 'F-7', note: null, due_date: null }]);
  expect(rowsOf('supplier_products')).toMatchObject([{ last_price: 10_000 }, { last_price: 9000 }]);
  expect(rowsOf('payables')).toEqual([]);
  expect(rowsOf('account_transactions')).toMatchObject([
    { direction: 'IN' },
    { direction: 'OUT', amount: 198_000, category: 'PURCHASE', note: 'Pembelian GR-20260302-0001 - PT Maju' },
  ]);
  expect(await drawerCash()).toBe(302_000);

  // A page that was lost sends its form once more.
  expect(await post(input)).toEqual(result);
  expect(rowsOf('goods_receipts')).toHaveLength(1);
});

test('a "Kas keluar" that has paid for goods becomes their purchase, once', async () => {
  const { call, context, database } = store;
  await call.cash.answerFirstCashQuestion(500_000);
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  await call.cash.recordDrawerCash('OUT', 100_000, 'Oli');
  vi.setSystemTime('2026-03-02T07:10:00Z');
  await call.cash.recordDrawerCash('OUT', 100_000, 'Busi');
  await call.cash.recordDrawerCash('OUT', 100_000, 'Tukar uang');
  await call.cash.recordDrawerCash('IN', 100_000, 'Uang kecil');
  workAs(store, context.session.userId);

  const bring = () => delivery(store, supplier, [{ variantId: oil, unitCost: 100_000 }]);
  const [first, second] = [bring(), bring()];
  const find = (amount = 100_000) => call.purchasing.findPaidBefore(first.accountId, amount);
  const taken = await find();
  expect(taken).toMatchObject({ userName: 'Budi', reason: 'Busi', at: '2026-03-02T07:10:00.000Z' });
  expect(await find(99_999)).toBeNull();

  const claim = { ...first, paidBeforeId: taken?.id };
  const { number } = await post(claim);
  await post(claim);
  await expect(post({ ...second, paidBeforeId: taken?.id })).rejects.toThrow('sudah dipakai untuk barang lain');
  expect(await drawerCash()).toBe(300_000);
  expect(accountBalance(database, String(first.accountId))).toBe(300_000);
  const { figures } = await call.reports.loadDayClose('2026-03-02');
  expect(figures).toMatchObject({ cashOut: 300_000, paidToSuppliers: 100_000 });
  expect(database.selectAll("SELECT at, note FROM account_transactions WHERE category = 'PURCHASE'")).toEqual([
    { at: taken?.at, note: `Pembelian ${number} - PT Maju` },
  ]);

  expect(await find()).toMatchObject({ reason: 'Oli' });
  // Whoever says no pays now.
  await post(second);
  expect(await drawerCash()).toBe(200_000);
  manageOutlet(database, addOutlet(store, 'Timur'));
  expect(await find()).toBeNull();
  clearManagedOutlet(database);
  vi.setSystemTime('2026-03-09T03:00:01Z');
  expect(await find()).toBeNull();
});

test('goods on credit are owed, less what is paid now', async () => {
  await store.call.cash.recordDrawerCash('IN', 500_000, 'Modal');
  const goods = [{ variantId: oil, unitCost: 100_000 }];
  const credit = { paymentType: 'CREDIT', supplierInvoiceNo: 'F-8' } as const;
  expect(await post(delivery(store, supplier, goods, { ...credit, paidNow: 30_000 }))).toMatchObject({
    paidNow: 30_000,
    outstanding: 70_000,
  });
  expect(
    await post(delivery(store, supplier, goods, { ...credit, paidNow: 100_000, dueDate: '2026-05-01' })),
  ).toMatchObject({ outstanding: 0 });
  expect(await post(delivery(store, supplier, [{ variantId: oil }], credit))).toMatchObject({ outstanding: 0 });
  expect(rowsOf('payables')).toMatchObject([
    { status: 'OPEN', due_date: '2026-03-16', note: 'Pembelian GR-20260302-0001 (faktur F-8)' },
    { status: 'PAID', due_date: '2026-05-01' },
  ]);
  expect(rowsOf("account_transactions WHERE category = 'AP_PAYMENT'")).toHaveLength(2);
  expect(await drawerCash()).toBe(370_000);
});

test('a bill is known by its supplier and number, but not to its own delivery', async () => {
  const goods = [{ variantId: oil, unitCost: 100_000 }];
  const first = delivery(store, supplier, goods, { supplierInvoiceNo: 'F-8' });
  const { number } = await post(first);
  const known = (input: GoodsReceiptInput) => store.call.purchasing.findReceiptOfBill(input);
  const again = delivery(store, supplier, goods, { supplierInvoiceNo: ' f-8 ' });
  expect(await known(again)).toMatchObject({ number });
  expect(await known(first)).toBeNull();
  expect(await known({ ...again, supplierId: addSupplier(store) })).toBeNull();
  expect(await known({ ...again, supplierInvoiceNo: ' ' })).toBeNull();
});

test('a refused delivery leaves no trace', async () => {
  const { database } = store;
  const input = delivery(store, '', [{ variantId: 'gone', unitCost: 1000, uomId: 'gone' }], {
    discount: 1001,
    accountId: null,
    paidNow: 5,
  });
  const change = (part: Partial<GoodsReceiptInput>) => () => Object.assign(input, part);
  const changeLine = (part: object) => () => Object.assign(input.lines[0] as object, part);
  await expectRefusals(store, () => post(input), [
    ['VALIDATION', 'supplierId: Pilih supplier', change({ supplierId: 'gone' })],
    ['INVALID', 'Bayar sebagian hanya untuk pembelian utang', change({ paidNow: 0 })],
    ['NOT_FOUND', 'Supplier tidak ditemukan', change({ supplierId: supplier })],
    ['NOT_FOUND', 'Produk tidak ditemukan', changeLine({ variantId: oil })],
    ['INVALID', 'Satuan beli tidak ditemukan untuk barang ini', changeLine({ uomId: box })],
    ['INVALID', 'Diskon melebihi subtotal', change({ discount: 0 })],
    ['INVALID', 'Pilih akun kas/bank', change({ accountId: 'gone' })],
    ['INVALID', 'Akun kas/bank tidak ditemukan atau nonaktif', change({ paymentType: 'CREDIT', paidNow: 1001 })],
    ['NOT_FOUND', 'Akun kas/bank tidak ditemukan', change({ accountId: null })],
    ['VALIDATION', 'accountId: Pilih akun kas/bank', change({ accountId: delivery(store, '', []).accountId })],
    ['INVALID', 'Nominal melebihi sisa utang', () => workAs(store, addStaff(store, 'Gito', 'GUDANG'))],
    // The warehouse may buy, but pays no debts.
    ['FORBIDDEN', 'Anda tidak memiliki akses untuk tindakan ini', change({ paidNow: 0 })],
  ]);
  await post(input);
  expect(database.selectOne('SELECT on_hand_milli FROM stock_levels')).toEqual({ on_hand_milli: 12_000 });
});

test.each([
  ['lines.1.unitCost: Too small: expected number to be >=0', { lines: [{}, { unitCost: -1 }] }],
  ['lines.0.variantId: Too small: expected string to have >=1 characters', { lines: [{ variantId: '' }] }],
  ['lines: Tambahkan minimal satu barang', { lines: [] }],
  ['discount: Too small: expected number to be >=0', { discount: -1 }],
  ['tax: PPN tidak valid', { tax: { mode: 'INCLUSIVE', rateBps: -1 } }],
  ['amount: Nominal harus lebih dari 0', { paidNow: -1 }],
])('what no form sends is refused: %s', async (message, { lines, ...change }: object & { lines?: object[] }) => {
  const goods = (lines ?? [{}]).map((line) => ({ variantId: oil, ...line }));
  const input = delivery(store, supplier, goods, change);
  await expect(post(input)).rejects.toMatchObject({ code: 'VALIDATION', message });
});

test('whoever orders parts for customers hears of what has come, and can refuse the delivery', async () => {
  const heard: unknown[] = [];
  const notice = { orderNumber: 'WO-1', parts: ['Oli'], customerPhone: null, message: 'Halo' };
  registerArrivalHook((_, { goods }) => {
    heard.push(...goods);
    return [notice];
  });
  const goods = [
    { variantId: oil, uomId: box },
    { variantId: addGoods(store, {}), damagedQtyMilli: 1000 },
  ];
  expect(await post(delivery(store, supplier, goods))).toMatchObject({ partsArrived: [notice] });
  expect(heard).toEqual([{ variantId: oil, qtyMilli: 12_000 }]);
  registerArrivalHook(() => {
    throw new Error('no');
  });
  await expect(post(delivery(store, supplier, goods))).rejects.toThrow('no');
  expect(rowsOf('goods_receipts')).toHaveLength(1);
});

test('goods with an expiry date are stocked lot by lot', async () => {
  addTables(store, 'stock_lots', 'goods_receipt_lots');
  updateWhere(store.database, 'items', { track_lot: 1 }, '1', []);
  const lot = (lotNumber: string, qtyMilli: number, expiresAt: string | null = null) => ({
    lotNumber,
    qtyMilli,
    expiresAt,
  });
  const receive = (...lots: ReturnType<typeof lot>[]) =>
    post(delivery(store, supplier, [{ variantId: oil, qtyMilli: 8000, lots: lots.length > 0 ? lots : null }]));
  await receive(lot('A', 3000, '2027-01-01T00:00'), lot(' B ', 5000), lot('', 0));
  await receive(lot('A', 8000, '2027-01-01'));
  await receive(lot('A', 8000));
  await receive();
  expect(rowsOf('stock_lots')).toMatchObject([
    { lot_number: 'A', expires_at: '2027-01-01', qty_milli: 11_000, version: 2 },
    { lot_number: 'B', expires_at: null, qty_milli: 5000 },
    { lot_number: 'A', expires_at: null, qty_milli: 8000 },
    { lot_number: 'GR-20260302-0004', qty_milli: 8000 },
  ]);
  expect(rowsOf('goods_receipt_lots')).toHaveLength(5);
  expect(rowsOf('stock_movements').every(({ lot_id }) => lot_id !== null)).toBe(true);

  await expect(receive(lot('', 8000, '2027-01-01'))).rejects.toThrow('Oli: nomor lot wajib diisi');
  await expect(receive(lot('A', 0))).rejects.toThrow('Oli: jumlah lot A harus lebih dari 0');
  await expect(receive(lot('A', 7500))).rejects.toThrow(
    'Oli: total jumlah lot (7.5) harus sama dengan jumlah baik (8)',
  );
  await expect(receive(lot('A', 8000, '1/2/2027'))).rejects.toThrow('Format tanggal kedaluwarsa tidak valid');
});
