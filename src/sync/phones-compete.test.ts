import { beforeEach, expect, test, vi } from 'vitest';
import type { PaymentMethod } from '../cash/payment-methods.ts';
import { insertRow } from '../core/database/rows.ts';
import { writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { loyaltyPointsBalance } from '../customers/loyalty/loyalty-points.ts';
import { addCustomerCredit, customerCreditBalance } from '../customers/store-credit.ts';
import { type Cart, emptyCart } from '../pos/cart.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addOutlet } from '../testing/test-staff.ts';
import type { TestStore } from '../testing/test-store.ts';

let devices: SyncedDevices;
let first: Device;
let second: Device;
let oil: string;
let budi: string;
beforeEach(async () => {
  devices = new SyncedDevices();
  first = await devices.begin();
  const { context } = first.store;
  oil = addGoods(first.store, { name: 'Oli', sellPrice: 50_000, initialStockMilli: 10_000 });
  budi = addCustomer(first.store, 'Budi');
  addCustomerCredit(context, { customerId: budi, amount: 50_000, kind: 'TOPUP', refType: 'topup', note: '' });
  await devices.sync(first);
  second = await devices.join();
});

let attempts = 0;
const sellCart = ({ call }: TestStore, cart: Partial<Cart>, method: PaymentMethod, amount: number) =>
  call.pos.sellCart(
    { ...emptyCart, lines: [{ variantId: oil, uomId: null, qtyMilli: 1000, discount: null }], ...cart },
    {
      payments: [{ method, amount }],
      idempotencyKey: `sale-${++attempts}`,
      allowPayLater: false,
      supervisorCredentials: null,
    },
  );

/** Two people press a button at the same moment, on a phone each. Gives why one of them could not. */
async function race(...works: [(phone: TestStore) => unknown, (phone: TestStore) => unknown]): Promise<unknown> {
  const results = await Promise.allSettled(
    works.map(async (work, index) => work((devices.all[index] as Device).store)),
  );
  await devices.meet();
  const refusals = results.flatMap((result) => (result.status === 'rejected' ? [result.reason] : []));
  expect(refusals).toHaveLength(1);
  return refusals[0];
}

test('a balance is spent once', async () => {
  const spend = (phone: TestStore) => sellCart(phone, { customerId: budi }, 'STORE_CREDIT', 50_000);
  expect(await race(spend, spend)).toMatchObject({
    message: expect.stringMatching(/^Saldo pelanggan (ini sedang dipakai di perangkat H[12]|tidak cukup)/),
  });
  expect(customerCreditBalance(first.store.database, budi)).toBe(0);
});

test('a voucher is used once, and again after its sale was voided, whoever does so', async () => {
  const now = nowIso();
  insertRow(first.store.database, 'loyalty_vouchers', {
    id: 'v',
    code: 'HEMAT',
    customer_id: budi,
    source: 'REWARD',
    kind: 'AMOUNT',
    value: 50_000,
    valid_from: now,
    expires_at: '2999-01-01T00:00:00.000Z',
    created_at: now,
    updated_at: now,
  });
  await devices.meet();
  const use = (phone: TestStore) => sellCart(phone, { couponText: 'hemat' }, 'CASH', 0);
  expect(await race(use, use)).toMatchObject({
    message: expect.stringMatching(/^Voucher HEMAT sudah dipakai di perangkat H[12] \(Ani\)$/),
  });
  for (const [by, isOnline, next] of [
    [first, true, second],
    [first, true, first],
    [second, false, second],
  ] as const) {
    const sale = first.store.database.selectOne<{ id: string }>("SELECT id FROM sales WHERE status = 'COMPLETED'");
    by.isOnline = isOnline;
    await by.store.call.sales.voidSale(String(sale?.id), 'Salah barang');
    await devices.meet();
    await use(next.store);
    await devices.meet();
  }
});

test('a sale is voided or taken back, not both', async () => {
  const sale = await sell(first.store, [[oil, 1000]]);
  await devices.meet();
  await race(
    ({ call }) => call.sales.voidSale(sale.saleId, 'Salah barang'),
    (phone) => takeBack(phone, sale, { 0: 1000 }),
  );
  for (const { store } of devices.all) {
    expect(store.database.selectOne('SELECT on_hand_milli FROM stock_levels')).toEqual({ on_hand_milli: 10_000 });
  }
});

test('an order is picked up or cancelled, not both', async () => {
  const orderId = addOrder(first.store, { status: 'READY', customer_id: budi });
  addOrderLine(first.store, orderId);
  await devices.meet();
  const refusal = await race(
    ({ call }) => call.serviceOrders.pickUpOrder(orderId, pickup(50_000)),
    ({ call }) =>
      call.workshop.cancelWorkshopOrder(orderId, { reason: 'Tidak jadi', refundMethod: 'CASH', approval: null }),
  );
  expect(refusal).toMatchObject({ message: expect.stringMatching(/^Order ini baru saja diambil atau dibatalkan/) });
});

test('an order is closed once, though the other phone has slept since', async () => {
  const orderId = addOrder(first.store, { status: 'READY', customer_id: budi });
  addOrderLine(first.store, orderId);
  await first.store.call.serviceOrders.receiveDownPayment(orderId, { amount: 30_000, method: 'TRANSFER' });
  await devices.meet();
  await first.store.call.serviceOrders.pickUpOrder(orderId, pickup(20_000));
  await devices.sync(first);
  devices.time += 600_000;
  vi.setSystemTime(devices.time);
  const { serviceOrders, workshop } = second.store.call;
  await expect(serviceOrders.pickUpOrder(orderId, pickup(20_000))).rejects.toThrow('saat berstatus Siap Diambil');
  const cancellation = { reason: 'Tidak jadi', refundMethod: 'TRANSFER', approval: null };
  await expect(workshop.cancelWorkshopOrder(orderId, cancellation)).rejects.toThrow('sudah dibayar / diambil');
});

test('a sale counts once when the answer to its sending was lost, and so do its points', async () => {
  writeSetting(first.store.database, 'loyalty', { enabled: true });
  await sell(first.store, [[oil, 1000]], { customerId: budi });
  const points = loyaltyPointsBalance(first.store.database, budi);
  expect(points).toBeGreaterThan(0);
  let requests = 0;
  devices.disturb = () => {
    // Before each request and after it.
    if (++requests % 2 === 0) throw new Error('answer lost');
  };
  await devices.sync(first);
  await devices.meet();
  await devices.join();
  for (const { store } of devices.all) {
    expect(store.database.selectAll('SELECT id FROM sales')).toHaveLength(1);
    expect(loyaltyPointsBalance(store.database, budi)).toBe(points);
  }
});

test('goods on their way are taken back only by who knows that they have not arrived', async () => {
  const { inventory } = first.store.call;
  const branch = addOutlet(first.store, 'Depok');
  const { id } = await inventory.createStockTransfer({
    toId: branch,
    lines: [{ variantId: oil, qtyMilli: 4000 }],
    note: '',
  });
  await inventory.sendStockTransfer(id);
  await devices.meet();
  const { session } = second.store.services;
  await second.store.call.store.moveDeviceOutlet(branch);
  second.store.services.session = session;
  await second.store.call.inventory.receiveStockTransfer(id, new Map(), 'NOTE');
  await devices.sync(second);

  first.isOnline = false;
  await expect(inventory.cancelStockTransfer(id)).rejects.toMatchObject({ code: 'TRANSFER_OFFLINE' });
  first.isOnline = true;
  await expect(inventory.cancelStockTransfer(id)).rejects.toThrow('Hanya transfer draf');
});
