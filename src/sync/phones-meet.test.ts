import { beforeEach, expect, test } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { clearManagedOutlet, manageOutlet } from '../core/location.ts';
import { writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { loyaltyPointsBalance } from '../customers/loyalty/loyalty-points.ts';
import { addCustomerCredit, customerCreditBalance } from '../customers/store-credit.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addDebtContact, addLinkRequest, addReceivable } from '../testing/test-debts.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { type TestStore, testPin } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';

let devices: SyncedDevices;
let ani: Device;
/** Five minutes behind. */
let budi: Device;
let oil: string;
beforeEach(async () => {
  devices = new SyncedDevices();
  ani = await devices.begin();
  const goods = { name: 'Oli', sellPrice: 50_000, costPrice: 30_000, initialStockMilli: 10_000 };
  oil = (await devices.on(ani, (store) => addGoods(store, goods))) as string;
  await devices.sync(ani);
  budi = await devices.join(-5 * 60_000);
});

const both = <Row extends object>(sql: string) =>
  devices.all.map(({ store }) => store.database.selectAll<Row>(sql)) as [Row[], Row[]];
const stockOf = (database: AppDatabase) =>
  database.selectOne('SELECT on_hand_milli AS milli, avg_cost AS cost FROM stock_levels WHERE variant_id = ?', [oil]);

/** A sale that both know. */
async function soldBefore(change: Parameters<typeof sell>[2] = {}): Promise<TestSale> {
  const sale = (await devices.on(ani, (store) => sell(store, [[oil, 2000]], change))) as TestSale;
  await devices.meet();
  return sale;
}

test('what was paid to two phones is paid, and what came back to two phones came back', async () => {
  const customerId = (await devices.on(ani, (store) => addCustomer(store, 'Tono'))) as string;
  const { saleId, itemIds } = await soldBefore({ customerId, payments: [] });
  const { id } = ani.store.database.selectOne('SELECT id FROM receivables') as { id: string };
  const payDebt = ({ call }: TestStore, amount: number) =>
    call.receivables.payReceivable({ receivableId: id, amount, method: 'CASH', note: '' });
  await devices.on(ani, (store) => payDebt(store, 50_000));
  await devices.on(budi, (store) => payDebt(store, 30_000));
  await devices.meet();
  const debt =
    'SELECT paid_amount AS paid, due_amount AS due, payment_status AS status FROM receivables JOIN sales s ON s.id = sale_id';
  const paid = [{ paid: 80_000, due: 20_000, status: 'PARTIAL' }];
  expect(both(debt)).toEqual([paid, paid]);

  await devices.on(ani, (store) => takeBack(store, { saleId, itemIds } as TestSale, { 0: 1000 }));
  await devices.on(budi, (store) => takeBack(store, { saleId, itemIds } as TestSale, { 0: 1000 }));
  await devices.meet();
  expect(await devices.on(ani, (store) => takeBack(store, { saleId, itemIds } as TestSale, { 0: 1000 }))).toBeNull();
  const returned = [{ milli: 2000, total: 100_000 }];
  expect(
    both(
      'SELECT refunded_qty_milli AS milli, refunded_total AS total FROM sale_items i JOIN sales s ON s.id = sale_id',
    ),
  ).toEqual([returned, returned]);
});

test('what two phones have paid a supplier is paid, and a coupon that they have used up is', async () => {
  await devices.on(ani, async (store) => {
    const goods = [{ variantId: oil, qtyMilli: 2000, unitCost: 50_000 }];
    const onCredit = delivery(store, addSupplier(store), goods, { paymentType: 'CREDIT' });
    await store.call.purchasing.postGoodsReceipt(onCredit);
    const coupon = { id: 'p', name: 'Hemat', type: 'AMOUNT_OFF', value: 5000, code: 'HEMAT', usage_limit: 2 };
    insertRow(store.database, 'promotions', { ...coupon, created_at: nowIso(), updated_at: nowIso() });
  });
  await devices.meet();
  const [[debt]] = both<{ id: string }>('SELECT id FROM payables');
  const accountId = accountForPaymentMethod(ani.store.database, 'TRANSFER');
  const sellWithCoupon = (store: TestStore) => sell(store, [[oil, 1000]], { couponCode: 'HEMAT' });
  for (const [device, amount] of [
    [ani, 30_000],
    [budi, 20_000],
  ] as const) {
    device.isOnline = false;
    const payment = { payableId: String(debt?.id), accountId, amount, note: '' };
    await devices.on(device, ({ call }) => call.purchasing.recordPayablePayment(payment));
    expect(await devices.on(device, sellWithCoupon)).toMatchObject({ grandTotal: 45_000 });
  }
  await devices.meet();
  const paid = [{ paid_amount: 50_000 }];
  expect(both('SELECT paid_amount FROM payables')).toEqual([paid, paid]);
  for (const device of devices.all)
    expect(await devices.on(device, sellWithCoupon)).toMatchObject({ grandTotal: 50_000 });
});

test('a debt follows a customer whom another phone has merged meanwhile', async () => {
  const id = (await devices.on(ani, (store) => addCustomer(store, 'Tono'))) as string;
  const doubleId = (await devices.on(ani, (store) => addCustomer(store, 'Pak Tono'))) as string;
  await devices.meet();
  await devices.on(ani, ({ call }) => call.customers.mergeWhenOnline(id, doubleId));
  await devices.on(budi, (store) => sell(store, [[oil, 1000]], { customerId: doubleId, payments: [] }));
  await devices.meet();
  const owner = [{ id }];
  expect(both('SELECT customer_id AS id FROM receivables')).toEqual([owner, owner]);
});

const undo = {
  void: ({ call }: TestStore, { saleId }: TestSale) => call.sales.voidSale(saleId, 'Salah'),
  return: (store: TestStore, sale: TestSale) => takeBack(store, sale, { 0: 2000 }),
  'return into the balance': (store: TestStore, sale: TestSale) =>
    takeBack(store, sale, { 0: 2000 }, { method: 'STORE_CREDIT' }),
};
test.each([
  ['void', 'void'],
  ['void', 'return'],
  ['return', 'void'],
  ['return', 'return'],
  // By the clocks, the second came first.
  ['return into the balance', 'return'],
] as const)('a sale gives its money and goods back once: %s and %s', async (...ways) => {
  writeSetting(ani.store.database, 'loyalty', { enabled: true, earnPerRupiah: 1000 });
  const customerId = (await devices.on(ani, (store) => addCustomer(store, 'Tono'))) as string;
  // What came back of another sale stays so.
  const returned = await soldBefore({ customerId });
  await devices.on(ani, (store) => takeBack(store, returned, { 0: 2000 }));
  const sale = await soldBefore({ customerId });
  for (const device of devices.all) device.isOnline = false;
  for (const [index, way] of ways.entries())
    expect(await devices.on(devices.all[index] as Device, (store) => undo[way](store, sale))).not.toBeNull();
  await devices.meet();
  for (const { store } of devices.all) {
    const { database, call } = store;
    expect(stockOf(database)).toEqual({ milli: 10_000, cost: 30_000 });
    expect(accountBalance(database, accountForPaymentMethod(database, 'CASH'))).toBe(0);
    expect(await call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 0 });
    expect(loyaltyPointsBalance(database, customerId)).toBe(0);
    expect(customerCreditBalance(database, customerId)).toBe(0);
  }
});

