import { beforeEach, expect, test } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods } from '../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addTables } from '../testing/test-tables.ts';
import { addCartLine, type Cart, emptyCart } from './cart.ts';
import { type CartDocument, cartFromDocument, documentFromCart } from './cart-document.ts';

let store: TestStore;
let cart: Cart;
beforeEach(() => {
  store = openWorkshop();
  addTables(store, 'held_sales');
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000, initialStockMilli: 9000 });
  cart = {
    ...addCartLine(emptyCart, { variantId: oil, uomId: null }, 2000),
    discount: { type: 'PERCENT', value: 1000 },
    customerId: addCustomer(store, 'Budi'),
    couponText: ' hemat ',
  };
});

const hold = (document: CartDocument, label = '', heldSaleId: string | null = null) =>
  store.call.pos.holdSale(document, heldSaleId, label);

const addHeldSale = (id: string, change: RowChange<'held_sales'> = {}) =>
  insertRow(store.database, 'held_sales', {
    id,
    user_id: 'u',
    cart_json: '{}',
    created_at: id,
    updated_at: id,
    ...change,
  });

test('a cart is put aside, taken up, put aside again and sold, and is one row all the time', async () => {
  const { call, database } = store;
  const fees = [{ kind: 'SHIPPING' as const, amount: 20_000, note: null }];
  const id = await hold(documentFromCart({ ...cart, fees }), ' Ibu baju merah ');
  expect(await call.pos.listHeldSales('  baju ')).toMatchObject([
    { id, label: 'Ibu baju merah', customer_name: 'Budi', user_name: 'Ani', lineCount: 1, estimated_total: 90_000 },
  ]);

  const { heldSale, document } = await call.pos.restoreHeldSale(id);
  expect(heldSale).toMatchObject({ id, label: 'Ibu baju merah', status: 'OPEN' });
  const restored = { ...cartFromDocument(document), heldSale };
  expect(restored).toEqual({ ...cart, couponText: 'hemat', heldSale });

  expect(await hold(documentFromCart({ ...restored, discount: null }), '', id)).toBe(id);
  expect(await call.pos.listHeldSales()).toMatchObject([{ id, label: null, estimated_total: 100_000 }]);
  expect(await call.pos.countHeldSales()).toBe(1);

  const payment = { payments: [{ method: 'CASH' as const, amount: 90_000 }], idempotencyKey: 'sale-1' };
  await call.pos.sellCart(restored, { ...payment, allowPayLater: false, supervisorCredentials: null });
  expect(await call.pos.countHeldSales()).toBe(0);
  await expect(hold(documentFromCart(cart), '', id)).rejects.toThrow('Transaksi tertahan tidak bisa diubah');
  await expect(call.pos.deleteHeldSale(id)).rejects.toThrow('Transaksi tertahan sudah selesai');
  expect(database.selectAll("SELECT action FROM audit_logs WHERE entity = 'held_sales'")).toEqual([
    { action: 'CREATE' },
  ]);
});

test('a cart that has no price any more can still be put aside, and deleted', async () => {
  const { call } = store;
  const [line] = documentFromCart(cart).lines;
  const lines = [{ ...line, variantId: 'gone' }] as CartDocument['lines'];
  const id = await hold({ ...documentFromCart(cart), lines, customerName: 'Budi' }, '  ');
  expect(await call.pos.listHeldSales()).toMatchObject([{ label: 'Budi', estimated_total: 0 }]);
  await call.pos.deleteHeldSale(id);
  expect(await call.pos.listHeldSales()).toEqual([]);
  await expect(call.pos.restoreHeldSale(id)).rejects.toThrow('Data tidak ditemukan');
});

test('a cart that nobody could go on with is refused', async () => {
  const document = documentFromCart(cart);
  const [line] = document.lines as [CartDocument['lines'][number]];
  const refusals: [CartDocument, string, string][] = [
    [{ ...document, lines: [] }, 'x'.repeat(81), 'label: Too big: expected string to have <=80 characters'],
    [{ ...document, lines: [] }, '', 'cart.lines: Keranjang masih kosong'],
    [{ ...document, lines: [line, { ...line, qtyMilli: 0 }] }, '', 'cart.lines.1.qtyMilli: Jumlah barang harus'],
    [{ ...document, note: 'x'.repeat(501) }, '', 'cart.note: Too big: expected string to have <=500 characters'],
  ];
  for (const [refused, label, message] of refusals) await expect(hold(refused, label)).rejects.toThrow(message);
  expect(await hold(document, ` ${'x'.repeat(80)} `)).toBeTruthy();
  expect(await store.call.pos.countHeldSales()).toBe(1);
});

test('the list shows the newest open carts, and never the orders that share their table', async () => {
  const { call } = store;
  const names = ['Oli', '', 'Busi', 'Aki', 'Ban', 'Lampu'];
  const cart_json = JSON.stringify({ lines: [{}, ...names.map((name) => ({ name }))] });
  addHeldSale('2026-01-02', { cart_json });
  addHeldSale('2026-01-03', { cart_json: 'broken' });
  addHeldSale('2026-01-04', { kind: 'ORDER' });
  addHeldSale('2026-01-05', { status: 'COMPLETED' });
  expect(await call.pos.listHeldSales(' ')).toMatchObject([
    { id: '2026-01-03', lineCount: 0, itemNames: [] },
    { id: '2026-01-02', lineCount: 7, itemNames: ['Oli', 'Busi', 'Aki', 'Ban'], user_name: null },
  ]);
  await expect(call.pos.deleteHeldSale('2026-01-04')).rejects.toThrow('Pesanan tidak dihapus; batalkan pesanan');
  for (let day = 100; day < 400; day++) addHeldSale(`2026-02-${day}`);
  expect(await call.pos.countHeldSales()).toBe(300);
  expect((await call.pos.listHeldSales()).map(({ id }) => id)).not.toContain('2026-01-03');
});

test('a build without the table has no number of waiting carts', async () => {
  expect(await openWorkshop().call.pos.countHeldSales()).toBeNull();
});
