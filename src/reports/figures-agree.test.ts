import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { paidOut, takenIn } from '../cash/drawer-figures.ts';
import { quoteCart } from '../catalog/pricing/quote-cart.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { selectPeriodPreset } from '../core/periods.ts';
import { sumOf } from '../core/sum-of.ts';
import { salesSummary } from '../finance/sales-summary.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { commissionRule } from '../testing/test-commissions.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { pickup } from '../testing/test-orders.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { DailyFigures } from './daily-figures.ts';
import { cashMoved } from './day-close.ts';

const totalOf = <Value>(values: readonly Value[], figure: (value: Value) => number | null): number =>
  sumOf(values.map((value) => figure(value) ?? 0));

const random = seededRandom(17);
const days = Array.from({ length: 31 }, (_, day) => `2026-01-${String(day + 1).padStart(2, '0')}`);
/** The last days have no shifts. */
const lastShifts = 24;

let store: TestStore;
let outlets: string[];
let parts: string[];
let relay: string;
let service: string;
let customerId: string;

/** What is more than a sale over the counter: a debt, money in advance, and a vehicle that gets a part from next door. */
async function workBesides(number: string): Promise<void> {
  const { call, database, context } = store;
  const bank = (database.selectOne("SELECT id FROM cash_accounts WHERE type = 'BANK'") as { id: string }).id;
  const onCredit = { customerId, payments: [{ method: 'TRANSFER', amount: 1000 }] } as const;
  const { saleId } = await sell(store, [[String(parts[1]), 1000]], onCredit);
  const debt = database.selectOne('SELECT id FROM receivables WHERE sale_id = ?', [saleId]) as { id: string };
  for (const method of ['CASH', 'TRANSFER']) {
    await call.receivables.payReceivable({ receivableId: debt.id, amount: 1000 + random(5000), method, note: '' });
  }
  const topup = { customerId, number, method: 'TRANSFER', productId: null, amount: 50_000 };
  await call.customers.topUpCustomerCredit(topup);

  const lines = [service, relay].map((variantId) => lineInput({ variantId, staffUserId: context.session.userId }));
  const request = intake({ approveNow: true, lines });
  await call.workshop.postVehicleIntake(request);
  await call.serviceOrders.changeServiceOrderStatus(request.id, 'IN_PROGRESS');
  await call.serviceOrders.changeServiceOrderStatus(request.id, 'READY');
  await call.serviceOrders.pickUpOrder(request.id, pickup(500_000));
  const accountId = random(2) === 0 ? bank : accountForPaymentMethod(database, 'CASH');
  const bought = delivery(store, addSupplier(store), [{ variantId: relay, unitCost: 40_000 }], { accountId });
  await call.purchasing.postGoodsReceipt(bought);
}

async function sellOverTheCounter(): Promise<TestSale> {
  const { context } = store;
  const goods = parts.slice(random(3)).map((part): [string, number] => [part, 1000 * (1 + random(4))]);
  const lines = goods.map(([variantId, qtyMilli], line) => ({
    ...{ key: `${line}`, variantId, qtyMilli },
    staffUserId: context.session.userId,
  }));
  const amount = quoteCart(context, { lines }).grandTotal;
  return sell(store, goods, {
    lines,
    payments: [random(3) === 0 ? { method: 'TRANSFER', amount } : { method: 'CASH', amount: amount + 50_000 }],
  });
}

/** Two outlets work, one after the other, and take back some of what they sold on the day before. */
async function workForAMonth(): Promise<void> {
  const { call, database } = store;
  const mistakes = new Map<string, TestSale>();
  for (const [index, day] of days.entries()) {
    const hasShifts = index < lastShifts;
    if (index === lastShifts) await call.cash.changeCashMode('NO_SHIFT');
    for (const [turn, outlet] of outlets.entries()) {
      manageOutlet(database, outlet);
      vi.setSystemTime(`${day}T0${1 + 4 * turn}:00:00Z`);
      const mistake = mistakes.get(outlet);
      // Yesterday's drawer is still open.
      if (mistake && index > lastShifts) await call.sales.voidSale(mistake.saleId, 'Salah ketik');
      if (hasShifts) await call.cash.openShift(500_000);
      if (mistake && hasShifts) await takeBack(store, mistake, { 0: 1000 });
      for (let count = 2 + random(3); count > 0; count--) {
        const sale = await sellOverTheCounter();
        if (random(4) === 0) await takeBack(store, sale, { 0: 1000 });
        else if (random(6) === 0) await call.sales.voidSale(sale.saleId, 'Salah ketik');
      }
      if (index % 4 === 0) await workBesides(`topup-${day}-${turn}`);
      await payExpense(store, { amount: 1000 * (1 + random(20)), isPrive: random(5) === 0 });
      mistakes.set(outlet, await sellOverTheCounter());
      vi.setSystemTime(`${day}T0${4 + 4 * turn}:00:00Z`);
      const counted = random(3) === 0 ? 500_000 : 480_000 + random(50_000);
      if (hasShifts) await call.cash.closeOwnShift(counted, 'Dihitung');
      else await call.cash.countDailyDrawer(counted, '');
    }
  }
}

