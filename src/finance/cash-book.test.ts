import { beforeEach, expect, test, vi } from 'vitest';
import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { insertRow } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { selectPeriodPreset } from '../core/periods.ts';
import { writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { addLoyaltyPoints } from '../customers/loyalty/loyalty-points.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addReceivable } from '../testing/test-debts.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addGoods } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { CashBookSearch } from './cash-book.ts';
import { bonusLabel, cashBookRowLabel } from './cash-book-text.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
});

const today = (change: Partial<CashBookSearch> = {}): CashBookSearch => ({
  period: selectPeriodPreset('today'),
  branch: null,
  accountId: null,
  userId: null,
  direction: null,
  order: 'NEWEST',
  ...change,
});
const bookOf = async (change?: Partial<CashBookSearch>) => (await store.call.finance.loadCashBook(today(change))).book;
const account = (method: string) => accountForPaymentMethod(store.database, method);
const spend = (amount: number, isPrive: boolean) =>
  payExpense(store, { amount, isPrive, accountId: account('TRANSFER') });

/** A customer who pays in credit and gets something on top. */
function topUp(amount: number, bonus: number): void {
  const { database } = store;
  const at = nowIso();
  const stamps = { at, created_at: at };
  const customerId = uuidV7();
  insertRow(database, 'customers', { id: customerId, name: 'Tono', created_at: at, updated_at: at });
  const credit = { customer_id: customerId, ref_type: 'customer_credit', ref_id: 'topup', ...stamps };
  insertRow(database, 'customer_credits', { id: 'bonus', amount: bonus, kind: 'BONUS', ...credit });
  recordAccountTransaction(database, {
    ...{ accountId: account('CASH'), direction: 'IN', amount, at, category: 'OTHER_IN' },
    ...{ refType: 'customer_credit', refId: 'topup' },
  });
}

test('the profit is what sales brought, less costs and bonuses; moves between accounts and private money are neither', async () => {
  const { call } = store;
  const oil = addGoods(store, { sellPrice: 100_000 });
  await takeBack(store, await sell(store, [[oil, 10_000]]), { 0: 1000 });
  await spend(200_000, false);
  await spend(50_000, true);
  topUp(75_000, 25_000);
  await call.finance.depositToCompanyCash(300_000, '');
  const book = await bookOf();
  expect(book).toMatchObject({
    inTotal: 1_075_000,
    outTotal: 350_000,
    count: 7,
    byUser: [
      { name: 'Ani', inTotal: 1_000_000, outTotal: 350_000, count: 6 },
      { name: null, inTotal: 75_000, count: 1 },
    ],
    revenue: 900_000,
    expenseTotal: 200_000,
    priveTotal: 50_000,
    bonusTotal: 25_000,
    netProfit: 675_000,
  });
  expect(new Set(book.rows.map(cashBookRowLabel))).toEqual(
    new Set(['Penjualan', 'Retur', 'Pengeluaran', 'Top up saldo', 'Transfer']),
  );
  // The results are those of the period, whatever the list is narrowed to.
  expect(await bookOf({ direction: 'OUT', accountId: account('TRANSFER') })).toMatchObject({
    count: 2,
    revenue: 900_000,
    bonusTotal: 25_000,
    netProfit: 675_000,
  });
});

test('what members got for their points is a cost of the whole shop, and of no single outlet', async () => {
  const customerId = addCustomer(store, 'Tono');
  writeSetting(store.database, 'loyalty', { enabled: true, redeemValue: 100 });
  addLoyaltyPoints(store.context, { customerId, points: 60, kind: 'EARN', refType: 'sale', note: '' });
  await store.call.customers.redeemPointsToBalance(customerId, 50);
  const shown = async (branch: string | null) => {
    const book = await bookOf({ branch });
    return [bonusLabel(book), book.bonusTotal, book.netProfit];
  };
  const ofShop = ['Bonus saldo & poin (promosi)', 5_000, -5_000];
  expect(await shown(null)).toEqual(ofShop);
  addOutlet(store, 'Timur');
  expect(await shown('ALL')).toEqual(ofShop);
  expect(await shown(null)).toEqual(['Bonus saldo top up (promosi)', 0, 0]);
});

