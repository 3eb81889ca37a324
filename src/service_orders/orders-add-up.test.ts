import { expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { errorText } from '../core/errors.ts';
import { addCustomerCredit, customerCreditBalance, freeCreditBalance } from '../customers/store-credit.ts';
import { postSale } from '../pos/post-sale.ts';
import { oneOf } from '../testing/pulled-rows.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addLineApproval, addOrder } from '../testing/test-orders.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { billableServiceOrderLines } from './billable-lines.ts';
import { billServiceOrder } from './order-bill.ts';
import { workshopDetails } from './order-details.ts';
import { serviceOrderPaymentState } from './order-payment.ts';
import { getServiceOrderRow, serviceOrderLines } from './order-records.ts';
import { nextStatuses } from './order-statuses.ts';

type Random = (limit: number) => number;

/** What somebody with a pencil would know of an order. */
interface Noted {
  id: string;
  lines: Map<string, NotedLine>;
  /** How often the estimate has changed. */
  changes: number;
  deposit: number;
  /** The sale of its pickup, while that stands. */
  sale: { id: string; total: number } | null;
}

interface NotedLine {
  price: number;
  qtyMilli: number;
  isFinding: boolean;
  decision: 'APPROVED' | 'DECLINED' | null;
}

const prices = [0, 999, 50_000, 75_001];
const quantities = [333, 500, 1000, 2500];

function costOf({ lines }: Noted): number {
  const all = [...lines.values()];
  const wasAsked = all.some(({ decision }) => decision !== null);
  return all
    .filter(({ decision }) => !wasAsked || decision === 'APPROVED')
    .reduce((sum, { price, qtyMilli }) => sum + Math.floor((price * qtyMilli) / 1000 + 0.5), 0);
}

/** Each does one thing to an order, and notes what must have come of it. */
const work: Record<string, (store: TestStore, order: Noted, random: Random) => unknown> = {
  async addLines({ call }, order, random) {
    const added = Array.from({ length: 1 + random(2) }, () => {
      const isFinding = random(5) === 0;
      return {
        isFinding,
        price: isFinding ? 0 : oneOf(random, prices),
        qtyMilli: oneOf(random, quantities),
        decision: null,
      };
    });
    const inputs = added.map(({ price, qtyMilli, isFinding }) => ({
      variantId: null,
      description: 'Servis',
      qtyMilli,
      unitPrice: price,
      staffUserId: null,
      needsPrice: isFinding,
      packageVariantId: null,
      packageName: null,
    }));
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
    order.lines.set(id, { ...line, price: unitPrice, qtyMilli, isFinding: line.isFinding && unitPrice === 0 });
  },
  async removeLine({ call }, order, random) {
    const [id, line] = oneOf(random, [...order.lines]);
    await call.serviceOrders.changeOrderLines(order.id, { remove: [id] });
    if (line.price > 0) order.changes++;
    order.lines.delete(id);
  },
  decide(store, order, random) {
    const [id, line] = oneOf(random, [...order.lines]);
    if (line.price === 0 || order.sale) return;
    line.decision = oneOf(random, ['APPROVED', 'APPROVED', 'DECLINED']);
    addLineApproval(store, id, line.decision);
  },
  payDeposit({ context, database }, order, random) {
    const { status, customer_id: customerId } = getServiceOrderRow(database, order.id);
    if (status === 'PICKED_UP') return;
    const amount = 10_000 * (1 + random(9));
    order.deposit += amount;
    updateWhere(database, 'service_orders', { deposit_amount: order.deposit }, 'id = ?', [order.id]);
    addCustomerCredit(context, {
      customerId,
      amount,
      kind: 'TOPUP',
      refType: 'service_order',
      refId: order.id,
      note: 'DP',
    });
  },
  spendBalance({ context, database }, order, random) {
    const { customer_id: customerId } = getServiceOrderRow(database, order.id);
    const amount = -random(freeCreditBalance(database, customerId) + 1);
    if (amount < 0)
      addCustomerCredit(context, { customerId, amount, kind: 'PAYMENT', refType: 'sale', note: 'Belanja' });
  },
  async moveOn({ call, database }, order, random) {
    const { status, kind } = getServiceOrderRow(database, order.id);
    const next = nextStatuses(status, kind);
    if (next.length > 0) await call.serviceOrders.changeServiceOrderStatus(order.id, oneOf(random, next));
  },
  /** The deposit pays its part, and cash the rest. */
  pickUp({ context, database }, noted, random) {
    const order = getServiceOrderRow(database, noted.id);
    if (order.status !== 'READY') return;
    const { lines } = billableServiceOrderLines(database, order);
    const { depositUsed, dueAmount } = serviceOrderPaymentState(context, order);
    if (lines.length > 0) {
      const { saleId, grandTotal } = postSale(context, {
        lines: billServiceOrder(context, order, lines, { discount: null }).cart,
        customerId: order.customer_id,
        payments: [
          { method: 'STORE_CREDIT', amount: depositUsed },
          { method: 'CASH', amount: dueAmount },
        ],
        idempotencyKey: `${order.id}-${random(1e9)}`,
        allowPayLater: false,
      });
      noted.sale = { id: saleId, total: grandTotal };
    }
    updateWhere(database, 'service_orders', { status: 'PICKED_UP', sale_id: noted.sale?.id ?? null }, 'id = ?', [
      order.id,
    ]);
  },
  async voidPickup({ call }, order) {
    if (order.sale) await call.sales.voidSale(order.sale.id, 'Salah input');
    order.sale = null;
  },
};

function expectedPayment({ database }: TestStore, noted: Noted) {
  const order = getServiceOrderRow(database, noted.id);
  if (order.status === 'PICKED_UP') {
    const total = noted.sale?.total ?? 0;
    return { billedTotal: total, paidAmount: total, dueAmount: 0, overpaidAmount: 0 };
  }
  const held = Math.min(noted.deposit, customerCreditBalance(database, order.customer_id));
  const cost = costOf(noted);
  const isBilled = billableServiceOrderLines(database, order).lines.length > 0;
  return {
    billedTotal: cost,
    paidAmount: held,
    dueAmount: Math.max(0, cost - held),
    overpaidAmount: isBilled ? Math.max(0, held - cost) : 0,
  };
}

test.each([1, 2, 3])('whatever happens to orders, their lines and money add up (%i)', async (seed) => {
  const store = openWorkshop();
  const { database } = store;
  const random = seededRandom(seed);
  const customers = [addCustomer(store, 'Siti'), addCustomer(store, 'Budi')];
  const orders = Array.from({ length: 4 }, (_, index): Noted => {
    const id = addOrder(store, { customer_id: customers[index % 2] });
    return { id, lines: new Map(), changes: 0, deposit: 0, sale: null };
  });
  const seen = new Set<string>();
  for (let step = 0; step < 160; step++) {
    const noted = oneOf(random, orders);
    const name = oneOf(random, [...Object.keys(work), 'moveOn', 'moveOn']);
    if (noted.lines.size === 0 && ['changeLine', 'removeLine', 'decide'].includes(name)) continue;
    try {
      await work[name]?.(store, noted, random);
    } catch (error) {
      // What the customer has decided about, or fetched, stays as it is; the notes say so too.
      if (!/sudah di(putuskan|ambil)/.test(errorText(error))) throw error;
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
    for (const order of orders) {
      const state = serviceOrderPaymentState(store.context, getServiceOrderRow(database, order.id));
      expect(state, `${name} in step ${step}`).toMatchObject(expectedPayment(store, order));
    }
    for (const customer of customers) {
      const open = orders.filter(({ id }) => {
        const { status, customer_id } = getServiceOrderRow(database, id);
        return customer_id === customer && status !== 'PICKED_UP';
      });
      const promised = open.reduce((sum, { deposit }) => sum + deposit, 0);
      expect(freeCreditBalance(database, customer)).toBe(
        Math.max(0, customerCreditBalance(database, customer) - promised),
      );
    }
  }
  expect([...seen].sort()).toEqual([
    'APPROVED',
    'ESTIMATE',
    'IN_PROGRESS',
    'PICKED_UP',
    'READY',
    'RECEIVED',
    'WAITING_PARTS',
  ]);
});