let figures: DailyFigures[];
let endOfMonth: number;
beforeAll(async () => {
  vi.setSystemTime('2026-01-01T01:00:00Z');
  store = openWorkshop();
  const { call, database } = store;
  database.execute('UPDATE business_profile SET tax_rate_bps = 1100, tax_inclusive = 1, rounding_unit = 500');
  outlets = [currentLocationId(database), addOutlet(store, 'Timur')];
  parts = [7_350, 48_000, 125_500].map((sellPrice) =>
    addGoods(store, { sellPrice, costPrice: sellPrice / 2, initialStockMilli: 900_000 }),
  );
  relay = addGoods(store, { name: 'Relay', sellPrice: 65_000 });
  service = addService(store, 'Servis', 85_000);
  customerId = addCustomer(store, 'Tono');
  await call.store.saveBusinessProfile({ allowNegativeStock: true });
  await call.commissions.saveCommissionRule(null, commissionRule());
  await call.cash.changeCashMode('SHIFT');
  await workForAMonth();
  const closes = await Promise.all(days.map((day) => call.reports.loadDayClose(day)));
  figures = closes.map((close) => close.figures);
  endOfMonth = Date.now();
}, 300_000);
beforeEach(() => void vi.setSystemTime(endOfMonth));

const month = () => selectPeriodPreset('month');
const ofAll = (figure: (day: DailyFigures) => number | null) => totalOf(figures, figure);

test('the outlets have together what the days have', async () => {
  const branches = await store.call.reports.compareBranches(month());
  expect(ofAll(({ transactions }) => transactions)).toBeGreaterThan(200);
  expect({
    turnover: totalOf(branches, ({ netTurnover }) => netTurnover),
    transactions: totalOf(branches, ({ transactions }) => transactions),
    refunds: totalOf(branches, ({ returns }) => returns),
    voids: totalOf(branches, ({ voids }) => voids),
    expenses: totalOf(branches, ({ expenses }) => expenses),
    cashDiff: totalOf(branches, ({ shiftCashDiff }) => shiftCashDiff),
  }).toEqual({
    turnover: ofAll(({ netAfterRefunds }) => netAfterRefunds),
    transactions: ofAll(({ transactions }) => transactions),
    refunds: ofAll(({ refunds }) => refunds),
    voids: ofAll(({ voidTotal }) => voidTotal),
    expenses: ofAll(({ expensesTotal }) => expensesTotal),
    cashDiff: ofAll(({ shiftCashDiff }) => shiftCashDiff),
  });
});

test('so have the drawers', async () => {
  const { dailyDrawers, shifts } = await store.call.reports.loadDrawerRecap({ period: month(), branch: 'ALL' });
  const drawers = dailyDrawers.map(({ day }) => ({ ...day, ...day.summary }));
  expect({
    billed: totalOf(shifts, ({ salesTotal }) => salesTotal) + totalOf(drawers, ({ completedTotal }) => completedTotal),
    cashSales: totalOf(shifts, ({ cashSales }) => cashSales) + totalOf(drawers, ({ cashSales }) => cashSales),
    cashIn:
      totalOf(shifts, ({ cashIn }) => cashIn) + totalOf(drawers, ({ cashIn, countDiffIn }) => cashIn - countDiffIn),
    cashOut:
      totalOf(shifts, ({ cashOut }) => cashOut) +
      totalOf(drawers, ({ cashOut, countDiffOut }) => cashOut - countDiffOut),
    cashDiff:
      totalOf(shifts, ({ cashDiff }) => cashDiff) +
      totalOf(drawers, ({ countDiffIn, countDiffOut }) => countDiffIn - countDiffOut),
  }).toEqual({
    billed: ofAll(({ totalBilled }) => totalBilled),
    cashSales: ofAll(({ cashSales }) => cashSales),
    cashIn: ofAll(({ cashIn }) => cashIn),
    cashOut: ofAll(({ cashOut }) => cashOut),
    cashDiff: ofAll(({ shiftCashDiff }) => shiftCashDiff),
  });
});

