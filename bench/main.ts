/*
 * Times everyday work of the app on a store in memory and prints the medians as a table, in
 * milliseconds of processor time. measureEverydayWork() opens a store filled from a Past, runs a
 * fixed list of reads and writes on it and returns the results in the order of that list. It runs
 * once for a new store whose result is dropped, then for a new and an old store, and the table
 * pairs these two by index. Timed writes are taken back, so the few that must stay are made
 * outside the timing. At the end, measureSync() tells how fast a store moves between phones.
 */
import { loadDailyDrawerScreen } from '../src/cash/drawer-screens.ts';
import { findVariantByCode } from '../src/catalog/catalog-search.ts';
import { loadInventoryList } from '../src/catalog/inventory-list.ts';
import { quoteCart } from '../src/catalog/pricing/quote-cart.ts';
import { loadVariantStockCard } from '../src/catalog/stock-card.ts';
import { loadCommissionReport } from '../src/commissions/commission-report.ts';
import { saveCommissionRule } from '../src/commissions/commission-rules.ts';
import { customPeriod, selectPeriodPreset } from '../src/core/periods.ts';
import { loadCustomerList } from '../src/customers/customer-list.ts';
import { loadCashBook } from '../src/finance/cash-book-page.ts';
import { loadCashierCatalog } from '../src/pos/cashier-catalog.ts';
import { postSale } from '../src/pos/post-sale.ts';
import { postGoodsReceipt } from '../src/purchasing/post-goods-receipt.ts';
import { listReorderSuggestions } from '../src/purchasing/reorder-suggestions.ts';
import { saveSupplier } from '../src/purchasing/save-supplier.ts';
import { compareBranches } from '../src/reports/branch-comparison.ts';
import { loadDrawerRecap } from '../src/reports/drawer-recap.ts';
import { buildWorkshopReport } from '../src/reports/workshop-report.ts';
import { loadSaleDetail } from '../src/sales/sale-detail.ts';
import { loadTransactions } from '../src/sales/transaction-list.ts';
import { changeOrderLines } from '../src/service_orders/change-order-lines.ts';
import { loadOrderList } from '../src/service_orders/order-list.ts';
import type { OrderListFilter } from '../src/service_orders/order-list-filters.ts';
import { loadPickupBill } from '../src/service_orders/pickup/pickup-bill.ts';
import { searchVehicles } from '../src/service_orders/vehicles/vehicle-search.ts';
import { loadWorkshopBoard } from '../src/workshop/job-board.ts';
import { loadServiceOrder } from '../src/workshop/order-view.ts';
import { pickedWithoutPrice } from '../src/workshop/picked-line.ts';
import { lookUpPlate } from '../src/workshop/plate-lookup.ts';
import { dueServiceReminders } from '../src/workshop/service-reminders.ts';
import { claimableLines } from '../src/workshop/warranty/claimable-lines.ts';
import { loadWorkshopHome } from '../src/workshop/workshop-home.ts';
import { type Timing, timeReads, timeWrites, timeWritesAndTheirSql } from './measure.ts';
import { measureSync } from './measure-sync.ts';
import { fiveYears, type Past } from './past.ts';
import { openStoreWithPast, sqlite } from './store-with-past.ts';

interface Measured extends Timing {
  name: string;
  /** What the median should stay below. */
  target?: number;
}

/**
 * The period is added at the call, so that working it out falls within the timed part. `as const`
 * keeps 'NEWEST' a literal type instead of a plain string.
 */
const wholeCashBook = { branch: null, accountId: null, userId: null, direction: null, order: 'NEWEST' } as const;
/**
 * Of 30 rounds the first five don't count, so the other 25 use each of the five texts five times.
 * They go from a single letter to a text that no product has; 'kampas beat' fits product 7,
 * "Kampas Beat 7", which even the small store contains.
 */
const textsOfGoods = ['o', 'oli', 'kampas beat', 'SKU-77', 'tidak ada'];
/**
 * '0812100' begins the phone number of every customer of the past: they run from 081210000000 to
 * at most 081210049999.
 */
