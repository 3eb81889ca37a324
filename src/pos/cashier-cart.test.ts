import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { writeSetting } from '../core/settings.ts';
import { createLoyaltyVoucher } from '../customers/loyalty/loyalty-vouchers.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';
import { addCartLine, type Cart, changeLine, emptyCart } from './cart.ts';
import { cartQuoteRequest } from './cart-quote.ts';

let store: TestStore;
let oil: string;
let box: string;
let cart: Cart;
beforeEach(async () => {
  store = openWorkshop();
  const units = [{ id: null, unitId: unitId(store, 'box'), factorMilli: 12_000, barcode: 'BOX-1', sellPrice: 500_000 }];
  oil = addGoods(store, { name: 'Oli', sellPrice: 50_000, initialStockMilli: 10_000, barcode: '899', units });
  const found = await store.call.pos.findScannedCode('BOX-1');
  box = found && 'goods' in found ? String(found.goods.unit?.id) : '';
  cart = addCartLine(emptyCart, { variantId: oil, uomId: null });
});

const payCash = (idempotencyKey: string) => ({
  payments: [{ method: 'CASH' as const, amount: 1_000_000 }],
  idempotencyKey,
  allowPayLater: false,
  supervisorCredentials: null,
});

test('fees are charged in full while the goods beside them have a discount', async () => {
  const fees = [
    { kind: 'SHIPPING' as const, amount: 20_000, note: null },
    { kind: 'SHIPPING' as const, amount: 5_000, note: 'Malam' },
  ];
  const { quote } = await store.call.pos.loadCashierCart({ ...cart, fees, discount: { type: 'PERCENT', value: 5000 } });
  expect(quote).toMatchObject({ discountTotal: 25_000, grandTotal: 50_000 });
  expect(quote?.fees.map(({ name, gross }) => [name, gross])).toEqual([
    ['Ongkos kirim', 20_000],
    ['Ongkos kirim', 5_000],
  ]);
  expect(store.database.selectAll("SELECT id FROM items WHERE item_type = 'NON_STOCKED'")).toHaveLength(1);

  // Somebody cleans up a catalogue that holds strange hidden goods.
  updateWhere(store.database, 'item_variants', { deleted_at: '2026-01-01' }, "sku LIKE 'SYS-FEE-%'", []);
  expect((await store.call.pos.loadCashierCart({ ...cart, fees })).quote?.grandTotal).toBe(75_000);
});

test('what the goods have cost stays with the store', async () => {
  store.database.execute('UPDATE stock_levels SET avg_cost = 33333; UPDATE item_variants SET cost_price = 33333');
  const { catalog, pos } = store.call;
  const asked = [await pos.loadCashierCart(cart), await catalog.quoteCart(cartQuoteRequest(store.database, cart))];
  expect(JSON.stringify(asked)).not.toContain('33333');
});

test('units of the same goods share their stock', async () => {
  const both = addCartLine(cart, { variantId: oil, uomId: box });
  const { quote } = await store.call.pos.loadCashierCart(both);
  expect(quote?.lines.map(({ shortStockMilli }) => shortStockMilli)).toEqual([10_000, 10_000]);
  expect((await store.call.pos.loadCashierCart(cart)).quote?.lines[0]?.shortStockMilli).toBeNull();
});

test('a line that keeps the others from being sold is named', async () => {
  const both = addCartLine(cart, { variantId: oil, uomId: box });
  for (const [uomId, problem] of [
    [box, 'Jumlah box harus bilangan bulat'],
    [null, 'Jumlah pcs harus bilangan bulat'],
  ]) {
    const line = { variantId: oil, uomId: uomId ?? null };
    expect(await store.call.pos.loadCashierCart(changeLine(both, line, { qtyMilli: 1_200 }))).toMatchObject({
      quote: null,
      problem,
      refused: [{ name: 'Oli', line }],
    });
  }
});

test('the vouchers that a customer can use now are offered', async () => {
  const takesCoupons = async () => (await store.call.pos.loadCashierCart(cart)).takesCoupons;
  expect(await takesCoupons()).toBe(false);
  const customerId = addCustomer(store, 'Budi');
  const template = { kind: 'AMOUNT' as const, value: 5_000, minSpend: 0, maxDiscount: null, validDays: 1 };
  const [used, , open] = [0, -2, 0, 1].map((days) => {
    const from = new Date(Date.now() + days * 86_400_000);
    return createLoyaltyVoucher(store.database, { customerId, source: 'REWARD', template, from, note: '' });
  });
  updateWhere(store.database, 'loyalty_vouchers', { status: 'USED' }, 'id = ?', [String(used?.id)]);
  const offered = async () => (await store.call.pos.loadCashierCart({ ...cart, customerId })).customer?.vouchers;
  expect(await offered()).toEqual([]);
  writeSetting(store.database, 'loyalty', { enabled: true });
  expect(await offered()).toMatchObject([{ code: open?.code, description: 'Potongan Rp5.000' }]);
  expect(await takesCoupons()).toBe(true);
});

