import { beforeEach, expect, test } from 'vitest';
import { registerSaleHooks } from '../catalog/pricing/sale-hooks.ts';
import type { SupervisorApproval } from '../core/approval.ts';
import { selectPeriodPreset } from '../core/periods.ts';
import { addCustomerCredit } from '../customers/store-credit.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { expectRefusals, sell, storedData, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';

let store: TestStore;
let oil: string;
let budi: string;
beforeEach(() => {
  store = openWorkshop();
  oil = addGoods(store, { name: 'Oli', sellPrice: 50_000, costPrice: 30_000, initialStockMilli: 10_000 });
  budi = addCustomer(store, 'Budi');
});

const rows = (sql: string) => store.database.selectAll(sql);

/** What the store and its customers have, and what the day's drawer says. */
const standing = async () => ({
  stock: rows('SELECT variant_id, on_hand_milli, avg_cost FROM stock_levels ORDER BY variant_id'),
  accounts: (await store.call.cash.listCashAccounts()).map(({ balance }) => balance),
  credit: rows('SELECT sum(amount) AS credit FROM customer_credits'),
  debt: rows("SELECT coalesce(sum(amount), 0) AS debt FROM receivables WHERE status = 'OPEN'"),
});

test('a void undoes all that the sale did', async () => {
  const { context, call, database } = store;
  const parts = [{ componentVariantId: oil, qtyMilli: 333 }];
  const litre = unitId(store, 'l');
  const kit = addGoods(store, { unitId: litre, itemType: 'COMPOSITE', sellPrice: 80_000, components: parts });
  addCustomerCredit(context, { customerId: budi, amount: 40_000, kind: 'TOPUP', refType: 'topup', note: '' });
  await sell(store, [[oil, 1_000]]);
  const before = await standing();

  const { saleId, number } = await sell(
    store,
    [
      [kit, 1_500],
      [oil, 1_000],
    ],
    {
      customerId: budi,
      payments: [
        { method: 'STORE_CREDIT', amount: 40_000 },
        { method: 'CASH', amount: 30_000 },
        { method: 'TRANSFER', amount: 20_000 },
      ],
    },
  );
  // As options do whose ingredients were taken too.
  database.execute('UPDATE sale_items SET cost_snapshot = 46000');
  expect(await standing()).not.toEqual(before);
  const money = [
    { label: 'Keluar dari Laci Kasir', amount: 30_000 },
    { label: 'Keluar dari Rekening Bank', amount: 20_000 },
    { label: 'Kembali ke saldo pelanggan', amount: 40_000 },
  ];
  expect(await call.sales.loadVoidDialog(saleId)).toMatchObject({ money });

  expect(await call.sales.voidSale(saleId, ' Salah input ')).toEqual(money);
  expect(await standing()).toEqual(before);
  expect(rows(`SELECT status, void_reason, voided_by FROM sales WHERE id = '${saleId}'`)).toEqual([
    { status: 'VOIDED', void_reason: 'Salah input', voided_by: context.session.userId },
  ]);
  expect(rows('SELECT status, note FROM receivables')).toEqual([{ status: 'CANCELLED', note: 'Void: Salah input' }]);
  expect(rows("SELECT DISTINCT note FROM account_transactions WHERE ref_type = 'sale_void'")).toEqual([
    { note: `Void ${number}` },
  ]);
});

test('every hook has its turn, and one that fails takes the whole void back', async () => {
  const sale = await sell(store, [
    [oil, 1_000],
    [oil, 2_000],
  ]);
  const turns: unknown[] = [];
  registerSaleHooks([
    {
      afterSaleVoided: (_context, { status }, items) =>
        turns.push([status, items.map(({ id }) => id), rows('SELECT status FROM sales')]),
    },
    {
      afterSaleVoided: () => {
        throw new Error('Order sudah diambil');
      },
    },
  ]);
  const before = storedData(store);
  await expect(store.call.sales.voidSale(sale.saleId, 'Salah')).rejects.toThrow('Order sudah diambil');
  expect(turns).toEqual([['COMPLETED', sale.itemIds, [{ status: 'VOIDED' }]]]);
  expect(storedData(store)).toEqual(before);
});

