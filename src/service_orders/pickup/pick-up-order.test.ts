import { beforeEach, expect, test, vi } from 'vitest';
import { requireOpenShift } from '../../cash/booking-shift.ts';
import { accountBalance, accountForPaymentMethod } from '../../cash/cash-accounts.ts';
import { expectedCashOf } from '../../cash/drawer-chain.ts';
import { walkInCustomer } from '../../core/config/walk-in-customer.ts';
import { insertRow, updateWhere } from '../../core/database/rows.ts';
import { currentLocationId } from '../../core/location.ts';
import type { RowChange } from '../../core/schema/contract.ts';
import { writeSetting } from '../../core/settings.ts';
import { loyaltyPointsBalance } from '../../customers/loyalty/loyalty-points.ts';
import { addCustomerCredit, customerCreditBalance } from '../../customers/store-credit.ts';
import { billChanges } from '../../pos/bill-changes.ts';
import { saveWorkshopSettings } from '../../store/workshop-settings.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addLineApproval, addOrder, addOrderLine } from '../../testing/test-orders.ts';
import { addGoods, addService } from '../../testing/test-products.ts';
import { expectRefusals, sell, storedData } from '../../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';
import { getServiceOrderDetail } from '../order-detail.ts';
import { getServiceOrderRow, serviceOrderLines } from '../order-records.ts';
import type { PickupRequest } from './pick-up-order.ts';

let store: TestStore;
let siti: string;
beforeEach(() => {
  vi.setSystemTime(new Date(2026, 0, 31, 10));
  store = openWorkshop();
  siti = addCustomer(store, 'Siti');
});

/** A vehicle that stands ready, with one line of work and money that was paid beforehand. */
function addReadyOrder(price: number, deposit = 0, change: RowChange<'service_orders'> & { details?: object } = {}) {
  const customer_id = String(change.customer_id ?? siti);
  const id = addOrder(store, { customer_id, status: 'READY', deposit_amount: deposit, ...change } as never);
  addOrderLine(store, id, { unit_price: price });
  if (deposit > 0) addBalance(customer_id, deposit);
  return id;
}

const addBalance = (customerId: string, amount: number) =>
  addCustomerCredit(store.context, { customerId, amount, kind: 'TOPUP', refType: 'service_order', note: 'DP' });

let attempts = 0;
const pickUp = (orderId: string, change: Partial<PickupRequest> = {}) =>
  store.call.serviceOrders.pickUpOrder(orderId, {
    payments: [],
    allowPayLater: false,
    discount: null,
    useQuota: true,
    excessMethod: 'STORE_CREDIT',
    idempotencyKey: `pickup-${++attempts}`,
    supervisorCredentials: null,
    ...change,
  });

const cash = (amount: number) => ({ method: 'CASH', amount }) as const;
const drawerCash = () => expectedCashOf(store.database, requireOpenShift(store.context));
const orderRow = (id: string) => getServiceOrderRow(store.database, id);
const notes = (orderId: string) =>
  store.database
    .selectAll<{ note: string }>('SELECT note FROM service_order_events WHERE order_id = ? ORDER BY rowid', [orderId])
    .map(({ note }) => note);
const payments = () => store.database.selectAll('SELECT method, amount FROM payments ORDER BY rowid');

test('the deposit pays first, then the chosen balance, then what lies on the counter', async () => {
  const id = addReadyOrder(100_000, 30_000);
  addBalance(siti, 50_000);
  // Promised to other work, and not to be spent here.
  addOrder(store, { customer_id: siti, deposit_amount: 10_000 });
  const asked = { method: 'STORE_CREDIT', amount: 40_001 } as const;
  await expect(pickUp(id, { payments: [asked, cash(50_000)] })).rejects.toMatchObject({
    code: 'INSUFFICIENT_CREDIT',
    message: 'Saldo pelanggan tidak cukup (saldo bebas Rp 40.000)',
  });
  const { sale } = await pickUp(id, { payments: [{ ...asked, amount: 40_000 }, cash(50_000)] });
  expect(sale?.changeAmount).toBe(20_000);
  expect(payments()).toEqual([{ method: 'STORE_CREDIT', amount: 70_000 }, cash(50_000)]);
  expect(customerCreditBalance(store.database, siti)).toBe(10_000);
  expect(orderRow(id)).toMatchObject({
    status: 'PICKED_UP',
    sale_id: sale?.saleId,
    picked_up_at: '2026-01-31T03:00:00.000Z',
  });
  expect(notes(id)).toEqual([expect.stringMatching(/^Diambil & dibayar: INV\S+ \(DP terpakai Rp 30\.000\)$/)]);
});