/** A phone's connection breaks after so many rows of others. */
async function hearOnly(device: Device, rows: number): Promise<void> {
  const { server } = device.store;
  const { answer } = server;
  let pages = 0;
  server.answer = async (url, request) => {
    if (url.includes('/pull') && ++pages > 1) throw new Error('no connection');
    return answer(url.replace(/limit=\d+/, `limit=${rows}`), request);
  };
  await devices.sync(device);
  server.answer = answer;
}

test('a void gives everything back, wherever the line broke while the sale was on its way', async () => {
  const { store } = ani;
  writeSetting(store.database, 'loyalty', { enabled: true, earnPerRupiah: 1000 });
  const plugs = addGoods(store, { name: 'Busi', sellPrice: 20_000, initialStockMilli: 10_000 });
  const customerId = (await devices.on(ani, () => addCustomer(store, 'Tono'))) as string;
  const topUp = { customerId, amount: 30_000, kind: 'TOPUP', refType: 'topup', note: '' } as const;
  await devices.on(ani, ({ context }) => addCustomerCredit(context, topUp));
  const valid = { valid_from: '', expires_at: '2999-01-01T00:00:00.000Z', created_at: '', updated_at: '' };
  const voucher = { id: 'v', code: 'HEMAT', source: 'REWARD', kind: 'AMOUNT', value: 10_000, ...valid };
  insertRow(store.database, 'loyalty_vouchers', voucher);
  await devices.meet();

  const standing = ({ store: { database } }: Device) => ({
    stock: database.selectAll('SELECT variant_id, on_hand_milli FROM stock_levels ORDER BY variant_id'),
    cash: accountBalance(database, accountForPaymentMethod(database, 'CASH')),
    balance: customerCreditBalance(database, customerId),
    points: loyaltyPointsBalance(database, customerId),
    voucher: database.selectOne('SELECT status FROM loyalty_vouchers'),
  });
  const before = standing(ani);
  const goods: [string, number][] = [oil, plugs].map((id) => [id, 1000]);
  let voided = 0;
  for (let rows = 1; rows < 30; rows++) {
    const payments = [
      { method: 'STORE_CREDIT', amount: 30_000 },
      { method: 'CASH', amount: 30_000 },
    ] as const;
    const sale = await devices.on(ani, () => sell(store, goods, { customerId, couponCode: 'HEMAT', payments }));
    expect(standing(ani)).not.toEqual(before);
    await devices.sync(ani);
    await hearOnly(budi, rows);
    budi.isOnline = false;
    const isVoided = (await devices.on(budi, (phone) => undo.void(phone, sale as TestSale).then(() => true))) ?? false;
    budi.isOnline = true;
    if (isVoided) voided++;
    else await devices.on(ani, (phone) => undo.void(phone, sale as TestSale));
    for (const device of [budi, ani, budi, ani]) await devices.sync(device);
    expect(devices.all.map(standing), `after ${rows} rows`).toEqual([before, before]);
  }
  expect(voided).toBeGreaterThan(10);
});

