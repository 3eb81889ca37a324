import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { roundHalfAwayFromZero } from '../core/formats.ts';
import { writeSetting } from '../core/settings.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addProduct, goods } from '../testing/test-products.ts';
import { openWorkshop } from '../testing/test-store.ts';

vi.setConfig({ testTimeout: 30_000 });
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 4, 9, 10) });
});
afterEach(() => {
  vi.useRealTimers();
});

interface Person {
  id: string;
  credit: number;
  debt: number;
  points: number;
}

interface Sale {
  id: string;
  person: Person;
  lines: { saleItemId: string; leftMilli: number }[];
  total: number;
  paid: { cash: number; bank: number; credit: number };
  debt: number;
  earned: number;
  refunded: number;
  isReturned: boolean;
}

test.each([1, 2, 3])('random sales, returns and voids leave nothing unexplained (%i)', async (seed) => {
  const store = openWorkshop();
  const { database, call } = store;
  const random = seededRandom(seed);
  const pick = <Value>(values: readonly Value[]): Value => values[random(values.length)] as Value;

  database.execute('UPDATE business_profile SET tax_rate_bps = 1100, tax_inclusive = 0, rounding_unit = 500');
  writeSetting(database, 'loyalty', { enabled: true, earnPerRupiah: 1_000, tiers: [] });
  const add = (product: Parameters<typeof addProduct>[1]) => String(addProduct(store, product).variantIds[0]);
  const parts = [0, 7_350, 48_000, 125_500].map((sellPrice, index) =>
    add(goods({ name: `Barang ${index}`, sellPrice, costPrice: 3_333 * index, initialStockMilli: 90_000 })),
  );
  const components = parts.map((componentVariantId, index) => ({ componentVariantId, qtyMilli: 333 * (index + 1) }));
  const products = [...parts, add(goods({ name: 'Paket', itemType: 'COMPOSITE', sellPrice: 99_000, components }))];

  // What should be where, kept apart from the app's own sums.
  const accounts = { cash: 0, bank: 0 };
  const people = ['Budi', 'Citra', 'Dewi'].map((name): Person => {
    return { id: addCustomer(store, name), credit: 0, debt: 0, points: 0 };
  });
  let sales: Sale[] = [];

  async function sell(idempotencyKey: string): Promise<void> {
    const person = pick(people);
    const cart = {
      lines: Array.from({ length: 1 + random(4) }, (_, index) => ({
        key: `${index}`,
        variantId: pick(products),
        qtyMilli: 250 * (1 + random(12)),
      })),
      cartDiscount: pick([null, { type: 'PERCENT', value: random(3000) } as const]),
      customerId: person.id,
    };
    const { grandTotal: total } = await call.quoteCart(cart);
    const credit = random(2) * Math.min(total, person.credit);
    const bank = random(2) * random(total - credit + 1);
    const cash = pick([0, random(total - credit - bank + 1), total - credit - bank]);
    const { saleId: id, dueAmount: debt } = await call.postSale({
      ...cart,
      payments: [
        { method: 'STORE_CREDIT', amount: credit },
        { method: 'TRANSFER', amount: bank },
        { method: 'CASH', amount: cash },
      ],
      idempotencyKey,
      allowPayLater: true,
    });
    const lines = database.selectAll<Sale['lines'][number]>(
      'SELECT id AS saleItemId, qty_milli AS leftMilli FROM sale_items WHERE sale_id = ? ORDER BY rowid',
      [id],
    );
    const earned = Math.floor((total - credit) / 1_000);
    const sale = {
      id,
      person,
      lines,
      total,
      paid: { cash, bank, credit },
      debt,
      earned,
      refunded: 0,
      isReturned: false,
    };
    sales.push(sale);
    settle(sale, 1);
  }

  /** Books a sale in the test's own figures, or takes it out of them again. */
  function settle({ person, paid, debt, earned }: Sale, sign: 1 | -1): void {
    accounts.cash += sign * paid.cash;
    accounts.bank += sign * paid.bank;
    person.credit -= sign * paid.credit;
    person.debt += sign * debt;
    person.points += sign * earned;
  }

  async function voidSale(sale: Sale): Promise<void> {
    await call.voidSale(sale.id, 'Salah input');
    sales = sales.filter((other) => other !== sale);
    settle(sale, -1);
  }

  async function takeBack(sale: Sale, idempotencyKey: string, all: boolean): Promise<void> {
    const { person } = sale;
    const returned = sale.lines
      .filter(({ leftMilli }) => leftMilli > 0 && (all || random(2) === 0))
      .map((line) => ({ line, qtyMilli: all || random(2) === 0 ? line.leftMilli : 1 + random(line.leftMilli) }));
    if (returned.length === 0) return;
    const method = pick(['CASH', 'TRANSFER', 'STORE_CREDIT'] as const);
    const { total } = await call.refundSale({
      saleId: sale.id,
      items: returned.map(({ line, qtyMilli }) => ({ saleItemId: line.saleItemId, qtyMilli, restock: true })),
      method,
      reason: 'Bocor',
      idempotencyKey,
    });
    for (const { line, qtyMilli } of returned) line.leftMilli -= qtyMilli;
    sale.isReturned = true;

    const lessDebt = Math.min(sale.debt, total);
    sale.debt -= lessDebt;
    person.debt -= lessDebt;
    if (method === 'CASH') accounts.cash -= total - lessDebt;
    else if (method === 'TRANSFER') accounts.bank -= total - lessDebt;
    else person.credit += total - lessDebt;

    const pointsBack = (refunded: number) => sale.total && roundHalfAwayFromZero((sale.earned * refunded) / sale.total);
    person.points -= pointsBack(sale.refunded + total) - pointsBack(sale.refunded);
    sale.refunded += total;
  }

  function expectAllExplained(): void {
    const balance = (method: string) => accountBalance(database, accountForPaymentMethod(database, method));
    expect({ cash: balance('CASH'), bank: balance('TRANSFER') }).toEqual(accounts);
    const stored = database.selectAll(
      `SELECT c.id, c.points,
         (SELECT coalesce(sum(amount), 0) FROM customer_credits WHERE customer_id = c.id) AS credit,
         (SELECT coalesce(sum(amount - paid_amount), 0) FROM receivables
          WHERE customer_id = c.id AND status = 'OPEN') AS debt
       FROM customers c WHERE c.id IN (SELECT value FROM json_each(?)) ORDER BY c.rowid`,
      [JSON.stringify(people.map(({ id }) => id))],
    );
    expect(stored).toEqual(people);
    const unexplained = database.selectAll(
      `SELECT 'stock' AS what, variant_id AS id FROM stock_levels l
       WHERE on_hand_milli <> (SELECT sum(qty_milli) FROM stock_movements WHERE variant_id = l.variant_id)
       UNION ALL SELECT 'debt', s.id FROM sales s JOIN receivables r ON r.sale_id = s.id
       WHERE s.status = 'COMPLETED' AND s.due_amount <> r.amount - r.paid_amount
       UNION ALL SELECT 'points', c.id FROM customers c
       WHERE points <> (SELECT coalesce(sum(points), 0) FROM loyalty_ledger WHERE customer_id = c.id)`,
    );
    expect(unexplained).toEqual([]);
  }

  for (let step = 0; step < 400; step++) {
    const dice = random(10);
    const untouched = sales.filter(({ isReturned }) => !isReturned);
    if (dice < 5 || untouched.length === 0) await sell(`sale-${step}`);
    else if (dice < 9) await takeBack(pick(sales), `refund-${step}`, dice === 5);
    else await voidSale(pick(untouched));
    expectAllExplained();
  }

  // When everything has come back, nothing is left of it anywhere.
  for (const [index, sale] of sales.entries()) {
    await takeBack(sale, `refund-last-${index}`, true);
    expect(sale.refunded).toBe(sale.total);
  }
  expectAllExplained();
  expect(database.selectAll('SELECT DISTINCT on_hand_milli FROM stock_levels')).toEqual([{ on_hand_milli: 90_000 }]);
  expect(people.map(({ debt, points }) => [debt, points])).toEqual(people.map(() => [0, 0]));
});