test.each([
  { deposit: 30_000, fromBalance: 0, points: 20 },
  { deposit: 30_000, fromBalance: 50_000, points: 10 },
  { deposit: 130_000, fromBalance: 0, points: 20 },
])('a deposit earns points, other balance none, and what is promised is given: %o', async (paid) => {
  const { deposit, fromBalance, points } = paid;
  const tiers = [{ key: 'GOLD', name: 'Gold', minSpendYear: 0, multiplierBps: 20_000 }];
  writeSetting(store.database, 'loyalty', { enabled: true, earnPerRupiah: 10_000, tiers });
  updateWhere(store.database, 'customers', { tier: 'GOLD' }, 'id = ?', [siti]);
  // The order still names a record that was merged.
  const id = addReadyOrder(100_000, deposit, { customer_id: addCustomer(store, 'Bu Siti', { merged_into: siti }) });
  addBalance(siti, 50_000);
  const earned = () => loyaltyPointsBalance(store.database, siti);
  // Paid again after a void, it earns the same.
  for (let time = 0; time < 2; time++) {
    const { total, points: promised } = await store.call.serviceOrders.loadPickupBill(id, {
      discount: null,
      useQuota: true,
    });
    expect(fromBalance > 0 ? promised?.earned : promised?.earnedWithoutBalance).toBe(points);
    const payments = [{ method: 'STORE_CREDIT', amount: fromBalance }, cash(total - fromBalance)] as const;
    const { sale } = await pickUp(id, { payments });
    expect(earned()).toBe(points);
    await store.call.sales.voidSale(String(sale?.saleId), 'Salah input');
    expect(earned()).toBe(0);
  }
});

test('more balance than the bill needs stays where it is', async () => {
  addBalance(siti, 90_000);
  await pickUp(addReadyOrder(60_000), { payments: [{ method: 'STORE_CREDIT', amount: 90_000 }] });
  expect(payments()).toEqual([{ method: 'STORE_CREDIT', amount: 60_000 }]);
});

test('what isn’t paid now becomes a debt of somebody with a name', async () => {
  const id = addReadyOrder(100_000);
  // It was written down where nobody had heard yet that both are one person.
  const stray = addReadyOrder(1, 0, { customer_id: addCustomer(store, 'Bu Siti', { merged_into: siti }) });
  for (const order of [id, stray]) {
    const bill = await store.call.serviceOrders.loadPickupBill(order, { discount: null, useQuota: true });
    expect(bill).toMatchObject({ mayPayLater: true, debtor: 'Siti' });
  }
  await expect(pickUp(id, { payments: [cash(30_000)] })).rejects.toMatchObject({ code: 'PAYMENT_INSUFFICIENT' });
  await pickUp(id, { payments: [cash(30_000)], allowPayLater: true });
  const [debt] = store.database.selectAll<{ id: string; amount: number }>('SELECT id, amount FROM receivables');
  expect(debt?.amount).toBe(70_000);
  expect(drawerCash()).toBe(30_000);
  for (const [amount, hasDebt] of [
    [69_999, true],
    [1, false],
  ] as const) {
    await store.call.receivables.payReceivable({ receivableId: String(debt?.id), amount, method: 'CASH', note: '' });
    expect(getServiceOrderDetail(store.context, id).pickupSale).toMatchObject({ hasDebt });
  }
  await expect(pickUp(addReadyOrder(1, 0, { customer_id: walkIn() }), { allowPayLater: true })).rejects.toThrow(
    'Piutang hanya untuk pelanggan bernama. Isi nama pelanggan dulu.',
  );
});

const walkIn = () => addCustomer(store, walkInCustomer.name, { id: walkInCustomer.id });

test('money paid too much stays as balance or goes back, and a void finds the rest of the deposit', async () => {
  const kept = addReadyOrder(80_000, 100_000);
  expect(await pickUp(kept)).toMatchObject({ excessRefunded: 0, excessKept: 20_000 });

  const returned = addReadyOrder(80_000, 100_000);
  const { sale, ...excess } = await pickUp(returned, { excessMethod: 'CASH' });
  expect(excess).toEqual({ excessRefunded: 20_000, excessKept: 0 });
  expect(drawerCash()).toBe(-20_000);
  expect(accountBalance(store.database, accountForPaymentMethod(store.database, 'CASH'))).toBe(-20_000);
  expect(notes(returned).at(-1)).toBe('Lebih bayar Rp 20.000: kembalikan tunai');
  expect(customerCreditBalance(store.database, siti)).toBe(20_000);

  await store.call.sales.voidSale(String(sale?.saleId), 'Salah input');
  expect(orderRow(returned)).toMatchObject({ status: 'READY', deposit_amount: 80_000 });
  expect(customerCreditBalance(store.database, siti)).toBe(100_000);
  expect(await pickUp(returned)).toMatchObject({ excessRefunded: 0, excessKept: 0 });
});