test('what a customer paid of a debt whose sale was voided meanwhile is theirs', async () => {
  const customerId = (await devices.on(ani, (store) => addCustomer(store, 'Tono'))) as string;
  const { saleId } = await soldBefore({ customerId, payments: [] });
  const { id } = ani.store.database.selectOne('SELECT id FROM receivables') as { id: string };
  budi.isOnline = false;
  await devices.on(ani, ({ call }) => call.sales.voidSale(saleId, 'Salah'));
  await devices.on(budi, async (store) => {
    // The second debt is of no sale, and has been paid.
    for (const receivableId of [id, addReceivable(store, customerId)]) {
      await store.call.receivables.payReceivable({ receivableId, amount: 40_000, method: 'CASH', note: '' });
    }
  });
  await devices.meet();
  const balances = devices.all.map(({ store }) => customerCreditBalance(store.database, customerId));
  expect(balances).toEqual([40_000, 40_000]);
});

test('goods are in one place, whatever phones make of their transfer', async () => {
  const branch = (await devices.on(ani, (store) => addOutlet(store, 'Bekasi'))) as string;
  const draft = (qtyMilli: number) =>
    devices.on(ani, async ({ call }) => {
      const lines = [{ variantId: oil, qtyMilli }];
      return (await call.inventory.createStockTransfer({ toId: branch, note: '', lines })).id;
    }) as Promise<string>;
  const [arriving, unwanted] = [await draft(3000), await draft(2000)];
  await devices.on(ani, ({ call }) => call.inventory.sendStockTransfer(arriving));
  await devices.meet();

  budi.isOnline = false;
  await devices.on(budi, async ({ call, database }) => {
    await call.inventory.sendStockTransfer(unwanted);
    manageOutlet(database, branch);
    await call.inventory.receiveStockTransfer(arriving, new Map(), 'NOTE');
    clearManagedOutlet(database);
  });
  for (const id of [arriving, unwanted]) {
    expect(await devices.on(ani, ({ call }) => call.inventory.cancelStockTransfer(id))).not.toBeNull();
  }
  await devices.meet();
  const transfers = [{ status: 'RECEIVED' }, { status: 'SENT' }];
  expect(both('SELECT status FROM stock_transfers ORDER BY number')).toEqual([transfers, transfers]);
  const stock = [{ milli: 3000 }, { milli: 5000 }];
  expect(both('SELECT on_hand_milli AS milli FROM stock_levels ORDER BY milli')).toEqual([stock, stock]);
});