const textsOfCustomers = ['s', 'siti', 'budi santoso', '0812100', 'tidak ada'];
/**
 * A plate is stored as "B 1234 XYA", so '34xya' leaves out its space and its capitals. That plate
 * belongs to vehicle 234, which both stores have.
 */
const textsOfVehicles = ['b 12', '34xya', 'siti', 'budi santoso', 'tidak ada'];
const textsOfOrders = ['b 12', '1234x', 'siti', 'wo-77', 'tidak ada'];
/**
 * Added to another order in each round, and taken back by timeWrites().
 */
const finding = pickedWithoutPrice('Rem tipis').line;
/**
 * Starts over after the end of the list: round 7 of five texts takes index 2. The list must not be
 * empty, or the result is undefined.
 */
const oneOf = (list: readonly string[], round: number) => list[round % list.length] as string;

/**
 * The supplier, the commission rule and one sale are written to this store for good; what the
 * timed writes store is rolled back.
 */
function measureEverydayWork(past: Past): Measured[] {
  const { context, start } = openStoreWithPast(past);
  const { database } = context;
  // The rows written last come first. A table with fewer rows gives fewer ids, such as 300
  // variants instead of 30,000 in the new store, and oneOf() copes with that because it divides by
  // the real length. The table's name goes into the SQL as it is.
  const idsOf = (table: string, count: number) =>
    database
      .selectAll<{ id: string }>(`SELECT id FROM ${table} ORDER BY rowid DESC LIMIT ?`, [count])
      .map(({ id }) => id);
  const [variants, sales, visits] = [idsOf('item_variants', 30_000), idsOf('sales', 100), idsOf('service_orders', 100)];
  const vehicles = idsOf('vehicles', 100);
  const cart = (size: number, round: number) =>
    Array.from({ length: size }, (_, line) => ({
      key: `${line}`,
      variantId: oneOf(variants, (50 * round + line) * 7919),
      qtyMilli: 1000,
    }));
  // Each line is one piece of a variant that the past priced at 50,000, so the cash covers the
  // total exactly: 500,000 for ten lines. A change of that price must be made here too.
  const sell = (size: number) => (round: number) =>
    postSale(context, {
      lines: cart(size, round),
      payments: [{ method: 'CASH', amount: 50_000 * size }],
      idempotencyKey: `${round}`,
      allowPayLater: false,
    });
  const supplierTexts = { code: '', name: 'Maju', contactName: '', phone: '', email: '', address: '', notes: '' };
  // Made once before the timing, because the deliveries need the id of a supplier.
  const supplierId = saveSupplier(context, { ...supplierTexts, paymentTermDays: 30, active: true }, null);
  // All on credit: nothing is paid now and no account is named. With 200 lines the goods cost 200
  // * 40,000 = 8,000,000, and the extra cost of 25,000 comes on top.
  const receive = (size: number) => (round: number) =>
    postGoodsReceipt(context, {
      id: `${round}`,
      supplierId,
      paymentType: 'CREDIT',
      lines: cart(size, round).map(({ variantId, qtyMilli }) => ({
        variantId,
        qtyMilli,
        damagedQtyMilli: 0,
        unitCost: 40_000,
        uomId: null,
        lots: null,
      })),
      accountId: null,
      dueDate: null,
      supplierInvoiceNo: '',
      discount: 0,
      extraCost: 25_000,
      note: '',
      tax: null,
      paidNow: 0,
    });
  const cashier = (search: string) => loadCashierCatalog(context, { search, categoryId: null, limit: 100 });
  const orders = (filter: OrderListFilter, search = '') => loadOrderList(context, { filter, search, limit: 100 });
  const stock = (search: string) => loadInventoryList(context, { search, lowStockOnly: false, limit: 100 });

  const tenth = { scope: 'ALL', type: 'PERCENT', value: 1000, active: true } as const;
  // Stored before the commission report is timed, so that there is a rule to apply to the past's
  // sale lines, which name a staff member.
  saveCommissionRule(context, null, { ...tenth, staffUserId: null, targetId: null });
  const today = new Date();
  // The same day a year ago in local time. On 29 February this becomes 1 March of the year before,
  // as Date carries the surplus day over.
  const lastYear = customPeriod(new Date(today.getFullYear() - 1, today.getMonth(), today.getDate()), today);

  // The timings run while this list is built, from top to bottom. Reports are spread into arrays
  // inside the timed function, so that going through their rows counts too. The plate grows from
  // 'B' in round 0 to all ten characters in round 9, then starts again.
  const measured: Measured[] = [
    { name: 'Start on an existing database', ...timeReads(start) },
    { name: 'Cashier: all goods', target: 50, ...timeReads(() => cashier('')) },
    { name: 'Cashier: search', target: 50, ...timeReads((round) => cashier(oneOf(textsOfGoods, round))) },
    { name: 'Cashier: scanned code', target: 50, ...timeReads((round) => findVariantByCode(context, `SKU-${round}`)) },
    { name: 'Stock list: all goods', target: 50, ...timeReads(() => stock('')) },
    { name: 'Stock list: search', target: 50, ...timeReads((round) => stock(oneOf(textsOfGoods, round))) },
    { name: 'Stock card', ...timeReads((round) => loadVariantStockCard(context, oneOf(variants, round))) },
    {
      name: 'Customers: search',
      target: 50,
      ...timeReads((round) => loadCustomerList(context, { search: oneOf(textsOfCustomers, round), limit: 100 })),
    },
    { name: 'Board with 300 vehicles', target: 50, ...timeReads(() => loadWorkshopBoard(context)) },
    { name: 'Home menu with 300 vehicles', target: 50, ...timeReads(() => loadWorkshopHome(context)) },
    { name: 'Orders: open ones', target: 50, ...timeReads(() => orders('open')) },
    { name: 'Orders: all of them', target: 50, ...timeReads(() => orders('all')) },
    {
      name: 'Orders: search',
      target: 50,
      ...timeReads((round) => orders('all', oneOf(textsOfOrders, round))),
    },
    {
      name: 'Order opened',
      target: 50,
      ...timeReads((round) => loadServiceOrder(context, oneOf(visits, round))),
    },
    {
      name: 'Order gets one more line',
      target: 50,
      ...timeWrites(database, (round) => changeOrderLines(context, oneOf(visits, round), { add: [finding] })),
    },
    {
      name: 'Order as it is paid',
      target: 50,
      ...timeReads((round) => loadPickupBill(context, oneOf(visits, round), { discount: null, useQuota: true })),
    },
    {
      name: 'What a vehicle has under warranty',
      target: 50,
      ...timeReads((round) => claimableLines(context, oneOf(vehicles, round), 12_000)),
    },
    {
      name: 'Check-in: a plate while it is typed',
      target: 50,
      ...timeReads((round) => lookUpPlate(context, 'B 1234 XYA'.slice(0, 1 + (round % 10)))),
    },
    {
      name: 'Vehicles: search',
      target: 50,
      ...timeReads((round) => searchVehicles(context, { search: oneOf(textsOfVehicles, round), limit: 100 })),
    },
    { name: 'Vehicles due for service', ...timeReads(() => dueServiceReminders(context, { limit: 100 })) },
    { name: 'Price of 50 lines', ...timeReads((round) => quoteCart(context, { lines: cart(50, round) })) },
    {
      name: 'Sales of this month',
      ...timeReads(() =>
        loadTransactions(context, { period: selectPeriodPreset('month'), search: '', branch: 'ALL', limit: 100 }),
      ),
    },
    {
      name: 'Cash book of this month',
      target: 75,
      ...timeReads(() => loadCashBook(context, { ...wholeCashBook, period: selectPeriodPreset('month') })),
    },
    {
      name: 'Commissions of a year',
      target: 1000,
      ...timeReads(() => Array.from(loadCommissionReport(context, lastYear))),
    },
    { name: 'A year of all outlets', target: 1000, ...timeReads(() => [...compareBranches(context, lastYear)]) },
    {
      name: 'A year of drawers and shifts',
      target: 1000,
      ...timeReads(() => [...loadDrawerRecap(context, { period: lastYear, branch: 'ALL' })]),
    },
    {
      name: 'A year of the workshop',
      target: 1000,
      ...timeReads(() => [...buildWorkshopReport(context, lastYear)]),
    },
    { name: 'Sale with its receipt', ...timeReads((round) => loadSaleDetail(context, oneOf(sales, round))) },
    { name: "Day's drawer with the two weeks before", ...timeReads(() => loadDailyDrawerScreen(context)) },
    { name: 'What to reorder', ...timeReads(() => listReorderSuggestions(context)) },
    { name: 'Delivery of 200 lines', ...timeWrites(database, receive(200)) },
    { name: 'First sale of the day', ...timeWrites(database, sell(1)) },
  ];
  // This sale stays. 'First sale of the day' had to be timed before it, while nothing was sold
  // today, and the sales below must come after it. Key 100 lies beyond rounds 0 to 29, so it can't
  // meet one of their idempotency keys.
  sell(1)(100);
  for (const size of [1, 10, 50]) {
    const { whole, statements } = timeWritesAndTheirSql(sqlite, database, sell(size));
    // The target comes from the same rounds as the sale: if the statements alone take 4 ms, the
    // whole sale may take 8.
    measured.push(
      { name: `Sale of ${size === 1 ? '1 line' : `${size} lines`}`, target: 2 * statements.median, ...whole },
      { name: '  its SQL statements alone; the target is twice that', ...statements },
    );
  }
  database.close();
  return measured;
}

