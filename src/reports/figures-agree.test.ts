import { afterEach, expect, test, vi } from 'vitest';
import { quoteCart } from '../catalog/pricing/quote-cart.ts';
import { manageOutlet } from '../core/location.ts';
import { selectPeriodPreset } from '../core/periods.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { commissionRule } from '../testing/test-commissions.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

afterEach(() => vi.useRealTimers());

const sumOf = <Value>(values: readonly Value[], figure: (value: Value) => number | null): number =>
  values.reduce((sum, value) => sum + (figure(value) ?? 0), 0);

/** Shifts at two outlets, one after the other; the last days without shifts. Gives the days. */
async function workForAMonth(store: TestStore): Promise<string[]> {
  const { call, database, context } = store;
  const random = seededRandom(17);
  vi.setSystemTime('2026-01-01T01:00:00Z');
  database.execute('UPDATE business_profile SET tax_rate_bps = 1100, tax_inclusive = 0, rounding_unit = 500');
  const main = String(database.selectOne<{ id: string }>('SELECT id FROM locations')?.id);
  const outlets = [main, addOutlet(store, 'Timur')];
  const parts = [7_350, 48_000, 125_500].map((sellPrice) =>
    addGoods(store, { sellPrice, costPrice: sellPrice / 2, initialStockMilli: 900_000 }),
  );
  await call.store.saveBusinessProfile({ allowNegativeStock: true });
  await call.commissions.saveCommissionRule(null, commissionRule());
  await call.cash.changeCashMode('SHIFT');
  const days = Array.from({ length: 31 }, (_, day) => `2026-01-${String(day + 1).padStart(2, '0')}`);
  for (const [index, day] of days.entries()) {
    if (index === 24) await call.cash.changeCashMode('NO_SHIFT');
    for (const [turn, outlet] of outlets.entries()) {
      manageOutlet(database, outlet);
      vi.setSystemTime(`${day}T0${1 + 4 * turn}:00:00Z`);
      if (index < 24) await call.cash.openShift(500_000);
      for (let count = 2 + random(3); count > 0; count--) {
        const goods = parts.slice(random(3)).map((part): [string, number] => [part, 1000 * (1 + random(4))]);
        const lines = goods.map(([variantId, qtyMilli], line) => ({
          ...{ key: `${line}`, variantId, qtyMilli },
          staffUserId: context.session.userId,
        }));
        const amount = quoteCart(context, { lines }).grandTotal;
        const sale = await sell(store, goods, {
          lines,
          payments: [random(3) === 0 ? { method: 'TRANSFER', amount } : { method: 'CASH', amount: amount + 50_000 }],
        });
        if (random(4) === 0) await takeBack(store, sale, { 0: 1000 });
        else if (random(6) === 0) await call.sales.voidSale(sale.saleId, 'Salah ketik');
      }
      await payExpense(store, { amount: 1000 * (1 + random(20)), isPrive: random(5) === 0 });
      vi.setSystemTime(`${day}T0${4 + 4 * turn}:00:00Z`);
      if (index < 24) await call.cash.closeOwnShift(random(3) === 0 ? 500_000 : 480_000 + random(50_000), 'Dihitung');
    }
  }
  return days;
}

test('a busy month has the same figures in every report', async () => {
  const store = openWorkshop();
  const { call } = store;
  const days = await workForAMonth(store);
  const period = selectPeriodPreset('month');
  const closes = await Promise.all(days.map((day) => call.reports.loadDayClose(day)));
  const figures = closes.map((close) => close.figures);
  const branches = await call.reports.compareBranches(period);
  const { dailyDrawers, shifts } = await call.reports.loadDrawerRecap({ period, branch: 'ALL' });
  const whole = { branch: 'ALL', accountId: null, userId: null, direction: null, order: 'NEWEST' } as const;
  const { book } = await call.finance.loadCashBook({ ...whole, period });

  expect(sumOf(figures, ({ transactions }) => transactions)).toBeGreaterThan(100);
  expect({
    netSales: sumOf(branches, ({ netTurnover }) => netTurnover),
    transactions: sumOf(branches, ({ transactions }) => transactions),
    refunds: sumOf(branches, ({ returns }) => returns),
    voids: sumOf(branches, ({ voids }) => voids),
    expenses: sumOf(branches, ({ expenses }) => expenses),
    cashDiff: sumOf(branches, ({ shiftCashDiff }) => shiftCashDiff),
  }).toEqual({
    netSales: sumOf(figures, ({ netSales }) => netSales),
    transactions: sumOf(figures, ({ transactions }) => transactions),
    refunds: sumOf(figures, ({ refunds }) => refunds),
    voids: sumOf(figures, ({ voidTotal }) => voidTotal),
    expenses: sumOf(figures, ({ expensesTotal }) => expensesTotal),
    cashDiff: sumOf(figures, ({ shiftCashDiff }) => shiftCashDiff),
  });

  const drawers = dailyDrawers.map(({ day }) => day.summary);
  expect({
    billed: sumOf(shifts, ({ salesTotal }) => salesTotal) + sumOf(drawers, ({ completedTotal }) => completedTotal),
    cashSales: sumOf(shifts, ({ cashSales }) => cashSales) + sumOf(drawers, ({ cashSales }) => cashSales),
    cashIn: sumOf(shifts, ({ cashIn }) => cashIn) + sumOf(drawers, ({ cashIn }) => cashIn),
    cashOut: sumOf(shifts, ({ cashOut }) => cashOut) + sumOf(drawers, ({ cashOut }) => cashOut),
    cashDiff: sumOf(shifts, ({ cashDiff }) => cashDiff),
  }).toEqual({
    billed: sumOf(figures, ({ totalBilled }) => totalBilled),
    cashSales: sumOf(figures, ({ cashSales }) => cashSales),
    cashIn: sumOf(figures, ({ cashIn }) => cashIn),
    cashOut: sumOf(figures, ({ cashOut }) => cashOut),
    cashDiff: sumOf(figures, ({ shiftCashDiff }) => shiftCashDiff),
  });

  const workshop = await call.reports.buildWorkshopReport(period);
  const paidBy = (method: string) =>
    sumOf(figures, ({ byMethod }) => byMethod.find((payment) => payment.method === method)?.amount ?? 0);
  expect(workshop.netAfterRefunds).toBe(sumOf(figures, ({ netAfterRefunds }) => netAfterRefunds));
  expect(workshop.paymentMethods).toMatchObject([
    { method: 'CASH', amount: paidBy('CASH') },
    { method: 'TRANSFER', amount: paidBy('TRANSFER') },
  ]);

  const { totalCommission } = await call.commissions.loadCommissionReport(period);
  expect(totalCommission).toBeGreaterThan(0);
  expect(workshop.mechanics).toMatchObject([{ name: 'Ani', commission: totalCommission }]);

  expect([book.revenue, book.expenseTotal]).toEqual([
    sumOf(figures, ({ netAfterRefunds }) => netAfterRefunds),
    sumOf(figures, ({ expensesTotal }) => expensesTotal),
  ]);
});