test('a transfer that two phones accept pays a debt once', async () => {
  const proof = await devices.on(ani, (store) => {
    const customerId = addCustomer(store, 'Tono');
    addReceivable(store, customerId);
    return addLinkRequest(store, addDebtContact(store, { customer_id: customerId }), 'PROOF', { amount: 30_000 });
  });
  await devices.meet();
  for (const device of devices.all) {
    expect(await devices.on(device, ({ call }) => call.receivables.decideTransferProof(proof as string, true))).toBe(
      70_000,
    );
  }
  await devices.meet();
  for (const { database } of devices.all.map(({ store }) => store)) {
    expect(database.selectOne('SELECT paid_amount AS paid FROM receivables')).toEqual({ paid: 30_000 });
    expect(accountBalance(database, 'utang-bank')).toBe(30_000);
  }
});

test('a shift that is closed on two phones books what is missing once', async () => {
  await devices.on(ani, ({ call }) => call.cash.changeCashMode('SHIFT'));
  const shift = await devices.on(ani, ({ call }) => call.cash.openShift(100_000));
  await devices.meet();
  await devices.on(ani, ({ call }) => call.cash.closeOwnShift(90_000, ''));
  await devices.on(budi, ({ call }) => call.cash.closeShiftByOwner(shift?.id as string, 90_000, ''));
  await devices.meet();
  for (const { database } of devices.all.map(({ store }) => store)) {
    expect(accountBalance(database, accountForPaymentMethod(database, 'CASH'))).toBe(90_000);
  }
});

test('each day has its drawer with all its cash, though a phone’s clock once stood a year ahead', async () => {
  const tono = (await devices.on(ani, (store) => addCustomer(store, 'Tono'))) as string;
  const receivableId = (await devices.on(ani, (store) => addReceivable(store, tono, { amount: 5000 }))) as string;
  await devices.meet();
  const payment = { receivableId, amount: 5000, method: 'CASH', note: '' };
  budi.aheadMs = 365 * 86_400_000;
  await devices.on(budi, (store) => takePayment(store, { CASH: 10_000 }));
  await devices.on(budi, ({ call }) => call.receivables.payReceivable(payment));
  await devices.sync(budi);
  budi.aheadMs = 0;
  // Somebody sells before hearing of that.
  await devices.on(ani, (store) => takePayment(store, { CASH: 20_000 }));
  await devices.meet();

  const days: unknown[] = [];
  for (let cash = 36_000; cash < 41_000; cash += 1000) {
    // In the end it stands a month behind.
    if (cash === 40_000) budi.aheadMs = -30 * 86_400_000;
    await devices.on(budi, (store) => takePayment(store, { CASH: 1000 }));
    await devices.meet();
    expect(await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(cash, ''))).toMatchObject({ kind: 'PAS' });
    await devices.meet();
    for (const { store } of devices.all) {
      const { current, cashInDrawer } = await store.call.cash.loadDrawerToday();
      expect(cashInDrawer).toBe(cash);
      days.push(current?.drawerDay);
    }
    devices.time += 86_400_000;
  }
  expect(days).toEqual([2, 2, 3, 3, 4, 4, 5, 5, 6, 6].map((day) => `2026-03-0${day}`));
});

test('a slow clock doesn’t make a change older than what it changes', async () => {
  await devices.on(ani, ({ call }) => call.cash.recordDrawerCash('IN', 100_000, 'Modal'));
  const expense = {
    id: 'water-2026',
    category: 'Air',
    amount: 20_000,
    accountId: null,
    payee: '',
    note: '',
    isPrive: false,
  };
  await devices.on(ani, ({ call }) => call.finance.recordExpense({ ...expense, at: nowIso() }));
  await devices.sync(ani);
  await devices.sync(budi);
  await devices.on(budi, ({ call }) => call.finance.voidExpense(expense.id, 'Salah catat'));
  await devices.meet();
  const [here, there] = both('SELECT voided_at IS NOT NULL AS isVoided FROM expenses');
  expect([here, there]).toEqual([[{ isVoided: true }], [{ isVoided: true }]]);
});