test('refusals come in their order, and none of them leaves a trace', async () => {
  const { call, database } = store;
  const returned = 'Transaksi yang sudah diretur tidak bisa di-void; gunakan retur untuk sisa barang';
  const east = addOutlet(store, 'Cabang Timur');
  const supervisor = addStaff(store, 'Citra', 'SUPERVISOR');
  const cashier = addStaff(store, 'Dewi', 'CASHIER');
  const free = addGoods(store, { name: 'Stiker' });
  const sale = await sell(
    store,
    [
      [oil, 1_000],
      [free, 1_000],
    ],
    { customerId: budi, payments: [] },
  );
  await takeBack(store, sale, { 1: 1_000 });
  const change =
    (sql: string, ...values: string[]) =>
    () =>
      database.execute(sql, [...values, sale.saleId]);
  const setShift = (status: string) =>
    change(`UPDATE shifts SET status = '${status}' WHERE id = (SELECT shift_id FROM sales WHERE id = ?)`);
  const setSale = (column: string, value: string) => change(`UPDATE sales SET ${column} = ? WHERE id = ?`, value);
  const home = String(rows('SELECT location_id FROM sales')[0]?.location_id);
  database.execute('UPDATE users SET location_ids_json = ? WHERE id = ?', [JSON.stringify([home]), cashier]);
  workAs(store, addStaff(store, 'Eko', 'GUDANG'));
  change('UPDATE receivables SET paid_amount = 1 WHERE sale_id = ?')();
  setShift('CLOSED')();
  // As after a return on another device, of which only the sale itself has been synced.
  setSale('refunded_total', '1')();
  setSale('status', 'VOIDED')();
  setSale('location_id', east)();

  let [saleId, reason, approval] = ['?', ' ab ', null as SupervisorApproval | null];
  const attempt = () => call.sales.voidSale(saleId, reason, approval);
  await expectRefusals(store, attempt, [
    ['FORBIDDEN', 'Anda tidak memiliki akses untuk tindakan ini', () => workAs(store, cashier)],
    ['INVALID', 'Alasan void wajib diisi', () => (reason = 'abc')],
    ['NOT_FOUND', 'Transaksi tidak ditemukan', () => (saleId = sale.saleId)],
    ['OTHER_OUTLET', 'Dokumen ini milik cabang Cabang Timur — di luar akses Anda', setSale('location_id', home)],
    ['INVALID', 'Transaksi sudah di-void', setSale('status', 'COMPLETED')],
    ['INVALID', returned, () => database.execute('DELETE FROM refund_items; DELETE FROM refunds')],
    ['INVALID', returned, setSale('refunded_total', '0')],
    [
      'VOID_WINDOW_CLOSED',
      'Void hanya bisa selama laci hari itu masih terbuka. Gunakan retur/refund.',
      setShift('OPEN'),
    ],
    [
      'APPROVAL_REQUIRED',
      'Tindakan ini memerlukan otorisasi supervisor',
      () => (approval = { username: 'citra', pin: testPin }),
    ],
    [
      'INVALID',
      'Piutang transaksi ini sudah ada pembayaran; void tidak diizinkan',
      change('UPDATE receivables SET paid_amount = 0 WHERE sale_id = ?'),
    ],
  ]);
  await attempt();
  expect(rows('SELECT voided_by FROM sales')).toEqual([{ voided_by: supervisor }]);
});

test('cash of a voided sale comes out of the drawer of who sold, whoever voids it', async () => {
  const { call } = store;
  await call.cash.changeCashMode('SHIFT');
  await call.cash.openShift(0);
  const { saleId } = await sell(store, [[oil, 1_000]]);
  workAs(store, addStaff(store, 'Dewi', 'MANAGER'));
  await call.cash.openShift(0);
  expect(await call.sales.voidSale(saleId, 'Salah input')).toEqual([
    { label: 'Keluar dari Laci Kasir (Ani)', amount: 50_000 },
  ]);
  expect(await call.cash.closeOwnShift(0, '')).toMatchObject({ cash_diff: 0 });
});

