import { beforeEach, expect, test } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addOrderLine } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, storedData } from '../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { serviceOrderLines } from './order-records.ts';
import { noWarranty } from './returned-lines.ts';

let store: TestStore;
let oil: string;
beforeEach(() => {
  store = openWorkshop();
  oil = addGoods(store, { sellPrice: 50_000 });
});

/** An order that was paid by one sale, and picked up with what was added to it by another. */
async function addPaidOrder() {
  const pickup = await sell(store, [[oil, 1_000]]);
  const payment = await sell(store, [[oil, 1_000]]);
  insertRow(store.database, 'service_orders', {
    id: 'order',
    number: 'WO-1',
    kind: 'WORKSHOP',
    customer_id: addCustomer(store, 'Budi'),
    status: 'PICKED_UP',
    received_at: '',
    picked_up_at: '2026-05-09',
    sale_id: pickup.saleId,
    prepaid_sale_id: payment.saleId,
    paid_full_at: '2026-05-08',
    created_at: '',
    updated_at: '',
  });
  return { pickup, payment };
}

const order = () =>
  store.database.selectOne('SELECT status, sale_id, picked_up_at, prepaid_sale_id, paid_full_at FROM service_orders');
const notes = () => store.database.selectAll('SELECT status, note FROM service_order_events ORDER BY rowid');
const ready = { status: 'READY', sale_id: null, picked_up_at: null, prepaid_sale_id: null, paid_full_at: null };

test('an order paid in two steps is reopened in two, the last one first', async () => {
  const { pickup, payment } = await addPaidOrder();
  addOrderLine(store, 'order', { warranty_until_date: '2026-05-16', warranty_until_km: 500 });
  const before = storedData(store);
  await expect(store.call.sales.voidSale(payment.saleId, 'Salah input')).rejects.toMatchObject({
    code: 'INVALID',
    message: `Batalkan (void) dulu transaksi pengambilan ${pickup.number} order WO-1, baru pembayaran lunasnya`,
  });
  expect(storedData(store)).toEqual(before);

  for (const { saleId } of [pickup, payment]) {
    expect(await store.call.sales.loadVoidDialog(saleId)).toMatchObject({ orderNumber: 'WO-1' });
  }
  await store.call.sales.voidSale(pickup.saleId, 'Salah input');
  expect(order()).toEqual({ ...ready, prepaid_sale_id: payment.saleId, paid_full_at: '2026-05-08' });
  expect(serviceOrderLines(store.database, 'order')).toMatchObject([noWarranty]);
  await store.call.sales.voidSale(payment.saleId, 'Salah input');
  expect(order()).toEqual(ready);
  expect(notes()).toEqual([
    { status: 'READY', note: 'Penjualan di-void — order kembali ke Siap Diambil' },
    { status: null, note: 'Pembayaran lunas di-void — order belum dibayar' },
  ]);
});

test('an order that was paid beforehand and picked up without a sale of its own is reopened at once', async () => {
  const { payment } = await addPaidOrder();
  store.database.execute('UPDATE service_orders SET sale_id = NULL');
  await store.call.sales.voidSale(payment.saleId, 'Salah input');
  expect(order()).toEqual(ready);
  expect(notes()).toEqual([
    { status: 'READY', note: 'Pembayaran lunas di-void — order belum dibayar dan kembali ke Siap Diambil' },
  ]);
});