test('a sale doesn’t undo the price that another phone has set', async () => {
  await devices.on(budi, (store) =>
    updateWhere(store.database, 'item_variants', { sell_price: 60_000, updated_at: nowIso() }, 'id = ?', [oil]),
  );
  await devices.on(ani, ({ call }) =>
    call.catalog.postStockAdjustment({
      variantId: oil,
      qtyMilli: 1000,
      type: 'ADJUST',
      unitCost: 90_000,
      reason: 'Tambah',
    }),
  );
  await devices.on(ani, (store) => sell(store, [[oil, 1000]]));
  await devices.meet();
  expect(both('SELECT sell_price FROM item_variants').map(([row]) => row)).toEqual([
    { sell_price: 60_000 },
    { sell_price: 60_000 },
  ]);
});

test('who was switched off stays so, though a phone that hasn’t heard lets that person in', async () => {
  const cici = (await devices.on(ani, (store) => addStaff(store, 'Cici', 'CASHIER'))) as string;
  await devices.meet();
  await devices.on(ani, ({ database }) =>
    updateWhere(database, 'users', { active: false, updated_at: nowIso() }, 'id = ?', [cici]),
  );
  devices.time += 3_600_000;
  await devices.on(budi, ({ call }) => call.staff.signIn('cici', testPin));
  expect(budi.store.services.session?.userId).toBe(cici);
  await devices.meet();
  expect(budi.store.services.session).toBeNull();
  expect(both(`SELECT active FROM users WHERE id = '${cici}'`)).toEqual([[{ active: 0 }], [{ active: 0 }]]);
});

test('two people with the same username both stay', async () => {
  const ids = [ani, budi].map((device) => devices.on(device, (store) => addStaff(store, 'Dodi', 'CASHIER')));
  const [first = '', second = ''] = (await Promise.all(ids)).map(String).sort();
  await devices.meet();
  const names = [
    { id: first, username: 'dodi' },
    { id: second, username: `dodi-x${second.slice(-4)}` },
  ];
  expect(both("SELECT id, username FROM users WHERE name = 'Dodi' ORDER BY id")).toEqual([names, names]);
});

test('goods cost the same on every phone, in whatever order their movements arrive', async () => {
  const buy = (device: Device, unitCost: number) =>
    devices.on(device, ({ call }) =>
      call.catalog.postStockAdjustment({
        variantId: oil,
        qtyMilli: 10_000,
        type: 'ADJUST',
        unitCost,
        reason: 'Tambah',
      }),
    );
  await buy(budi, 60_000);
  await devices.on(ani, (store) => sell(store, [[oil, 8000]]));
  await buy(ani, 90_000);
  await devices.meet();
  const late = await devices.join();
  const costs = [ani, budi, late].map(({ store }) => stockOf(store.database));
  expect(costs).toEqual([costs[0], costs[0], costs[0]]);
  expect(costs[0]).toMatchObject({ milli: 22_000 });
});

test('goods that nobody has taken in yet cost the same on every phone, whoever sold them first', async () => {
  const relay = (await devices.on(ani, (store) => addGoods(store, { name: 'Relay', sellPrice: 20_000 }))) as string;
  await devices.meet();
  await devices.on(ani, (store) => sell(store, [[relay, 1000]]));
  await devices.on(budi, ({ database }) =>
    updateWhere(database, 'item_variants', { cost_price: 5000 }, 'id = ?', [relay]),
  );
  await devices.on(budi, (store) => sell(store, [[relay, 1000]]));
  await devices.meet();
  const costs = both(`SELECT avg_cost FROM stock_levels WHERE variant_id = '${relay}'`);
  expect(costs).toEqual([[{ avg_cost: 5000 }], [{ avg_cost: 5000 }]]);
});

