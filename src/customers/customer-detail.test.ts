import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  store = openWorkshop();
});

test.each([
  [0, 500_001, { available: null, unlimited: true, overLimit: false }],
  [500_000, 499_999, { available: 1, unlimited: false, overLimit: false }],
  [500_000, 500_000, { available: 0, overLimit: false }],
  [500_000, 500_001, { available: 0, overLimit: true }],
])('with a limit of %i, open debts of %i leave %j', async (limit, owed, expected) => {
  const ani = addCustomer(store, 'Ani', { credit_limit: limit });
  const merged = addCustomer(store, 'Ani 2', { merged_into: ani });
  const debts = [
    { id: 'open', customer_id: ani, amount: owed + 7, paid_amount: 7 },
    { id: 'paid', customer_id: ani, amount: 90, status: 'PAID' },
    { id: 'other', customer_id: merged, amount: 90 },
  ];
  for (const debt of debts) {
    insertRow(store.database, 'receivables', { number: debt.id, at: '', created_at: '', updated_at: '', ...debt });
  }
  const { creditLimit } = await store.call.customers.loadCustomerDetail(ani);
  expect(creditLimit).toMatchObject({ limit, outstanding: owed, ...expected });
});

test('the history tells what a person bought under each name, in the outlets that the user may see', async () => {
  const { database, call } = store;
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000 });
  const ani = addCustomer(store, 'Ani');
  const other = addCustomer(store, 'Ani 2');
  const kept = await sell(store, [[oil, 2_000]], { customerId: ani });
  await takeBack(store, kept, { 0: 1_000 });
  vi.setSystemTime('2026-03-03T01:00:00Z');
  const voided = await sell(store, [[oil, 1_000]], { customerId: ani });
  await call.sales.voidSale(voided.saleId, 'Salah input');
  vi.setSystemTime('2026-03-04T01:00:00Z');
  const asOther = await sell(store, [[oil, 1_000]], { customerId: other });
  updateWhere(database, 'customers', { merged_into: ani }, 'id = ?', [other]);

  const { history } = await call.customers.loadCustomerDetail(ani);
  expect(history).toMatchObject({ count: 2, total: 100_000, lastAt: '2026-03-04T01:00:00.000Z' });
  expect(history.sales).toMatchObject([
    { id: asOther.saleId, mergedFromName: 'Ani 2', methods: ['CASH'] },
    { id: voided.saleId, mergedFromName: null, isVoided: true },
    { id: kept.saleId, grandTotal: 100_000, refundedTotal: 50_000 },
  ]);

  const timur = addOutlet(store, 'Cabang Timur');
  workAs(store, addStaff(store, 'Budi', 'CASHIER', { location_ids_json: JSON.stringify([timur]) }));
  expect((await call.customers.loadCustomerDetail(ani)).history).toEqual({
    count: 0,
    total: 0,
    lastAt: null,
    sales: [],
  });
});

test('a merged record leads to the main one, and that one tells whom the app has merged into it', async () => {
  const { call } = store;
  const phone = '0812345678';
  const ani = addCustomer(store, 'Ani', { phone, created_at: '2026-01-01' });
  const second = addCustomer(store, 'Ani S', { phone });
  const byHand = addCustomer(store, 'Bu Ani');
  // Saving any customer is the occasion to find out.
  await call.customers.updateCustomer(second, { name: 'Ani S', phone: null });
  addCustomer(store, 'Ani T', { phone, created_at: '2026-01-02' });
  await call.customers.createCustomer({ name: 'Citra', phone: null });
  await call.customers.mergeWhenOnline(ani, byHand);
  expect(await call.customers.loadCustomerDetail(ani)).toMatchObject({ mainRecord: null, autoMergedNames: ['Ani T'] });
  expect(await call.customers.loadCustomerDetail(byHand)).toMatchObject({ mainRecord: { id: ani } });
});