test('who gave no name gets money back and never a balance, also when nothing is billed', async () => {
  const customer_id = walkIn();
  const [cheap, declined] = [
    addReadyOrder(10_000, 50_000, { customer_id }),
    addReadyOrder(40_000, 30_000, { customer_id }),
  ];
  addLineApproval(store, String(serviceOrderLines(store.database, declined)[0]?.id), 'DECLINED');
  await expect(pickUp(cheap)).rejects.toThrow(
    'Pelanggan tanpa nama tidak punya saldo. Kembalikan uangnya tunai atau lewat transfer.',
  );
  // The others' deposits are nobody's to spend.
  const spent = { payments: [{ method: 'STORE_CREDIT', amount: 1 }] } as const;
  await expect(pickUp(addReadyOrder(40_000, 0, { customer_id }), spent)).rejects.toMatchObject({
    code: 'INSUFFICIENT_CREDIT',
  });
  // A cashier needs nobody for the only way there is.
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect(await store.call.serviceOrders.loadPickupBill(cheap, { discount: null, useQuota: true })).toMatchObject({
    needsApproval: { excess: false },
  });
  expect(await pickUp(cheap, { excessMethod: 'TRANSFER' })).toMatchObject({ excessRefunded: 40_000 });
  expect(await pickUp(declined, { excessMethod: 'CASH' })).toEqual({
    sale: null,
    excessRefunded: 30_000,
    excessKept: 0,
  });
  expect(notes(declined)[0]).toBe('Diambil tanpa biaya');
  expect(customerCreditBalance(store.database, customer_id)).toBe(0);
});

test.each([
  // Job and excess: what came in cash goes back in cash, and not more.
  { price: 60_000, needsWord: false },
  { price: 59_999, needsWord: true },
])(
  'who gave no name gets a transfer back in cash only by a supervisor’s word ($price)',
  async ({ price, needsWord }) => {
    const { serviceOrders } = store.call;
    const id = addReadyOrder(price, 0, { customer_id: walkIn() });
    addStaff(store, 'Wati', 'MANAGER');
    workAs(store, addStaff(store, 'Budi', 'CASHIER'));
    await serviceOrders.receiveDownPayment(id, { amount: 40_000, method: 'CASH' });
    await serviceOrders.receiveDownPayment(id, { amount: 60_000, method: 'QRIS_STATIC' });
    const { needsApproval } = await serviceOrders.loadPickupBill(id, { discount: null, useQuota: true });
    expect(needsApproval.excess).toBe(needsWord);
    if (needsWord)
      await expect(pickUp(id, { excessMethod: 'CASH' })).rejects.toMatchObject({ code: 'APPROVAL_REQUIRED' });
    const supervisorCredentials = needsWord ? { username: 'wati', pin: testPin } : null;
    expect(await pickUp(id, { excessMethod: 'CASH', supervisorCredentials })).toMatchObject({
      excessRefunded: 100_000 - price,
    });
  },
);

test('the same attempt sent twice is one pickup', async () => {
  const id = addReadyOrder(30_000);
  const request = { payments: [cash(50_000)], idempotencyKey: 'pickup-same' };
  const first = await pickUp(id, request);
  const stored = storedData(store);
  expect(await pickUp(id, request)).toEqual({ ...first, sale: { ...first.sale, replayed: true } });
  expect(storedData(store)).toEqual(stored);
  await expect(pickUp(id, { ...request, idempotencyKey: 'pickup-other' })).rejects.toThrow(
    'saat berstatus Siap Diambil',
  );
});

test('what others change while the customer pays is told before it is asked for', async () => {
  const { serviceOrders } = store.call;
  const id = addReadyOrder(100_000);
  const load = () => serviceOrders.loadPickupBill(id, { discount: null, useQuota: true });
  const told = await load();
  addOrderLine(store, id, { description: 'Busi', unit_price: 25_000 });
  addBalance(siti, 10_000);
  updateWhere(store.database, 'service_orders', { deposit_amount: 10_000 }, 'id = ?', [id]);
  const pay = (agreedTotal: number) => pickUp(id, { payments: [cash(150_000)], agreedTotal });
  await expect(pay(told.total)).rejects.toMatchObject({
    code: 'PRICE_CHANGED',
    message: expect.stringContaining('Rp115.000'),
  });

  const bill = await load();
  expect(billChanges(told, bill)).toMatchObject([
    { name: 'Busi', before: 0, now: 25_000 },
    { name: 'DP terpakai', before: 0, now: -10_000 },
  ]);
  expect(bill.obstacle).toBeNull();
  expect(await pay(bill.total)).toMatchObject({ sale: { grandTotal: 125_000, changeAmount: 35_000 } });
  // Another cashier, who still has the sheet open, reads why there is nothing to pay any more.
  expect((await load()).obstacle).toContain('Sekarang: Sudah Diambil.');
});

