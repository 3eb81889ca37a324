import { beforeEach, expect, test, vi } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { updateWhere } from '../core/database/rows.ts';
import { writeSetting } from '../core/settings.ts';
import { addCustomerCredit, customerCreditBalance } from '../customers/store-credit.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { intake } from '../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { expectRefusals, sell, takeBack } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';
import type { OrderCancellation } from './cancel-order.ts';

let store: TestStore;
let customer: string;
beforeEach(() => {
  store = openWorkshop();
  customer = addCustomer(store, 'Siti');
});

/** An order with a deposit, of which the customer's balance holds so much. */
function orderWithDeposit(deposit_amount: number, balance = deposit_amount): string {
  if (balance > 0) {
    const what = {
      customerId: customer,
      amount: balance,
      kind: 'TOPUP',
      refType: 'service_order',
      note: 'DP',
    } as const;
    addCustomerCredit(store.context, what);
  }
  return addOrder(store, { customer_id: customer, deposit_amount });
}
const cancel = (order: string, change: Partial<OrderCancellation> = {}) =>
  store.call.workshop.cancelWorkshopOrder(order, { reason: 'Batal', refundMethod: null, approval: null, ...change });
const lastNote = () =>
  store.database.selectOne<{ note: string }>('SELECT note FROM service_order_events ORDER BY rowid DESC')?.note;
const drawerCash = async () => (await store.call.cash.loadDrawerToday()).cashInDrawer;
const moneyOn = (method: string) => accountBalance(store.database, accountForPaymentMethod(store.database, method));

test('a deposit goes back the way the customer wants it, as far as it is still there', async () => {
  await store.call.cash.recordDrawerCash('IN', 500_000, 'Modal');
  expect(await cancel(orderWithDeposit(100_000, 60_000), { refundMethod: 'CASH' })).toBe(60_000);
  expect(lastNote()).toBe('Dibatalkan: Batal — DP Rp 60.000 dikembalikan');
  expect([await drawerCash(), moneyOn('CASH')]).toEqual([440_000, 440_000]);
  expect(await cancel(orderWithDeposit(50_000), { refundMethod: 'TRANSFER' })).toBe(50_000);
  expect([await drawerCash(), moneyOn('TRANSFER')]).toEqual([440_000, -50_000]);
  expect(customerCreditBalance(store.database, customer)).toBe(0);

  expect(await cancel(orderWithDeposit(10_000, 0), { refundMethod: 'CASH' })).toBe(0);
  expect(lastNote()).toBe('Dibatalkan: Batal — DP tetap sebagai saldo pelanggan');
  expect(await cancel(orderWithDeposit(20_000))).toBe(0);
  expect(customerCreditBalance(store.database, customer)).toBe(20_000);
  await cancel(orderWithDeposit(0));
  expect(lastNote()).toBe('Dibatalkan: Batal');
  // A balance without a name would be the next stranger's.
  await expect(cancel(addOrder(store, { deposit_amount: 10_000 }))).rejects.toThrow('Pilih metode pengembalian DP');
});

test('a deposit that a colleague has just taken is decided about, too', async () => {
  const order = orderWithDeposit(20_000);
  await expect(cancel(order, { deposit: 0 })).rejects.toThrow('DP order ini baru saja berubah menjadi Rp20.000');
  expect(await cancel(order, { deposit: 20_000, refundMethod: 'TRANSFER' })).toBe(20_000);
});

test('who cancels needs a reason, the right to it, and for cash an open shift', async () => {
  writeSetting(store.database, 'cash', { mode: 'SHIFT' });
  const order = orderWithDeposit(10_000);
  addStaff(store, 'Sri', 'SUPERVISOR');
  const cashier = addStaff(store, 'Kiki', 'CASHIER');
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  const change: Partial<OrderCancellation> = { reason: ' ab ', refundMethod: 'CASH' };
  const alone = 'Membatalkan order memerlukan hak "Melakukan transaksi kasir" (peran Mekanik tidak memegang uang)';
  await expectRefusals(store, () => cancel(order, change), [
    ['INVALID', 'Alasan pembatalan 3–300 karakter', () => Object.assign(change, { reason: 'x'.repeat(300) })],
    ['FORBIDDEN', alone, () => workAs(store, cashier)],
    [
      'APPROVAL_REQUIRED',
      'Tindakan ini memerlukan otorisasi supervisor',
      () => Object.assign(change, { approval: { username: 'sri', pin: testPin } }),
    ],
    [
      'SHIFT_REQUIRED',
      'Buka shift terlebih dahulu untuk mengembalikan DP tunai',
      () => Object.assign(change, { refundMethod: 'QRIS_STATIC' }),
    ],
  ]);
  expect(await cancel(order, change)).toBe(10_000);
  await expect(cancel(order, change)).rejects.toThrow('Order sudah dibatalkan');
});

test('a cashier alone lets a vehicle go whose owner has refused the whole estimate, and paid nothing', async () => {
  const refused = (change: Parameters<typeof addOrder>[1] = {}) => {
    const order = addOrder(store, { status: 'ESTIMATE', ...change });
    addLineApproval(store, addOrderLine(store, order), 'DECLINED');
    return order;
  };
  const half = refused();
  addOrderLine(store, half);
  workAs(store, addStaff(store, 'Kiki', 'CASHIER'));
  for (const order of [
    half,
    refused({ status: 'IN_PROGRESS' }),
    refused({ deposit_amount: 10_000 }),
    addOrder(store),
  ]) {
    await expect(cancel(order)).rejects.toMatchObject({ code: 'APPROVAL_REQUIRED' });
  }
  const withFreeCheck = refused();
  addOrderLine(store, withFreeCheck, { unit_price: 0 });
  await cancel(withFreeCheck);
});

