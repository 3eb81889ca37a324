import { beforeEach, expect, test } from 'vitest';
import { recordAccountTransaction } from '../../cash/account-transactions.ts';
import { accountForPaymentMethod } from '../../cash/cash-accounts.ts';
import { insertRow } from '../../core/database/rows.ts';
import { addGoods } from '../../testing/test-products.ts';
import { sell } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';

const stamps = { created_at: '', updated_at: '' };

let store: TestStore;
let saleId: string;
let number: string;
beforeEach(async () => {
  store = openWorkshop();
  addTables(store, 'appointments', 'sale_tips');
  ({ saleId, number } = await sell(store, [[addGoods(store, { sellPrice: 50_000 }), 1_000]]));
});

test.each([
  { status: 'DONE', after: { status: 'IN_SERVICE', done_at: null } },
  { status: 'NO_SHOW', after: { status: 'NO_SHOW', done_at: '2026-05-09' } },
])('an appointment that was $status is $after.status without its payment', async ({ status, after }) => {
  const { database, call } = store;
  const appointment = { id: 'a', number: 'A-1', start_at: '', end_at: '', done_at: '2026-05-09', ...stamps };
  insertRow(database, 'appointments', { ...appointment, status, sale_id: saleId });
  await call.sales.voidSale(saleId, 'Salah input');
  expect(database.selectOne('SELECT status, done_at, sale_id FROM appointments')).toEqual({ ...after, sale_id: null });
});

test('tips go back the way they came', async () => {
  const { database, call } = store;
  const tip = { sale_id: saleId, staff_user_id: 'citra', amount: 10_000, at: '', ...stamps };
  insertRow(database, 'sale_tips', { ...tip, id: 'cash' });
  insertRow(database, 'sale_tips', { ...tip, id: 'bank', method: 'TRANSFER' });
  insertRow(database, 'sale_tips', { ...tip, id: 'gone', voided_at: '2026-05-08' });
  const booking = { amount: 10_000, at: '', category: 'OTHER_IN', refType: 'sale_tip' };
  for (const [refId, method] of [
    ['cash', 'CASH'],
    ['bank', 'TRANSFER'],
  ] as const) {
    const accountId = accountForPaymentMethod(database, method);
    recordAccountTransaction(database, { ...booking, refId, accountId, direction: 'IN' });
  }
  await call.sales.voidSale(saleId, 'Salah input');
  expect((await call.cash.listCashAccounts()).map(({ balance }) => balance)).toEqual([0, 0]);
  expect(database.selectAll('SELECT type, amount, reason FROM cash_movements')).toEqual([
    { type: 'OUT', amount: 10_000, reason: `Void tip · ${number}` },
  ]);
  expect(database.selectAll('SELECT id FROM sale_tips WHERE voided_at IS NULL')).toEqual([]);
});