test('what is on the vehicle already is billed, whatever the stock and the catalogue say', async () => {
  const hose = addGoods(store, { sellPrice: 90_000 });
  store.database.execute('UPDATE business_profile SET allow_negative_stock = 0');
  const id = addReadyOrder(0);
  addOrderLine(store, id, { variant_id: hose, unit_price: 50_000, qty_milli: 500 });
  store.database.execute("UPDATE item_variants SET deleted_at = '2026' WHERE id = ?", [hose]);
  await pickUp(id, { payments: [cash(25_000)] });
  expect(store.database.selectOne('SELECT on_hand_milli FROM stock_levels WHERE variant_id = ?', [hose])).toEqual({
    on_hand_milli: -500,
  });
});

test('a cashier gives a discount with a reason, more of it by a supervisor’s word, and so pays money back', async () => {
  const [budi] = [addStaff(store, 'Budi', 'CASHIER'), addStaff(store, 'Wati', 'MANAGER')];
  workAs(store, budi);
  const id = addReadyOrder(100_000, 90_000);
  const discount = (value: number, reason = 'Langganan') => ({ discount: { type: 'AMOUNT', value }, reason }) as const;
  const request: Partial<PickupRequest> = { discount: discount(100_001), excessMethod: 'CASH' };
  await expectRefusals(store, () => pickUp(id, request), [
    [
      'APPROVAL_REQUIRED',
      'Tindakan ini memerlukan otorisasi supervisor',
      () => {
        request.supervisorCredentials = { username: 'wati', pin: testPin };
      },
    ],
    [
      'INVALID',
      'Diskon melebihi tagihan (paling banyak Rp 100.000)',
      () => {
        request.discount = discount(20_000, ' ');
      },
    ],
    [
      'INVALID',
      'Isi alasan diskon',
      () => {
        request.discount = discount(20_000);
      },
    ],
  ]);
  expect(await pickUp(id, request)).toMatchObject({ excessRefunded: 10_000 });
  expect(notes(id)).toEqual([
    'Diskon Rp 20.000: Langganan (disetujui Wati)',
    expect.stringMatching(/\(DP terpakai Rp 80\.000\) · diskon Rp 20\.000$/),
    'Lebih bayar Rp 10.000: kembalikan tunai',
  ]);
});

test('a full stamp card and what was agreed before come off the bill without a question', async () => {
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  const agreed = { type: 'PERCENT', value: 5000, reason: 'Keluarga', approvedBy: 'owner' };
  const id = addReadyOrder(40_000, 0, { details: { freeService: true, discount: agreed } });
  addOrderLine(store, id, { variant_id: addService(store, 'Tune up', 1), unit_price: 60_000 });
  await pickUp(id, { payments: [cash(20_000)] });
  expect(notes(id)).toEqual([
    expect.stringMatching(/^Diambil & dibayar: \S+ · diskon Rp 20\.000 · servis gratis \(kartu cap\) Rp 60\.000$/),
  ]);
});

test('from the pickup on each line is under its own warranty, or under that of the workshop’s work', async () => {
  saveWorkshopSettings(store.context, {
    warranty: { MOTOR: { days: 28, km: 1000 }, CAR: { days: 1, km: 1 } },
  });
  const id = addReadyOrder(50_000, 0, { details: { vehicleId: 'v', vehicleType: 'MOTOR', odometer: 12_000 } });
  const add = (name: string, warranty_days: number | null, warranty_km: number | null) => {
    const variant = addGoods(store, { name });
    store.database.execute('UPDATE items SET warranty_days = ?, warranty_km = ? WHERE name = ?', [
      warranty_days,
      warranty_km,
      name,
    ]);
    addOrderLine(store, id, { variant_id: variant, unit_price: 0, description: name });
  };
  add('Aki', 180, 0);
  add('Kampas', null, 5000);
  add('Baut', null, null);
  await pickUp(id, { payments: [cash(50_000)] });
  const warranties = serviceOrderLines(store.database, id).map(({ description, ...line }) => [
    description,
    line.warranty_until_date,
    line.warranty_until_km,
  ]);
  expect(warranties).toEqual([
    ['Servis ringan', '2026-02-28', 13_000],
    ['Aki', '2026-07-30', null],
    ['Kampas', null, 17_000],
    ['Baut', null, null],
  ]);
});

