import { expect, test } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { quoteCart } from '../catalog/pricing/quote-cart.ts';
import { scaleMilli } from '../catalog/quantities.ts';
import { roundHalfAwayFromZero } from '../core/formats.ts';
import { writeSetting } from '../core/settings.ts';
import { postSale } from '../pos/post-sale.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { refundSale } from './refund-sale.ts';
import { voidSale } from './void-sale.ts';

interface Person {
  id: string;
  credit: number;
  debt: number;
  points: number;
}

interface Line {
  saleItemId: string;
  variantId: string;
  soldMilli: number;
  leftMilli: number;
}

interface Sale {
  id: string;
  person: Person;
  lines: Line[];
  total: number;
  paid: { cash: number; bank: number; credit: number };
  debt: number;
  earned: number;
  refunded: number;
  isReturned: boolean;
}

const stockBefore = 90_000;

const hasGoodsLeft = ({ lines }: Sale): boolean => lines.some(({ leftMilli }) => leftMilli > 0);

test.each([1, 2, 3])('random sales, returns and voids leave nothing unexplained (%i)', (seed) => {
  const store = openWorkshop();
  const { database, context } = store;
  const random = seededRandom(seed);
  const pick = <Value>(values: readonly Value[]): Value => values[random(values.length)] as Value;

  database.execute('UPDATE business_profile SET tax_rate_bps = 1100, tax_inclusive = 0, rounding_unit = 500');
  writeSetting(database, 'loyalty', { enabled: true, earnPerRupiah: 1_000, tiers: [] });
  const litre = { unitId: unitId(store, 'l') };
  const parts = [0, 7_350, 48_000, 125_500].map((sellPrice, index) =>
    addGoods(store, { ...litre, sellPrice, costPrice: 3_333 * index, initialStockMilli: stockBefore }),
  );
  const components = parts.map((componentVariantId, index) => ({ componentVariantId, qtyMilli: 333 * (index + 1) }));
  const kit = addGoods(store, { ...litre, itemType: 'COMPOSITE', sellPrice: 99_000, components });

  // What should be where, kept apart from the app's own sums.
  const accounts = { cash: 0, bank: 0 };
  const people = ['Budi', 'Citra', 'Dewi'].map((name): Person => {
    return { id: addCustomer(store, name), credit: 0, debt: 0, points: 0 };
  });
  let sales: Sale[] = [];

  function sell(idempotencyKey: string): void {
    const person = pick(people);
    const cart = {
      lines: Array.from({ length: 1 + random(4) }, (_, index) => ({
        key: `${index}`,
        variantId: pick([...parts, kit]),
        qtyMilli: 250 * (1 + random(12)),
      })),
      cartDiscount: pick([null, { type: 'PERCENT', value: random(3000) } as const]),
      customerId: person.id,
    };
    const { grandTotal: total } = quoteCart(context, cart);
    const credit = random(2) * Math.min(total, person.credit);
    const bank = random(2) * random(total - credit + 1);
    const left = total - credit - bank;
    const cash = pick([0, random(left + 1), left]);
    const change = cash === left ? random(2) * 50_000 : 0;
    const firstNote = random(cash + change + 1);
    const sold = postSale(context, {
      ...cart,
      payments: [
        { method: 'STORE_CREDIT', amount: credit },
        { method: 'CASH', amount: firstNote },
        { method: 'TRANSFER', amount: bank },
        { method: 'CASH', amount: cash + change - firstNote },
      ],
      idempotencyKey,
      allowPayLater: true,
    });
    expect(sold).toMatchObject({ changeAmount: change, dueAmount: left - cash });
    const { saleId: id, dueAmount: debt } = sold;
    const lines = database.selectAll<Line>(
      `SELECT id AS saleItemId, variant_id AS variantId, qty_milli AS soldMilli, qty_milli AS leftMilli
       FROM sale_items WHERE sale_id = ? ORDER BY rowid`,
      [id],
    );
    const earned = Math.floor((total - credit) / 1_000);
    const paid = { cash, bank, credit };
    const sale = { id, person, lines, total, paid, debt, earned, refunded: 0, isReturned: false };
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

  function cancel(sale: Sale): void {
    voidSale(context, sale.id, 'Salah input');
    sales = sales.filter((other) => other !== sale);
    settle(sale, -1);
  }

  function takeBack(sale: Sale, idempotencyKey: string, all: boolean): void {
    const { person } = sale;
    const left = sale.lines.filter(({ leftMilli }) => leftMilli > 0);
    const returned = left
      .slice(all ? 0 : random(left.length))
      .map((line) => ({ line, qtyMilli: all || random(2) === 0 ? line.leftMilli : 1 + random(line.leftMilli) }));
    const method = pick(['CASH', 'TRANSFER', 'STORE_CREDIT'] as const);
    const { total } = refundSale(context, {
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

  /** What customers still have of a part, alone or in packages. */
  const soldOf = (partId: string, partMilli: number) =>
    sales
      .flatMap(({ lines }) => lines)
      .reduce((sum, { variantId, soldMilli, leftMilli }) => {
        if (variantId === partId) return sum + leftMilli;
        if (variantId !== kit) return sum;
        return sum + scaleMilli(partMilli, soldMilli) - scaleMilli(partMilli, soldMilli - leftMilli);
      }, 0);

  function expectAllExplained(): void {
    const balance = (method: string) => accountBalance(database, accountForPaymentMethod(database, method));
    expect({ cash: balance('CASH'), bank: balance('TRANSFER') }).toEqual(accounts);
    const stock = database.selectAll<{ id: string; left: number }>(
      'SELECT variant_id AS id, on_hand_milli AS left FROM stock_levels ORDER BY rowid',
    );
    expect(stock).toEqual(
      components.map(({ componentVariantId: id, qtyMilli }) => ({ id, left: stockBefore - soldOf(id, qtyMilli) })),
    );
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

  for (let step = 0; step < 300; step++) {
    const dice = random(10);
    const untouched = sales.filter(({ isReturned }) => !isReturned);
    if (dice < 5 || untouched.length === 0) sell(`sale-${step}`);
    else if (dice < 9) takeBack(pick(sales.filter(hasGoodsLeft)), `refund-${step}`, dice === 5);
    else cancel(pick(untouched));
    expectAllExplained();
  }

  // When everything has come back, nothing is left of it anywhere.
  for (const sale of sales.filter(hasGoodsLeft)) takeBack(sale, `refund-${sale.id}`, true);
  expect(sales.map(({ refunded }) => refunded)).toEqual(sales.map(({ total }) => total));
  expectAllExplained();
  expect(database.selectAll('SELECT DISTINCT on_hand_milli FROM stock_levels')).toEqual([
    { on_hand_milli: stockBefore },
  ]);
  expect(people.map(({ debt, points }) => [debt, points])).toEqual(people.map(() => [0, 0]));
});