test('a cart is sold once, however often it is sent', async () => {
  const bill = await store.call.pos.loadCartBill(cart);
  expect(bill).toMatchObject({ total: 50_000, credit: 0, mayPayLater: false, needsApproval: false });
  const first = await store.call.pos.sellCart(cart, payCash('sale-1'));
  expect(first).toMatchObject({ grandTotal: 50_000, changeAmount: 950_000, replayed: false });
  expect(await store.call.pos.sellCart(cart, payCash('sale-1'))).toEqual({ ...first, replayed: true });
  expect(store.database.selectAll('SELECT id FROM sales')).toHaveLength(1);
});

test('nobody pays more than they were told, though a price was raised meanwhile', async () => {
  const { pos } = store.call;
  const { total: agreedTotal } = await pos.loadCartBill(cart);
  updateWhere(store.database, 'item_variants', { sell_price: 55_000 }, 'id = ?', [oil]);
  await expect(pos.sellCart(cart, { ...payCash('sale-1'), agreedTotal })).rejects.toMatchObject({
    code: 'PRICE_CHANGED',
    message: expect.stringContaining('Rp55.000'),
  });
  const bill = await pos.loadCartBill(cart);
  expect(bill.lines).toMatchObject([{ name: 'Oli', total: 55_000 }]);
  const sale = await pos.sellCart(cart, { ...payCash('sale-1'), agreedTotal: bill.total });
  expect(sale).toMatchObject({ grandTotal: 55_000, replayed: false });
  // Who never saw the answer gets it, whatever the price is by then.
  updateWhere(store.database, 'item_variants', { sell_price: 60_000 }, 'id = ?', [oil]);
  expect(await pos.sellCart(cart, { ...payCash('sale-1'), agreedTotal: bill.total })).toEqual({
    ...sale,
    replayed: true,
  });
});

test('a cart costs what its payment sheet says, though its drawer was counted by a clock that stood ahead', async () => {
  vi.setSystemTime('2026-03-02T18:00:00Z');
  await store.call.cash.countDailyDrawer(0, '');
  vi.setSystemTime('2026-03-02T06:00:00Z');
  const stamps = { created_at: '2026-03-01', updated_at: '2026-03-01' };
  const today = { id: 'p', name: 'Hari ini', type: 'PERCENT_OFF', value: 1000, ends_at: '2026-03-02T16:59:00.000Z' };
  insertRow(store.database, 'promotions', { ...today, ...stamps });
  const { total: agreedTotal } = await store.call.pos.loadCartBill(cart);
  const sale = await store.call.pos.sellCart(cart, { ...payCash('sale-1'), agreedTotal });
  expect(sale.grandTotal).toBe(45_000);
  // What the drawer has taken in stands after its count all the same.
  expect(store.database.selectOne('SELECT at FROM sales')).toEqual({ at: '2026-03-02T18:00:00.001Z' });
});

test('a customer whose record was merged since owes as the one that goes on', async () => {
  const customerId = addCustomer(store, 'Budi', { credit_limit: 80_000 });
  const former = addCustomer(store, 'Budi S', { merged_into: customerId });
  const payLater = { ...payCash('sale-1'), payments: [], allowPayLater: true };
  await store.call.pos.sellCart({ ...cart, customerId: former }, payLater);
  expect(store.database.selectAll('SELECT customer_id FROM receivables')).toEqual([{ customer_id: customerId }]);
  const bill = await store.call.pos.loadCartBill({ ...cart, customerId: former });
  expect(bill).toMatchObject({ debtor: 'Budi', debtLeft: 30_000 });
});

test('a discount beyond the limit is sold as soon as a supervisor agrees', async () => {
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  const cheap: Cart = { ...cart, discount: { type: 'PERCENT', value: 1001 } };
  expect(
    (await store.call.pos.loadCartBill({ ...cheap, discount: { type: 'PERCENT', value: 1000 } })).needsApproval,
  ).toBe(false);
  expect((await store.call.pos.loadCartBill(cheap)).needsApproval).toBe(true);

  const sell = (pin: string) =>
    store.call.pos.sellCart(cheap, { ...payCash('sale-1'), supervisorCredentials: { username: 'ani', pin } });
  await expect(sell('9999')).rejects.toThrow('Username atau PIN supervisor salah');
  expect(await sell(testPin)).toMatchObject({ grandTotal: 44_995, replayed: false });
});

test('a code is that of goods before it is that of a member', async () => {
  addCustomer(store, 'Tono', { member_no: '899' });
  const budi = addCustomer(store, 'Budi', { member_no: 'M7' });
  expect(await store.call.pos.findScannedCode('899')).toMatchObject({
    goods: { row: { variantId: oil }, unit: null },
  });
  expect(await store.call.pos.findScannedCode('m7')).toEqual({ member: { id: budi, name: 'Budi' } });
  expect(await store.call.pos.findScannedCode('?')).toBeNull();
});