test('where nobody has read the odometer, a warranty ends by its day alone', async () => {
  const id = addReadyOrder(50_000, 0, { details: { vehicleId: 'v', vehicleType: 'MOTOR', odometer: null } });
  saveWorkshopSettings(store.context, { warranty: { MOTOR: { days: 28, km: 1000 }, CAR: { days: 1, km: 1 } } });
  await pickUp(id, { payments: [cash(50_000)] });
  expect(serviceOrderLines(store.database, id)).toMatchObject([
    { warranty_until_date: '2026-02-28', warranty_until_km: null },
  ]);
});

test('what keeps an order from being paid is told, and leaves it as it was', async () => {
  const id = addReadyOrder(50_000, 0, { status: 'IN_PROGRESS' });
  const line = addOrderLine(store, id, { needs_price: true, unit_price: 0 });
  const [here, branch] = [currentLocationId(store.database), addOutlet(store, 'Bekasi')];
  const set = (sql: string) => () => store.database.execute(`UPDATE ${sql}`);
  store.database.execute('UPDATE service_orders SET location_id = ?', [branch]);
  insertRow(store.database, 'service_order_transfers', {
    id: 't',
    order_id: id,
    from_location_id: here,
    to_location_id: branch,
    status: 'SENT',
    reason: '',
    paid_state: 'UNPAID',
    sent_at: '',
    created_at: '',
    updated_at: '',
  });
  const request: Partial<PickupRequest> = { idempotencyKey: 'pickup-', excessMethod: 'GIFT' as never };
  const unpriced = 'Masih ada 1 temuan mekanik yang belum diberi harga. Beri harga atau hapus dulu.';
  await expectRefusals(store, () => pickUp(id, request), [
    [
      'INVALID',
      'Kunci transaksi tidak valid',
      () => {
        request.idempotencyKey = 'pickup-1';
      },
    ],
    [
      'INVALID',
      'Cara pengembalian lebih bayar tidak valid',
      () => {
        request.excessMethod = 'CASH';
      },
    ],
    [
      'IN_TRANSFER',
      expect.stringContaining('sedang dipindah ke Bekasi') as never,
      set("service_order_transfers SET status = 'CANCELLED'"),
    ],
    [
      'OTHER_BRANCH',
      expect.stringContaining('milik cabang Bekasi') as never,
      set(`service_orders SET location_id = '${here}'`),
    ],
    [
      'INVALID',
      'Order hanya dapat diambil & dibayar saat berstatus Siap Diambil',
      set("service_orders SET status = 'READY'"),
    ],
    ['DECISION_PENDING', unpriced, set(`service_order_lines SET needs_price = 0, unit_price = 1 WHERE id = '${line}'`)],
    ['PAYMENT_INSUFFICIENT', 'Pembayaran kurang 50.001', () => workAs(store, addStaff(store, 'Eko', 'PETUGAS'))],
    ['FORBIDDEN', expect.stringContaining('Pengambilan & pembayaran memerlukan hak') as never, () => undefined],
  ]);
});

test('an order that was paid beforehand settles only what has changed since', async () => {
  addTables(store, 'laundry_packages', 'laundry_quota_txns');
  const [shirts, shoes] = [addService(store, 'Kemeja', 10_000), addService(store, 'Sepatu', 30_000)];
  const goods = [
    [shirts, 5000],
    [shoes, 1000],
  ] as const;
  const sale = await sell(
    store,
    [...goods].map(([variant, qty]) => [variant, qty]),
    { customerId: siti },
  );
  const paid = { kind: 'LAUNDRY', customer_id: siti, prepaid_sale_id: sale.saleId, status: 'READY' };
  const id = addOrder(store, paid);
  addOrderLine(store, id, { variant_id: shirts, unit_price: 10_000, qty_milli: 1000 });
  addOrderLine(store, id, { variant_id: shoes, unit_price: 30_000, qty_milli: 2000 });
  expect(await pickUp(id, { excessMethod: 'TRANSFER' })).toMatchObject({ excessRefunded: 10_000, excessKept: 0 });
  expect(customerCreditBalance(store.database, siti)).toBe(0);
  expect(notes(id)[0]).toMatch(
    /^Diambil \(sudah lunas INV\S+; kurang bayar Rp 30\.000: INV\S+; lebih bayar Rp 40\.000: RFD\S+\)$/,
  );
});