test('sales go on after a backup was restored, and without the sync', async () => {
  const sellOne = (device: Device) => devices.on(device, (store) => sell(store, [[oil, 1000]]));
  const restore = devices.backUp(ani);
  await sellOne(ani);
  await devices.sync(ani);
  restore();
  await devices.sync(ani);
  expect(await sellOne(ani)).toMatchObject({ number: expect.stringMatching(/-0002$/) });

  await devices.meet();
  // The first phone made such numbers before it shared the store.
  budi.store.database.execute("UPDATE sales SET number = replace(number, '-H1-', '-')");
  await devices.on(budi, ({ call }) => call.sync.disableSync());
  expect(await sellOne(budi)).toMatchObject({ number: expect.stringMatching(/^INV-\d+-0003$/) });
});

/** An order that both know, and of whose payment and pickup only the first has heard. */
async function pickedUp() {
  const { saleId } = await soldBefore();
  const orderId = (await devices.on(ani, (store) => addOrder(store))) as string;
  await devices.meet();
  const pickUp = { status: 'PICKED_UP', sale_id: saleId, picked_up_at: nowIso(), updated_at: nowIso() };
  await devices.on(ani, ({ database }) => updateWhere(database, 'service_orders', pickUp, 'id = ?', [orderId]));
  return { saleId, orderId };
}

test('an order that is paid stays so, though a phone that hasn’t heard goes on working at it', async () => {
  const { saleId, orderId } = await pickedUp();
  devices.time += 3_600_000;
  await devices.on(budi, ({ call }) => call.workshop.changeWorkshopDetails(orderId, { complaint: 'Rem bunyi' }));
  await devices.meet();
  const order = 'SELECT status, sale_id AS saleId FROM service_orders';
  expect(both(order)).toEqual([[{ status: 'PICKED_UP', saleId }], [{ status: 'PICKED_UP', saleId }]]);

  await devices.on(ani, ({ call }) => call.sales.voidSale(saleId, 'Salah bayar'));
  await devices.meet();
  expect(both(order)).toEqual([[{ status: 'READY', saleId: null }], [{ status: 'READY', saleId: null }]]);
});

test('an order that was cancelled after its payment was voided stays so for who hears of both at once', async () => {
  const { saleId, orderId } = await pickedUp();
  await devices.meet();
  const cancellation = { reason: 'Tidak jadi', refundMethod: 'CASH', approval: null };
  await devices.on(ani, ({ call }) => call.sales.voidSale(saleId, 'Salah bayar'));
  await devices.on(ani, ({ call }) => call.workshop.cancelWorkshopOrder(orderId, cancellation));
  await devices.meet();
  const cancelled = [{ status: 'CANCELLED', sale_id: null }];
  expect(both('SELECT status, sale_id FROM service_orders')).toEqual([cancelled, cancelled]);
});

test('a voided sale stays so, though the phone that knew of it went back to a backup', async () => {
  const { saleId } = await soldBefore();
  const restore = devices.backUp(ani);
  await devices.on(ani, ({ call }) => call.sales.voidSale(saleId, 'Salah'));
  await devices.sync(ani);
  const later = { note: 'Diantar', updated_at: nowIso() };
  await devices.on(budi, ({ database }) => updateWhere(database, 'sales', later, 'id = ?', [saleId]));
  await devices.sync(budi);
  restore();
  await devices.meet();
  expect(both('SELECT status FROM sales')).toEqual([[{ status: 'VOIDED' }], [{ status: 'VOIDED' }]]);
});

test('money that somebody has found stays found, though a phone that hasn’t heard sends its whole store', async () => {
  const transfer = { method: 'TRANSFER', amount: 100_000, verificationStatus: 'PENDING' } as const;
  await soldBefore({ payments: [transfer] });
  const payment = ani.store.database.selectOne<{ id: string }>('SELECT id FROM payments');
  await devices.on(ani, ({ call }) => call.sales.markPaymentReceived(String(payment?.id)));
  await devices.sync(ani);
  await devices.on(budi, ({ call }) => call.sync.disableSync());
  await devices.on(budi, ({ call }) => call.sync.enableSync('H2'));
  await devices.meet();
  const found = [{ verification_status: 'VERIFIED' }];
  expect(both('SELECT verification_status FROM payments')).toEqual([found, found]);
});