/**
 * Makes 3 * 100 = 300 variants. Sales must stay the largest number here, because writePast() takes
 * the rows for everything else from a list of that length.
 */
const young: Past = { days: 20, products: 100, customers: 500, sales: 2000, vehicles: 300, orders: 1000 };
// The first run compiles the code.
measureEverydayWork(young);
const newStore = measureEverydayWork(young);
const oldStore = measureEverydayWork(fiveYears(200_000));
/**
 * Starts after the stores above are measured, since processor time is counted for the whole
 * process and work alongside would be added to it.
 */
const sync = await measureSync();

/**
 * The longest name has 52 characters and fits into 54; a longer one would push its numbers out of
 * their columns.
 */
const print = (name: string, ...cells: string[]) =>
  console.log(name.padEnd(54) + cells.map((cell) => cell.padStart(10)).join(''));
const inMs = (time: number) => time.toFixed(1);

// These numbers are plain text and must follow `young` and fiveYears(). The stock movements are
// 30,000 initial ones and one for each sale line: 200,000 sales * 2.35 lines = 470,000.
console.log(`
Milliseconds of this computer's processor, with the database in memory.
New store: 20 days with 300 variants, 500 customers, 2,000 sales and 1,000 orders.
Old store: five years with 30,000 variants, 50,000 customers, 200,000 sales, 100,000 orders of\n20,000 vehicles and 500,000 stock movements.
`);
print('', 'new store', 'old store');
print('', 'median', 'median', 'worst', 'target');
// Pairs the rows by index, which holds because both runs build the same list.
oldStore.forEach(({ name, target, median, worst }, index) => {
  // Judges the old store's median before rounding, so 50.04 prints as 50.0 and is still OVER a
  // target of 50. Rows without a target leave the cell empty.
  const verdict = target === undefined ? '' : `${median <= target ? '' : 'OVER '}${inMs(target)}`;
  print(name, inMs((newStore[index] as Measured).median), inMs(median), inMs(worst), verdict);
});

console.log('\nA whole store on its way to another phone, without the time of the server and the line:');
for (const [way, { rows, rowsPerSecond, wait }] of Object.entries(sync)) {
  const [count, rate] = [rows, rowsPerSecond].map((value) => Math.round(value).toLocaleString('en'));
  console.log(
    `  ${way}: ${count} rows, ${rate} a second; a sale waits ${inMs(wait.median)} for its turn, at worst ${inMs(wait.worst)}`,
  );
}