test('what the days say of their cash is what has changed in the drawers', async () => {
  const { dailyDrawers, shifts } = await store.call.reports.loadDrawerRecap({ period: month(), branch: 'ALL' });
  const changed = shifts.map(({ expectedCash, openingCash }) => expectedCash - openingCash);
  const moved = ofAll((day) => totalOf(cashMoved(day), ({ amount }) => amount));
  expect(moved).toBe(sumOf(changed) + totalOf(dailyDrawers, ({ day }) => takenIn(day) - paidOut(day)));
  expect(
    Math.min(...(['debtCash', 'paidToSuppliers'] as const).map((part) => ofAll((day) => day[part]))),
  ).toBeGreaterThan(0);
});

test('the cash book has the same turnover and expenses, and a profit without tax', async () => {
  const wanted = { period: month(), accountId: null, userId: null, direction: null, order: 'NEWEST' } as const;
  const bookOf = async (branch: string) => (await store.call.finance.loadCashBook({ ...wanted, branch })).book;
  const whole = await bookOf('ALL');
  const expensesTotal = ofAll((day) => day.expensesTotal);
  expect(whole).toMatchObject({
    revenue: ofAll(({ netAfterRefunds }) => netAfterRefunds),
    expenseTotal: expensesTotal,
    netProfit: ofAll(({ grossProfit, cogs }) => grossProfit + cogs) - expensesTotal,
  });
  const ofOutlets = await Promise.all(outlets.map(bookOf));
  for (const total of ['inTotal', 'outTotal', 'revenue', 'expenseTotal', 'netProfit', 'count'] as const) {
    expect([total, totalOf(ofOutlets, (book) => book[total])]).toEqual([total, whole[total]]);
  }
  const { received } = store.database.selectOne(
    "SELECT sum(amount) AS received FROM account_transactions WHERE category = 'AR_PAYMENT' OR ref_type = 'customer_credit'",
  ) as { received: number };
  expect(ofAll(({ debtPayments, prepayments }) => debtPayments + prepayments)).toBe(received);
});

test('the workshop has the same turnover and payments, and its labour is that of the mechanics', async () => {
  const paidBy = (method: string) =>
    ofAll(({ byMethod }) => byMethod.find((payment) => payment.method === method)?.amount ?? 0);
  const { totalCommission } = await store.call.commissions.loadCommissionReport(month());
  let commission = 0;
  for (const outlet of outlets) {
    manageOutlet(store.database, outlet);
    const { mechanics } = await store.call.reports.buildWorkshopReport(month());
    commission += totalOf(mechanics, (mechanic) => mechanic.commission);
  }
  expect(commission).toBe(totalCommission);
  const workshop = await store.call.reports.buildWorkshopReport(month());
  expect(workshop).toMatchObject({
    netAfterRefunds: ofAll(({ netAfterRefunds }) => netAfterRefunds),
    paymentMethods: [
      { method: 'CASH', amount: paidBy('CASH') },
      { method: 'TRANSFER', amount: paidBy('TRANSFER') },
    ],
    mechanics: [{ name: 'Ani', serviceRevenue: workshop.serviceRevenue }],
    // Each relay was sold before anybody had noted what it cost.
    partCost: 40_000 * workshop.pickedUp,
  });
  expect(Math.min(totalCommission, workshop.pickedUp, workshop.serviceRevenue)).toBeGreaterThan(0);
});

test('what goods cost is what the sales say of themselves, less what came back', () => {
  const [{ cost }] = store.database.selectAll<{ cost: number }>(
    `SELECT sum(round(cost_snapshot * (qty_milli - refunded_qty_milli) / 1000.0)) AS cost
     FROM sale_items i JOIN sales s ON s.id = i.sale_id WHERE s.status = 'COMPLETED'`,
  ) as [{ cost: number }];
  expect(salesSummary(store.context, ['2026-01', '2026-02']).cogs).toBe(cost);
  expect(ofAll(({ cogs }) => cogs)).toBe(cost);
});
