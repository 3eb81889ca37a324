import { beforeEach, expect, test } from 'vitest';
import type { SystemRole } from '../../core/config/roles.ts';
import { addCustomerCredit } from '../../customers/store-credit.ts';
import { postSale } from '../../pos/post-sale.ts';
import { saveWorkshopSettings } from '../../store/workshop-settings.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addOrder, addOrderLine } from '../../testing/test-orders.ts';
import { addGoods, addService } from '../../testing/test-products.ts';
import { sell, takeBack } from '../../testing/test-sales.ts';
import { addStaff, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';
import { catchAllVariantId } from '../catch-all-variants.ts';
import { getServiceOrderRow, serviceOrderLines } from '../order-records.ts';
import { billServiceOrder } from './order-bill.ts';
import { cashierDiscountNeedsApproval, type PaymentTerms, serviceOrderPaymentState } from './read-payment-state.ts';

let store: TestStore;
let customer: string;
beforeEach(() => {
  store = openWorkshop();
  customer = addCustomer(store, 'Siti');
});

const stateOf = (orderId: string, terms?: PaymentTerms) =>
  serviceOrderPaymentState(store.context, getServiceOrderRow(store.database, orderId), terms);

/** A deposit lies in the customer's balance; the order only remembers how much of that it holds. */
function pay(orderId: string, amount: number) {
  store.database.execute('UPDATE service_orders SET deposit_amount = deposit_amount + ? WHERE id = ?', [
    amount,
    orderId,
  ]);
  addCustomerCredit(store.context, {
    customerId: customer,
    amount,
    kind: 'TOPUP',
    refType: 'service_order',
    note: 'DP',
  });
}

interface Case {
  name: string;
  prices?: number[];
  details?: object;
  deposit?: number;
  /** Spent elsewhere since. */
  spent?: number;
  terms?: PaymentTerms;
  state: object;
}

test.each<Case>([
  { name: 'nothing yet', prices: [], state: { status: 'NONE', mode: 'DEPOSIT', billedTotal: 0 } },
  {
    name: 'a deposit for work without a price',
    prices: [],
    deposit: 20_000,
    state: { status: 'PARTIAL', paidAmount: 20_000, dueAmount: 0 },
  },
  { name: 'work that nobody has paid', state: { status: 'UNPAID', billedTotal: 111_000, dueAmount: 111_000 } },
  { name: 'a deposit', deposit: 11_000, state: { status: 'PARTIAL', dueAmount: 100_000, depositUsed: 11_000 } },
  {
    name: 'a deposit that was spent at the counter',
    deposit: 50_000,
    spent: 30_000,
    state: { paidAmount: 20_000, dueAmount: 91_000 },
  },
  { name: 'all of it', deposit: 111_000, state: { status: 'PAID', dueAmount: 0 } },
  {
    name: 'more than it costs',
    deposit: 120_000,
    state: { status: 'OVERPAID', overpaidAmount: 9_000, depositUsed: 111_000 },
  },
  {
    name: 'a discount of before, taken before tax',
    details: { discount: { type: 'PERCENT', value: 1000, reason: 'Langganan' } },
    state: { billedTotal: 99_900, manualDiscountAmount: 10_000 },
  },
  {
    name: 'a discount that is typed in place of it',
    details: { discount: { type: 'PERCENT', value: 1000 } },
    terms: { typedDiscount: { type: 'AMOUNT', value: 20_000 } },
    state: { billedTotal: 88_800, manualDiscountAmount: 20_000 },
  },
  {
    name: 'a discount taken away again',
    details: { discount: { type: 'PERCENT', value: 1000 } },
    terms: { typedDiscount: null },
    state: { billedTotal: 111_000 },
  },
  {
    name: 'a free service, and a discount on the rest',
    prices: [60_000, 40_000],
    details: { freeService: true, discount: { type: 'PERCENT', value: 5000 } },
    state: { freeServiceAmount: 60_000, manualDiscountAmount: 20_000, billedTotal: 22_200 },
  },
])('an order with $name', ({ prices = [100_000], details, deposit = 0, spent = 0, terms, state }) => {
  store.database.execute('UPDATE business_profile SET tax_rate_bps = 1100, tax_inclusive = 0');
  const id = addOrder(store, { customer_id: customer, details: { ...details } });
  for (const unit_price of prices) {
    addOrderLine(store, id, { variant_id: addService(store, `Servis ${unit_price}`, 1), unit_price });
  }
  if (deposit > 0) pay(id, deposit);
  if (spent > 0)
    addCustomerCredit(store.context, {
      customerId: customer,
      amount: -spent,
      kind: 'PAYMENT',
      refType: 'sale',
      note: '',
    });
  expect(stateOf(id, terms)).toMatchObject(state);
});

test('an order is billed as it was agreed, whatever has become of its goods', () => {
  const oil = addGoods(store, { sellPrice: 90_000 });
  const id = addOrder(store);
  addOrderLine(store, id, { variant_id: oil, unit_price: 50_000, qty_milli: 500 });
  store.database.execute("UPDATE item_variants SET deleted_at = '2026'");
  expect(stateOf(id).billedTotal).toBe(25_000);
});

test('the free service is the dearest that the stamp card counts, with its parts, up to its limit', () => {
  const [wash, tune] = [addService(store, 'Cuci', 1), addService(store, 'Tune up', 1)];
  const id = addOrder(store, { details: { freeService: true } });
  addOrderLine(store, id, { variant_id: wash, unit_price: 100_000 });
  addOrderLine(store, id, { variant_id: tune, package_variant_id: tune, unit_price: 50_000 });
  addOrderLine(store, id, { variant_id: addGoods(store, {}), package_variant_id: tune, unit_price: 30_000 });
  addOrderLine(store, id, { unit_price: 900_000 });
  const itemOf = (variantId: string) =>
    String(
      store.database.selectOne<{ id: string }>('SELECT item_id AS id FROM item_variants WHERE id = ?', [variantId])?.id,
    );
  const freeAmount = (itemIds: string[], freeMaxValue: number) => {
    saveWorkshopSettings(store.context, { stampCard: { every: 5, itemIds, freeMaxValue } });
    return stateOf(id).freeServiceAmount;
  };
  expect([freeAmount([], 0), freeAmount([itemOf(tune)], 0), freeAmount([], 70_000)]).toEqual([100_000, 80_000, 70_000]);
});

test('an order that was fetched is paid but for what the customer owes, and costs nothing once its sale is voided', async () => {
  const oil = addGoods(store, { sellPrice: 100_000 });
  const sale = await sell(store, [[oil, 1000]], {
    customerId: customer,
    payments: [{ method: 'CASH', amount: 60_000 }],
  });
  const id = addOrder(store, { customer_id: customer, status: 'PICKED_UP', sale_id: sale.saleId });
  expect(stateOf(id)).toMatchObject({
    mode: 'DONE',
    status: 'PARTIAL',
    billedTotal: 100_000,
    paidAmount: 60_000,
    dueAmount: 40_000,
  });
  store.database.execute("UPDATE sales SET status = 'VOIDED'");
  expect(stateOf(id)).toMatchObject({ mode: 'DONE', status: 'NONE', billedTotal: 0, dueAmount: 0 });
  store.database.execute("UPDATE service_orders SET status = 'CANCELLED'");
  expect(stateOf(id)).toMatchObject({ mode: 'NONE', status: 'NONE' });
});

test('an order that was paid beforehand owes what was added since, and gets back what has gone', async () => {
  addTables(store, 'laundry_packages', 'laundry_quota_txns');
  const [shirts, shoes] = [addService(store, 'Kemeja', 10_000), addService(store, 'Sepatu', 30_000)];
  const sale = await sell(store, [
    [shirts, 2000],
    [shoes, 1000],
    [shirts, 3000],
  ]);
  const id = addOrder(store, { kind: 'LAUNDRY', customer_id: customer, prepaid_sale_id: sale.saleId });
  const line = addOrderLine(store, id, { variant_id: shirts, unit_price: 10_000, qty_milli: 5000 });
  addOrderLine(store, id, { variant_id: shoes, unit_price: 30_000, qty_milli: 2000 });
  expect(stateOf(id)).toMatchObject({
    mode: 'PREPAID',
    status: 'PARTIAL',
    billedTotal: 110_000,
    paidAmount: 80_000,
    dueAmount: 30_000,
  });
  store.database.execute('UPDATE service_order_lines SET qty_milli = 1000 WHERE id = ?', [line]);
  expect(stateOf(id)).toMatchObject({
    status: 'OVERPAID',
    overpaidAmount: 10_000,
    extrasAmount: 30_000,
    reductions: [
      { saleItemId: sale.itemIds[2], qtyMilli: 3000, amount: 30_000 },
      { saleItemId: sale.itemIds[0], qtyMilli: 1000, amount: 10_000 },
    ],
  });
  await takeBack(store, sale, { 2: 3000 });
  expect(stateOf(id)).toMatchObject({
    paidAmount: 50_000,
    reductions: [{ saleItemId: sale.itemIds[0], qtyMilli: 1000 }],
  });
});

test('a sale of exactly what an order bills leaves no difference, also where lines have only their own text', () => {
  const id = addOrder(store, { customer_id: customer });
  const misc = catchAllVariantId(store.database, 'SERVICE');
  addOrderLine(store, id, { variant_id: misc, description: `${'x'.repeat(199)}🛵 lama` });
  addOrderLine(store, id, { variant_id: misc, description: 'Las knalpot' });
  addOrderLine(store, id, { description: 'Temuan' });
  const order = getServiceOrderRow(store.database, id);
  const { cart, quote } = billServiceOrder(store.context, order, serviceOrderLines(store.database, id), {
    discount: null,
  });
  const payments = [{ method: 'CASH' as const, amount: quote.grandTotal }];
  const sale = postSale(store.context, { lines: cart, payments, idempotencyKey: 'order', allowPayLater: false });
  store.database.execute('UPDATE service_orders SET prepaid_sale_id = ?', [sale.saleId]);
  expect(stateOf(id)).toMatchObject({ status: 'PAID', paidAmount: 150_000, extraLines: [], reductions: [] });
});

test('a cashier gives an order a discount alone up to the limit of the store', () => {
  const id = addOrder(store, { details: { freeService: true } });
  addOrderLine(store, id, { variant_id: addService(store, 'Tune up', 1), unit_price: 50_000 });
  addOrderLine(store, id, { unit_price: 200_000 });
  const order = getServiceOrderRow(store.database, id);
  const needsApproval = (role: SystemRole) => {
    workAs(store, addStaff(store, role, role));
    return [0, 20_000, 20_001].map((value) =>
      cashierDiscountNeedsApproval(store.context, order, { type: 'AMOUNT', value }),
    );
  };
  expect([needsApproval('PETUGAS'), needsApproval('CASHIER'), needsApproval('SUPERVISOR')]).toEqual([
    [false, true, true],
    [false, false, true],
    [false, false, false],
  ]);
});