test('an order that phones hand over without a connection is paid once, whoever hears of whom first', async () => {
  const order = addOrder(ani.store, { status: 'READY' });
  addOrderLine(ani.store, order, { variant_id: oil });
  await devices.meet();
  const handOver = async (device: Device) => {
    device.isOnline = false;
    await devices.on(device, ({ call }) => call.serviceOrders.pickUpOrder(order, pickup(50_000)));
    device.isOnline = true;
  };
  const expectPaidOnce = async () => {
    await devices.meet();
    for (const { store } of devices.all) {
      const { database } = store;
      expect(accountBalance(database, accountForPaymentMethod(database, 'CASH'))).toBe(50_000);
      expect(stockOf(database)).toMatchObject({ milli: 9000 });
      expect(database.selectAll("SELECT count(*) AS paid FROM sales WHERE status = 'COMPLETED'")).toEqual([
        { paid: 1 },
      ]);
      expect(database.selectAll('SELECT status FROM service_orders')).toEqual([{ status: 'PICKED_UP' }]);
    }
  };
  // By the clock of one of them a year ago.
  ani.aheadMs = -365 * 86_400_000;
  await handOver(ani);
  ani.aheadMs = 0;
  await handOver(budi);
  await expectPaidOnce();

  const paid = ani.store.database.selectOne<{ id: string }>("SELECT id FROM sales WHERE status = 'COMPLETED'");
  await devices.on(ani, ({ call }) => call.sales.voidSale(String(paid?.id), 'Salah bayar'));
  const cici = await devices.join(-6 * 60_000);
  await devices.meet();
  await handOver(ani);
  await handOver(budi);
  await devices.sync(ani);
  // She does so while her phone waits for the payment that he has taken.
  devices.disturb = () => {
    devices.disturb = () => undefined;
    return handOver(cici);
  };
  for (const device of [cici, budi, cici]) await devices.sync(device);
  await expectPaidOnce();
});

test('who took money that doesn’t count hears of it for two days, and so does the owner', async () => {
  const [kiki, dewi] = ['Kiki', 'Dewi'].map((name) => addStaff(ani.store, name, 'CASHIER')) as [string, string];
  const order = addOrder(ani.store, { number: 'WO-7', status: 'READY' });
  addOrderLine(ani.store, order, { variant_id: oil });
  await devices.meet();
  const owner = ani.store.context.session.userId;
  const handOver = async (device: Device, userId: string, method: 'CASH' | 'QRIS_STATIC') => {
    device.isOnline = false;
    workAs(device.store, userId);
    const request = pickup(0, { payments: [{ method, amount: 50_000 }] });
    await devices.on(device, ({ call }) => call.serviceOrders.pickUpOrder(order, request));
    device.isOnline = true;
  };
  await handOver(budi, kiki, 'QRIS_STATIC');
  devices.time += 60 * 60_000;
  await handOver(ani, dewi, 'CASH');
  await devices.meet();
  const heardBy = (userId: string) =>
    devices.on(budi, async (store) => {
      workAs(store, userId);
      return (await store.call.workshop.loadWorkshopHome()).paidTwice;
    });
  const told = [{ orderNumber: 'WO-7', kept: { methods: ['CASH'] }, voided: { methods: ['QRIS_STATIC'] } }];
  for (const userId of [kiki, owner]) expect(await heardBy(userId)).toMatchObject(told);
  expect(await heardBy(dewi)).toEqual([]);
  devices.time += 2 * 86_400_000;
  expect(await heardBy(owner)).toEqual([]);
});

test('what somebody counts stays on the list, though their phone is a day behind the one that began it', async () => {
  budi.aheadMs = -86_400_000;
  const { id } = (await devices.on(ani, ({ call }) =>
    call.inventory.createStockOpname({ scope: 'ALL', categoryId: null, variantIds: [], note: '' }),
  )) as { id: string };
  await devices.meet();
  await devices.on(budi, ({ call, database }) => {
    const { lineId } = database.selectOne('SELECT id AS lineId FROM stock_opname_items') as { lineId: string };
    return call.inventory.saveOpnameCounts(id, [{ lineId, countedMilli: 8000 }]);
  });
  await devices.meet();
  const counted = [{ counted_qty_milli: 8000 }];
  expect(both('SELECT counted_qty_milli FROM stock_opname_items')).toEqual([counted, counted]);
});