test('who may not cancel an order can ask the owner to, once', async () => {
  const { call, database } = store;
  const order = orderWithDeposit(10_000);
  const change = { reason: ' ab ', refundMethod: 'CASH' };
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  const ask = () => call.workshop.requestOrderCancel(order, change);
  await expect(ask()).rejects.toThrow('Alasan pembatalan 3–300 karakter');
  change.reason = 'Pelanggan batal';
  expect(await ask()).toBe('REQUESTED');
  await expect(ask()).rejects.toMatchObject({ code: 'REQUEST_PENDING' });
  const requests = () =>
    database.selectOne('SELECT kind, ref_type, summary, status, payload_json FROM approval_requests');
  expect(requests()).toEqual({
    kind: 'ORDER_CANCEL',
    ref_type: 'service_order',
    summary: `Batal order WO-1 — kembalikan DP Rp 10.000: Pelanggan batal`,
    status: 'PENDING',
    payload_json: JSON.stringify({ id: order, reason: 'Pelanggan batal', refundDeposit: true, refundMethod: 'CASH' }),
  });

  workAs(store, addStaff(store, 'Rini', 'OWNER'));
  await cancel(order);
  expect(requests()).toMatchObject({ status: 'APPROVED' });
  await expect(ask()).rejects.toThrow('Order sudah dibatalkan');
});

test('what was paid is given back before its order can be cancelled', async () => {
  const sale = await sell(store, [[addGoods(store, { sellPrice: 5000, initialStockMilli: 1000 }), 1000]]);
  const order = addOrder(store, { sale_id: sale.saleId });
  const set = (change: Parameters<typeof addOrder>[1]) =>
    updateWhere(store.database, 'service_orders', change ?? {}, 'id = ?', [order]);
  const taken = 'Order yang sudah dibayar / diambil tidak dapat dibatalkan (void penjualannya terlebih dahulu)';
  await expectRefusals(store, () => cancel(order), [
    ['INVALID', taken, () => set({ sale_id: null, status: 'PICKED_UP' })],
    ['INVALID', taken, () => set({ prepaid_sale_id: sale.saleId, status: 'READY' })],
    [
      'INVALID',
      `Order ini sudah dibayar lunas (${sale.number}). Batalkan (void) atau retur transaksinya dulu, lalu batalkan order.`,
      () => takeBack(store, sale, { 0: 1000 }),
    ],
  ]);
  await cancel(order);
});

test('a cancelled visit takes back what it told its vehicle, and nothing that a later one has said', async () => {
  const { call, database } = store;
  const takeIn = async (day: string, odometer: number) => {
    vi.setSystemTime(`2026-${day}T03:00:00Z`);
    return call.workshop.postVehicleIntake(intake({ odometer }));
  };
  const finish = async (id: string, km: number, advice: string) => {
    updateWhere(database, 'service_orders', { status: 'IN_PROGRESS' }, 'id = ?', [id]);
    await call.workshop.saveNextService(id, { date: null, km, advice });
    await call.serviceOrders.changeServiceOrderStatus(id, 'READY');
  };
  const vehicle = () =>
    database.selectOne('SELECT odometer, next_service_km AS km, service_advice AS advice FROM vehicles');

  const january = await takeIn('01-05', 12_000);
  await finish(january, 14_000, 'Ganti ban');
  const wrong = await takeIn('02-05', 45_000);
  await finish(wrong, 47_000, 'Ganti aki');
  expect(vehicle()).toEqual({ odometer: 45_000, km: 47_000, advice: 'Ganti aki' });
  await cancel(wrong);
  expect(vehicle()).toEqual({ odometer: 12_000, km: 14_000, advice: 'Ganti ban' });

  const twice = [await takeIn('03-05', 12_800), await takeIn('03-05', 12_800)] as const;
  await finish(twice[1], 15_000, 'Ganti busi');
  await cancel(twice[0]);
  await cancel(january);
  expect(vehicle()).toEqual({ odometer: 12_800, km: 15_000, advice: 'Ganti busi' });
  await cancel(twice[1]);
  expect(vehicle()).toEqual({ odometer: null, km: null, advice: null });
});

test('what one phone tells a vehicle of an order that another one cancels is taken back once they meet', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const floor = await devices.join();
  const request = intake({ odometer: 12_000 });
  const order = request.id;
  await devices.on(counter, ({ call }) => call.workshop.postVehicleIntake(request));
  await devices.meet();
  await devices.on(floor, ({ call, database }) => {
    updateWhere(database, 'service_orders', { status: 'IN_PROGRESS' }, 'id = ?', [order]);
    return call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  });
  counter.isOnline = false;
  await devices.on(counter, ({ call }) =>
    call.workshop.cancelWorkshopOrder(order, { reason: 'Batal', refundMethod: null, approval: null }),
  );
  counter.isOnline = true;
  await devices.meet();
  const known = devices.all.map(({ store: { database } }) =>
    database.selectOne('SELECT odometer, next_service_date AS date, next_service_km AS km FROM vehicles'),
  );
  expect(known).toEqual([counter, floor].map(() => ({ odometer: null, date: null, km: null })));
});
