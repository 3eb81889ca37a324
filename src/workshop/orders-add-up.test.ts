import { expect, test } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { isWalkInCustomer, walkInCustomer } from '../core/config/walk-in-customer.ts';
import { errorText } from '../core/errors.ts';
import { sumOf } from '../core/sum-of.ts';
import { addCustomerCredit, customerCreditBalance, freeCreditBalance } from '../customers/store-credit.ts';
import type { ExcessMethod } from '../pos/order-payment-summary.ts';
import { billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { serviceOrderPaymentState } from '../service_orders/bill/read-payment-state.ts';
import { nextStatuses } from '../service_orders/next-statuses.ts';
import { getServiceOrderRow, serviceOrderLines } from '../service_orders/order-records.ts';
import { workshopDetails } from '../service_orders/workshop-details.ts';
import { oneOf, type Random, seededRandom } from '../testing/seeded-random.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { lineInput } from '../testing/test-intakes.ts';
import { addOrder, finishNewWork } from '../testing/test-orders.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

/** What somebody with a pencil would know of a shop. */
interface Books {
  orders: Noted[];
  /** By customer. */
  balances: Map<string, number>;
  cash: number;
  bank: number;
  /** What customers still owe for what they have taken home. */
  debt: number;
  /** How much of the part is still here. */
  partMilli: number;
  partId: string;
}

interface Noted {
  id: string;
  customerId: string;
  lines: Map<string, NotedLine>;
  /** The customer has decided about something: from then on everything is asked. */
  wasAsked: boolean;
  /** How often the estimate has changed. */
  changes: number;
  deposit: number;
  /** The sale of its pickup, while that stands. */
  sale: NotedSale | null;
  isCancelled: boolean;
}

interface NotedSale {
  id: string;
  total: number;
  /** What the customer has brought back of it. */
  returned: number;
  cash: number;
  bank: number;
  credit: number;
  debt: number;
  /** What the customer still has of the part. */
  partMilli: number;
}

interface NotedLine {
  price: number;
  qtyMilli: number;
  isFinding: boolean;
  isPart: boolean;
  decision: 'APPROVED' | 'DECLINED' | null;
  /** Ordered for the customer and not here yet. */
  isAwaited: boolean;
}

const prices = [0, 999, 50_000, 75_001];
const quantities = [333, 500, 1000, 2500];

/** What the customer has agreed to: everything while nobody was asked, and later also what costs nothing. */
const billedLines = ({ lines, wasAsked }: Noted): NotedLine[] =>
  [...lines.values()].filter(
    ({ decision, price }) => decision === 'APPROVED' || (decision === null && (!wasAsked || price === 0)),
  );

const costOf = (order: Noted): number =>
  sumOf(billedLines(order).map(({ price, qtyMilli }) => Math.floor((price * qtyMilli) / 1000 + 0.5)));

const partMilliOf = (order: Noted): number =>
  sumOf(billedLines(order).map(({ isPart, qtyMilli }) => (isPart ? qtyMilli : 0)));

/** What customers wait for, also after they have fetched the vehicle, until they have brought back as much. */
function awaitedLines({ lines, sale }: Noted): string[] {
  let kept = sale?.partMilli ?? Number.POSITIVE_INFINITY;
  return [...lines].flatMap(([id, { isAwaited, decision, qtyMilli }]) => {
    if (!isAwaited || decision === 'DECLINED' || kept <= 0) return [];
    kept -= qtyMilli;
    return [id];
  });
}

/** Who gave no name has no balance. */
const waysBack = (customerId: string): ExcessMethod[] => [
  'CASH',
  isWalkInCustomer(customerId) ? 'TRANSFER' : 'STORE_CREDIT',
];

function payBack(books: Books, order: Noted, method: ExcessMethod, amount: number): void {
  if (method === 'STORE_CREDIT') changeBalance(books, order, amount);
  else books[method === 'CASH' ? 'cash' : 'bank'] -= amount;
}

function changeBalance({ balances }: Books, { customerId }: Noted, amount: number): void {
  balances.set(customerId, (balances.get(customerId) ?? 0) + amount);
}

const newOrder = (store: TestStore, customerId: string): Noted => ({
  id: addOrder(store, { customer_id: customerId }),
  customerId,
  lines: new Map(),
  wasAsked: false,
  changes: 0,
  deposit: 0,
  sale: null,
  isCancelled: false,
});

/** Each does one thing to an order, and notes what must have come of it. */
const work: Record<string, (store: TestStore, order: Noted, random: Random, books: Books) => unknown> = {
  async addLines({ call }, order, random, { partId }) {
    const added = Array.from({ length: 1 + random(2) }, () => {
      const isFinding = random(5) === 0;
      return {
        isFinding,
        isPart: !isFinding && random(2) === 0,
        price: isFinding ? 0 : oneOf(random, prices),
        qtyMilli: oneOf(random, quantities),
        decision: null,
        isAwaited: false,
      };
    });
    const inputs = added.map(({ price, qtyMilli, isFinding, isPart }) =>
      lineInput({
        variantId: isPart ? partId : null,
        description: 'Servis',
        qtyMilli,
        unitPrice: price,
        needsPrice: isFinding,
      }),
    );
    const ids = await call.serviceOrders.changeOrderLines(order.id, { add: inputs });
    for (const [index, id] of ids.entries()) order.lines.set(id, added[index] as NotedLine);
    if (added.some(({ price }) => price > 0)) order.changes++;
  },
  async changeLine({ call }, order, random) {
    const [id, line] = oneOf(random, [...order.lines]);
    const [unitPrice, qtyMilli] = [oneOf(random, prices), oneOf(random, quantities)];
    await call.serviceOrders.changeOrderLines(order.id, { change: [{ id, unitPrice, qtyMilli }] });
    const isSame = unitPrice === line.price && qtyMilli === line.qtyMilli;
    if (!isSame && (unitPrice > 0 || line.price > 0)) order.changes++;
    // What the customer agreed to was something else.
    const decision = isSame ? line.decision : null;
    const isFinding = line.isFinding && unitPrice === 0;
    order.lines.set(id, { ...line, price: unitPrice, qtyMilli, isFinding, decision });
  },
  async removeLine({ call }, order, random) {
    const [id, line] = oneOf(random, [...order.lines]);
    await call.serviceOrders.changeOrderLines(order.id, { remove: [id] });
    if (line.price > 0) order.changes++;
    order.lines.delete(id);
  },
  async decide({ call }, order, random) {
    const [lineId, line] = oneOf(random, [...order.lines]);
    const decision = oneOf(random, ['APPROVED', 'APPROVED', 'DECLINED'] as const);
    const reason = 'Berubah pikiran';
    await call.workshop.recordLineDecisions(order.id, [{ lineId, decision }], 'PHONE', { reason });
    line.decision = decision;
    order.wasAsked = true;
  },
  async orderPart({ call }, order, random) {
    const [id, line] = oneOf(random, [...order.lines]);
    await call.workshop.orderSpecialPart(order.id, id, { supplierId: null, eta: null });
    line.isAwaited = true;
  },
  async partArrives({ call }, order) {
    const [id, line] = [...order.lines].find(([, { isAwaited }]) => isAwaited) ?? [];
    if (!id || !line) return;
    await call.workshop.markSpecialPartArrived(order.id, id);
    line.isAwaited = false;
  },
  async payDeposit({ call }, order, random, books) {
    const amount = 10_000 * (1 + random(9));
    const isCash = random(2) === 0;
    await call.serviceOrders.receiveDownPayment(order.id, { amount, method: isCash ? 'CASH' : 'TRANSFER' });
    order.deposit += amount;
    changeBalance(books, order, amount);
    books[isCash ? 'cash' : 'bank'] += amount;
  },
  spendBalance({ context, database }, order, random, books) {
    const { customerId } = order;
    const amount = -random(freeCreditBalance(database, customerId) + 1);
    if (amount === 0) return;
    addCustomerCredit(context, { customerId, amount, kind: 'PAYMENT', refType: 'sale', note: 'Belanja' });
    changeBalance(books, order, amount);
  },
  async moveOn({ call, database }, order, random) {
    const { status, kind } = getServiceOrderRow(database, order.id);
    const next = nextStatuses(status, kind);
    if (next.length > 0) await call.serviceOrders.changeServiceOrderStatus(order.id, oneOf(random, next));
  },
  /** The customer has another order by then. */
  async cancel(store, order, random, books) {
    if (random(7) > 0) return;
    const refundMethod = oneOf(random, [null, 'CASH', 'TRANSFER']);
    const balance = books.balances.get(order.customerId) ?? 0;
    const cancellation = { reason: 'Batal', refundMethod, approval: null };
    const refunded = await store.call.workshop.cancelWorkshopOrder(order.id, cancellation);
    expect(refunded).toBe(refundMethod === null ? 0 : Math.min(order.deposit, balance));
    order.isCancelled = true;
    changeBalance(books, order, -refunded);
    books[refundMethod === 'TRANSFER' ? 'bank' : 'cash'] -= refunded;
    books.orders.push(newOrder(store, order.customerId));
  },
  /** Whatever is still open gets its price and its answer, and the work is done. */
  async finish({ call, database }, order) {
    for (const [lineId, line] of order.lines) {
      if (line.isFinding) {
        await call.serviceOrders.changeOrderLines(order.id, { change: [{ id: lineId, unitPrice: 20_000 }] });
        Object.assign(line, { isFinding: false, price: 20_000 });
        order.changes++;
      }
      if (line.price > 0 && line.decision === null) {
        await call.workshop.recordLineDecisions(order.id, [{ lineId, decision: 'APPROVED' }], 'IN_STORE', {});
        line.decision = 'APPROVED';
        order.wasAsked = true;
      }
    }
    for (const status of ['ESTIMATE', 'APPROVED', 'IN_PROGRESS', 'READY'] as const) {
      const { status: before, kind } = getServiceOrderRow(database, order.id);
      if (before !== 'READY' && nextStatuses(before, kind).includes(status)) {
        await call.serviceOrders.changeServiceOrderStatus(order.id, status);
      }
    }
  },
  async pickUp(store, order, random, books) {
    const { call, database } = store;
    const { customerId } = order;
    if (getServiceOrderRow(database, order.id).status !== 'READY') return;
    await finishNewWork(store, order.id);
    const isNamed = !isWalkInCustomer(customerId);
    const total = costOf(order);
    const held = Math.min(order.deposit, books.balances.get(customerId) ?? 0);
    const deposit = Math.min(held, total);
    const balance = isNamed ? random(1 + Math.min(total - deposit, freeCreditBalance(database, customerId))) : 0;
    const bank = random(2) * random(1 + total - deposit - balance);
    const rest = total - deposit - balance - bank;
    const cash = isNamed ? oneOf(random, [0, random(rest + 1), rest]) : rest;
    const change = cash === rest ? random(2) * 5_000 : 0;
    const excessMethod = oneOf(random, waysBack(customerId));
    const { sale, excessRefunded, excessKept } = await call.serviceOrders.pickUpOrder(order.id, {
      payments: [
        { method: 'STORE_CREDIT', amount: balance },
        { method: 'CASH', amount: cash + change },
        { method: 'TRANSFER', amount: bank },
      ],
      allowPayLater: isNamed,
      discount: null,
      useQuota: true,
      excessMethod,
      idempotencyKey: `pickup-${order.id}-${random(1e9)}`,
      supervisorCredentials: null,
    });
    expect(excessRefunded + excessKept).toBe(held - deposit);
    changeBalance(books, order, -excessRefunded);
    payBack(books, order, excessMethod, excessRefunded);
    order.deposit -= excessRefunded;
    books.orders.push(newOrder(store, customerId));
    if (!sale) return;
    const paid = { cash, bank, credit: deposit + balance, debt: rest - cash, partMilli: partMilliOf(order) };
    order.sale = { id: sale.saleId, total, returned: 0, ...paid };
    bookSale(books, order, order.sale, 1);
  },
  async bringBack({ call, database }, order, random, books) {
    if (!order.sale) return;
    const items = database.selectAll<{ saleItemId: string; variantId: string; left: number }>(
      `SELECT id AS saleItemId, variant_id AS variantId, qty_milli - refunded_qty_milli AS left FROM sale_items
       WHERE sale_id = ? AND qty_milli > refunded_qty_milli`,
      [order.sale.id],
    );
    if (items.length === 0) return;
    const { saleItemId, variantId, left } = oneOf(random, items);
    const qtyMilli = 1 + random(left);
    const method = oneOf(random, waysBack(order.customerId));
    const { total, receivableCredit, refundedAmount } = await call.sales.refundSale({
      saleId: order.sale.id,
      items: [{ saleItemId, qtyMilli, restock: true }],
      method,
      reason: 'Bocor',
      idempotencyKey: `return-${random(1e9)}`,
    });
    order.sale.returned += total;
    order.sale.debt -= receivableCredit;
    books.debt -= receivableCredit;
    payBack(books, order, method, refundedAmount);
    if (variantId !== books.partId) return;
    order.sale.partMilli -= qtyMilli;
    books.partMilli += qtyMilli;
  },
  async voidPickup({ call }, order, _random, books) {
    if (!order.sale) return;
    await call.sales.voidSale(order.sale.id, 'Salah input');
    bookSale(books, order, order.sale, -1);
    order.sale = null;
  },
};

/** Notes where the money and the goods of a sale went, or takes it back. */
function bookSale(books: Books, order: Noted, { cash, bank, credit, debt, partMilli }: NotedSale, sign: 1 | -1): void {
  changeBalance(books, order, -sign * credit);
  books.cash += sign * cash;
  books.bank += sign * bank;
  books.debt += sign * debt;
  books.partMilli -= sign * partMilli;
}

/** What the customer has decided about, fetched or got back stays as it is, and the notes say so too. */
const rightRefusals =
  /sudah di(putuskan|ambil|batalkan|bayar|retur)|sudah selesai|belum diberi harga|menunggu keputusan|tidak perlu persetujuan|Hanya part dari katalog|ditolak pelanggan/;

function expectedPayment({ database }: TestStore, noted: Noted) {
  const order = getServiceOrderRow(database, noted.id);
  if (noted.isCancelled) return { billedTotal: 0, paidAmount: 0, dueAmount: 0, overpaidAmount: 0 };
  if (order.status === 'PICKED_UP') {
    const { total, returned, debt } = noted.sale ?? { total: 0, returned: 0, debt: 0 };
    const billedTotal = total - returned;
    return { billedTotal, paidAmount: billedTotal - debt, dueAmount: debt, overpaidAmount: 0 };
  }
  const held = Math.min(noted.deposit, customerCreditBalance(database, order.customer_id));
  const cost = costOf(noted);
  const isBilled = order.status === 'READY' || billableServiceOrderLines(database, order).lines.length > 0;
  return {
    billedTotal: cost,
    paidAmount: held,
    dueAmount: Math.max(0, cost - held),
    overpaidAmount: isBilled ? Math.max(0, held - cost) : 0,
  };
}

async function expectBooksToAgree(store: TestStore, { orders, balances, ...books }: Books): Promise<void> {
  const { database, call } = store;
  const moneyOn = (method: string) => accountBalance(database, accountForPaymentMethod(database, method));
  expect([moneyOn('CASH'), moneyOn('TRANSFER')]).toEqual([books.cash, books.bank]);
  expect((await call.cash.loadDrawerToday()).cashInDrawer).toBe(books.cash);
  const stored = database.selectOne(
    `SELECT (SELECT coalesce(sum(amount - paid_amount), 0) FROM receivables WHERE status = 'OPEN') AS debt,
       (SELECT sum(on_hand_milli) FROM stock_levels WHERE variant_id = ?) AS partMilli`,
    [books.partId],
  );
  expect(stored).toEqual({ debt: books.debt, partMilli: books.partMilli });

  const open = orders.filter(({ id }) => !['PICKED_UP', 'CANCELLED'].includes(getServiceOrderRow(database, id).status));
  for (const [customerId, balance] of balances) {
    expect(customerCreditBalance(database, customerId)).toBe(balance);
    const own = open.filter((order) => order.customerId === customerId);
    const promised = sumOf(own.map(({ deposit }) => deposit));
    expect(freeCreditBalance(database, customerId)).toBe(Math.max(0, balance - promised));
    // Nothing of strangers stays behind for other strangers.
    if (isWalkInCustomer(customerId)) expect(balance).toBe(promised);
  }
  const awaited = orders.filter(({ isCancelled }) => !isCancelled).flatMap(awaitedLines);
  expect((await call.workshop.waitingSpecialOrderLines()).map(({ id }) => id).sort()).toEqual(awaited.sort());
}

/** What mostly happens to an order where it stands; anything else may happen too. */
const usualWork: Record<string, string[]> & { others: string[] } = {
  others: ['decide', 'orderPart', 'moveOn', 'moveOn', 'moveOn', 'finish'],
  RECEIVED: ['addLines', 'addLines', 'payDeposit', 'moveOn'],
  READY: ['pickUp'],
  PICKED_UP: ['bringBack', 'bringBack', 'voidPickup'],
};

const seen = new Set<string>();
const done = new Set<string>();

test.each([1, 2, 3])('whatever happens to orders, their lines and money add up (%i)', async (seed) => {
  const store = openWorkshop();
  const { database } = store;
  const random = seededRandom(seed);
  const customers = [addCustomer(store, 'Siti'), addCustomer(store, '', { id: walkInCustomer.id })];
  const books: Books = {
    orders: [...customers, ...customers].map((customer) => newOrder(store, customer)),
    balances: new Map(customers.map((id) => [id, 0])),
    cash: 0,
    bank: 0,
    debt: 0,
    partMilli: 1_000_000,
    partId: addGoods(store, { name: 'Oli', unitId: unitId(store, 'l'), initialStockMilli: 1_000_000 }),
  };
  for (let step = 0; step < 300; step++) {
    const noted = oneOf(random, books.orders.slice(-6));
    const { status } = getServiceOrderRow(database, noted.id);
    const name = oneOf(random, random(3) === 0 ? Object.keys(work) : (usualWork[status] ?? usualWork.others));
    if (noted.lines.size === 0 && ['changeLine', 'removeLine', 'decide', 'orderPart'].includes(name)) continue;
    try {
      await work[name]?.(store, noted, random, books);
      done.add(name);
    } catch (error) {
      if (!rightRefusals.test(errorText(error))) throw error;
    }
    const row = getServiceOrderRow(database, noted.id);
    seen.add(row.status);
    const lines = serviceOrderLines(database, noted.id).map(({ id, unit_price, qty_milli }) => [
      id,
      unit_price,
      qty_milli,
    ]);
    expect(lines).toEqual([...noted.lines].map(([id, { price, qtyMilli }]) => [id, price, qtyMilli]));
    expect(workshopDetails(row).estimateRev).toBe(noted.changes);
    for (const order of books.orders) {
      const state = serviceOrderPaymentState(store.context, getServiceOrderRow(database, order.id));
      expect(state, `${name} in step ${step}`).toMatchObject(expectedPayment(store, order));
    }
    await expectBooksToAgree(store, books);
  }
});

test('all of that has happened', () => {
  expect([...seen].sort()).toEqual([
    'APPROVED',
    'CANCELLED',
    'ESTIMATE',
    'IN_PROGRESS',
    'PICKED_UP',
    'READY',
    'RECEIVED',
    'WAITING_PARTS',
  ]);
  expect([...done].sort()).toEqual(Object.keys(work).sort());
});