test('who may not void asks the owner, once', async () => {
  const { call } = store;
  const { saleId, number } = await sell(store, [[oil, 1_000]], { customerId: budi });
  expect(await call.sales.loadVoidDialog(saleId)).toEqual({
    number,
    grandTotal: 50_000,
    money: [{ label: 'Keluar dari Laci Kasir', amount: 50_000 }],
    hasCustomer: true,
    orderNumber: null,
    mayVoid: true,
    mayRequest: false,
    isRequested: false,
    requestedReason: '',
  });
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));
  expect(await call.sales.loadVoidDialog(saleId)).toMatchObject({
    mayVoid: false,
    mayRequest: true,
    isRequested: false,
  });
  for (const reason of [' ab ', 'x'.repeat(301)]) {
    await expect(call.sales.requestSaleVoid(saleId, reason)).rejects.toMatchObject({
      code: 'INVALID',
      message: 'Alasan wajib diisi',
    });
  }

  const id = await call.sales.requestSaleVoid(saleId, ' Salah barang ');
  expect(
    rows('SELECT id, kind, ref_type, ref_id, amount, summary, status, payload_json FROM approval_requests'),
  ).toEqual([
    {
      id,
      kind: 'VOID',
      ref_type: 'sale',
      ref_id: saleId,
      amount: 50_000,
      summary: `Void ${number} Rp 50.000: Salah barang`,
      status: 'PENDING',
      payload_json: JSON.stringify({ id: saleId, reason: 'Salah barang' }),
    },
  ]);
  expect(await call.sales.loadVoidDialog(saleId)).toMatchObject({ mayRequest: false, isRequested: true });
  await expect(call.sales.requestSaleVoid(saleId, 'Lagi')).rejects.toMatchObject({
    code: 'REQUEST_PENDING',
    message: 'Permintaan pembatalan untuk dokumen ini masih menunggu persetujuan',
  });
});

test('who closes a shift is told of its sales that wait for the owner: afterwards nobody can void them', async () => {
  const { call, context } = store;
  await call.cash.changeCashMode('SHIFT');
  const [owner, dewi] = [context.session.userId, addStaff(store, 'Dewi', 'CASHIER')];
  const advice = async () => {
    const page = await call.cash.loadShiftScreen();
    return page.kind === 'OPEN_SHIFT' ? page.countAdvice?.split('\n').filter((line) => /^Pembatalan/.test(line)) : null;
  };
  await call.cash.openShift(0);
  const { saleId: ofOwner } = await sell(store, [[oil, 1_000]]);
  workAs(store, dewi);
  await call.cash.openShift(0);
  const [first, second] = [await sell(store, [[oil, 1_000]]), await sell(store, [[oil, 1_000]])];
  for (const saleId of [ofOwner, first.saleId]) await call.sales.requestSaleVoid(saleId, 'Salah barang');
  expect(await advice()).toEqual([`Pembatalan ${first.number} belum disetujui pemilik. Minta sebelum tutup shift.`]);
  await call.sales.requestSaleVoid(second.saleId, 'Salah barang');
  expect(await advice()).toEqual([expect.stringContaining(`${first.number} dan ${second.number}`)]);

  workAs(store, owner);
  expect(await advice()).toEqual([]);
  await call.sales.declineSaleVoid(first.saleId);
  await call.sales.voidSale(second.saleId, 'Salah barang');
  workAs(store, dewi);
  expect(await advice()).toEqual([]);
});

test('a cashier who asks the owner to void a sale gets an answer, from one phone to the other', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const office = await devices.join();
  const item = addGoods(counter.store, { name: 'Oli', sellPrice: 50_000 });
  const dewi = addStaff(counter.store, 'Dewi', 'CASHIER');
  const { saleId } = await sell(counter.store, [[item, 1_000]]);
  workAs(counter.store, dewi);
  const ask = (reason: string) => devices.on(counter, ({ call }) => call.sales.requestSaleVoid(saleId, reason));
  const look = ({ store: { call } }: Device) =>
    Promise.all([
      call.sales.loadSaleDetail(saleId),
      call.sales.loadTransactions({ period: selectPeriodPreset('today'), search: '', branch: 'ALL', limit: 9 }),
    ]).then(([detail, { transactions }]) => ({
      request: 'voidRequest' in detail && detail.voidRequest,
      isListed: transactions[0]?.isVoidRequested,
    }));

  await ask('Salah barang');
  await expect(counter.store.call.sales.declineSaleVoid(saleId)).rejects.toMatchObject({ code: 'FORBIDDEN' });
  await devices.meet();
  const request = { requestedBy: 'Dewi', reason: 'Salah barang', isDeclined: false };
  expect(await look(office)).toEqual({ request, isListed: true });
  await devices.on(office, ({ call }) => call.sales.declineSaleVoid(saleId));
  await devices.meet();
  expect(await look(counter)).toEqual({ request: { ...request, isDeclined: true }, isListed: false });

  // The second request is only heard of after the owner has voided the sale.
  await ask('Pelanggan batal');
  await devices.on(office, ({ call }) => call.sales.voidSale(saleId, 'Salah'));
  await devices.meet();
  for (const device of devices.all) expect(await look(device)).toEqual({ request: null, isListed: false });
});