test('the list ends at 500 entries, the totals and the file do not', async () => {
  const { database } = store;
  for (let amount = 1; amount <= 600; amount++) {
    recordAccountTransaction(database, {
      accountId: account('CASH'),
      direction: 'IN',
      amount,
      at: nowIso(),
      category: 'HADIAH',
    });
  }
  const { rows, count, inTotal } = await bookOf({ order: 'LARGEST' });
  expect([rows.length, count, inTotal]).toEqual([500, 600, 180_300]);
  expect([rows[0]?.amount, rows[0] && cashBookRowLabel(rows[0])]).toEqual([600, 'HADIAH']);
  const { content } = await store.call.finance.exportCashBook(today(), 'csv');
  expect(
    Buffer.concat(content)
      .toString()
      .match(/HADIAH/g),
  ).toHaveLength(600);
});

test('tax is no profit, in the price or on top', async () => {
  const oil = addGoods(store, { sellPrice: 111_000 });
  await store.call.store.saveBusinessProfile({ taxRateBps: 1100, taxInclusive: true });
  await sell(store, [[oil, 10_000]]);
  expect(await bookOf()).toMatchObject({ revenue: 1_110_000, includedTax: 110_000, netProfit: 1_000_000 });
  await store.call.store.saveBusinessProfile({ taxInclusive: false });
  await sell(store, [[oil, 10_000]]);
  expect(await bookOf()).toMatchObject({ revenue: 2_220_000, includedTax: 110_000, netProfit: 2_110_000 });
});

test('what happened at an outlet counts there, though all of its money lies in the bank', async () => {
  const { call, database } = store;
  const main = currentLocationId(database);
  const east = addOutlet(store, 'Timur');
  manageOutlet(database, east);
  const oil = addGoods(store, { sellPrice: 1000 });
  const byTransfer = (amount: number) => ({ payments: [{ method: 'TRANSFER' as const, amount }] });
  await call.sales.voidSale((await sell(store, [[oil, 5000]], byTransfer(5000))).saleId, 'Salah ketik');
  await takeBack(store, await sell(store, [[oil, 3000]], byTransfer(3000)), { 0: 1000 }, { method: 'TRANSFER' });
  const { id } = await spend(300, false);
  await call.finance.voidExpense(id, 'dobel');
  const accountId = account('TRANSFER');
  const bought = delivery(store, addSupplier(store), [{ variantId: oil, unitCost: 400 }], { accountId });
  await call.purchasing.postGoodsReceipt(bought);
  const [ofSales, ofCosts] = [5000 + 3000 + 300, 5000 + 1000 + 300 + 400];
  const customerId = addCustomer(store, 'Tono');
  const debt = { receivableId: addReceivable(store, customerId), amount: 20_000, method: 'TRANSFER', note: '' };
  await call.receivables.payReceivable(debt);
  const topup = { customerId, number: 'TOPUP-00001', method: 'TRANSFER', productId: null, amount: 50_000 };
  await call.customers.topUpCustomerCredit(topup);

  const here = { inTotal: ofSales + 70_000, outTotal: ofCosts, revenue: 2000 };
  expect(await bookOf()).toMatchObject(here);
  manageOutlet(database, main);
  expect(await bookOf()).toMatchObject({ inTotal: 0, outTotal: 0, revenue: 0 });
  expect(await bookOf({ branch: 'ALL' })).toMatchObject(here);
  workAs(store, addStaff(store, 'Budi', 'SUPERVISOR', { location_ids_json: JSON.stringify([east]) }));
  expect(await bookOf({ branch: 'ALL' })).toMatchObject(here);
  // As earlier versions have written them.
  database.execute('UPDATE account_transactions SET location_id = NULL');
  expect(await bookOf({ branch: 'ALL' })).toMatchObject({ inTotal: ofSales, outTotal: ofCosts });
});
