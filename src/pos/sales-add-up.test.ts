import { expect, test } from 'vitest';
import { addCustomerCredit, customerCreditBalance } from '../customers/store-credit.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addProduct, goods } from '../testing/test-products.ts';
import { openWorkshop } from '../testing/test-store.ts';
import type { SaleCheckoutRequest } from './sale-check.ts';
import type { PaymentInput } from './tender.ts';

test.each([1, 2, 3])('hundreds of sales leave no stock, money or debt unexplained (%i)', async (seed) => {
  const store = openWorkshop();
  const { database, context, call } = store;
  const random = seededRandom(seed);
  const pick = <Value>(values: readonly Value[]): Value => values[random(values.length)] as Value;

  database.execute('UPDATE business_profile SET tax_rate_bps = 1100, tax_inclusive = 0, rounding_unit = 100');
  const add = (product: Parameters<typeof addProduct>[1]) => String(addProduct(store, product).variantIds[0]);
  const parts = [7_350, 48_000, 125_500].map((sellPrice, index) =>
    add(goods({ name: `Barang ${index}`, sellPrice, costPrice: sellPrice - 3_333, initialStockMilli: 90_000 })),
  );
  const components = parts.map((componentVariantId, index) => ({ componentVariantId, qtyMilli: 333 * (index + 1) }));
  const products = [...parts, add(goods({ name: 'Paket', itemType: 'COMPOSITE', sellPrice: 99_000, components }))];
  const customers = ['Budi', 'Citra', 'Dewi'].map((name) => addCustomer(store, name));

  // What should be there, kept apart from the app's own sums.
  const money = { cash: 0, bank: 0 };
  const credit = new Map(customers.map((id) => [id, 0]));
  const debt = new Map(customers.map((id) => [id, 0]));
  const addTo = (sums: Map<string, number>, id: string, amount: number) => sums.set(id, (sums.get(id) ?? 0) + amount);

  for (let count = 0; count < 150; count++) {
    const customerId = pick(customers);
    if (random(4) === 0) {
      const amount = 1_000 * (1 + random(200));
      addCustomerCredit(context, { customerId, amount, kind: 'TOPUP', refType: 'topup', note: '' });
      addTo(credit, customerId, amount);
    }
    const cart = {
      lines: Array.from({ length: 1 + random(4) }, (_, index) => ({
        key: `l${index}`,
        variantId: pick(products),
        qtyMilli: 250 * (1 + random(12)),
      })),
      cartDiscount: pick([null, { type: 'PERCENT', value: random(3000) } as const]),
      customerId,
    };
    const { grandTotal } = await call.quoteCart(cart);
    const fromCredit = random(2) * Math.min(grandTotal, credit.get(customerId) ?? 0);
    const transfer = random(2) * random(grandTotal - fromCredit + 1);
    const left = grandTotal - fromCredit - transfer;
    const cash = pick([0, left, random(left + 1), left + 50_000]);
    const change = Math.max(0, cash - left);
    const payments: PaymentInput[] = [
      { method: 'STORE_CREDIT', amount: fromCredit },
      { method: 'CASH', amount: Math.trunc(cash / 2) },
      { method: 'TRANSFER', amount: transfer },
      { method: 'CASH', amount: cash - Math.trunc(cash / 2) },
    ];
    const request: SaleCheckoutRequest = { ...cart, payments, idempotencyKey: `${count}`, allowPayLater: true };
    const posted = await call.postSale(request);
    expect(posted).toMatchObject({ grandTotal, changeAmount: change, dueAmount: left - cash + change });

    money.cash += cash - change;
    money.bank += transfer;
    addTo(credit, customerId, -fromCredit);
    addTo(debt, customerId, posted.dueAmount);
  }

  const moved = database.selectAll<{ stock: number; moved: number; sold: number }>(
    `SELECT l.on_hand_milli AS stock, sum(m.qty_milli) AS moved FROM stock_levels l
     JOIN stock_movements m ON m.variant_id = l.variant_id AND m.location_id = l.location_id GROUP BY l.variant_id`,
  );
  expect(moved.length).toBe(parts.length);
  for (const { stock, moved: sum } of moved) expect(stock).toBe(sum);
  for (const id of parts) {
    const sold = database.selectOne<{ qty: number }>(
      `SELECT sum(CASE WHEN i.variant_id = ?1 THEN i.qty_milli
         ELSE round(i.qty_milli * (SELECT value ->> 'qtyMilli' FROM json_each(i.components_json) WHERE value ->> 'variantId' = ?1) / 1000.0) END) AS qty
       FROM sale_items i`,
      [id],
    );
    const level = database.selectOne<{ qty: number }>(
      'SELECT on_hand_milli AS qty FROM stock_levels WHERE variant_id = ?',
      [id],
    );
    expect(level?.qty).toBe(90_000 - (sold?.qty ?? 0));
  }

  const accounts = await call.listCashAccounts();
  expect(accounts.map(({ type, balance }) => [type, balance])).toEqual([
    ['CASH_DRAWER', money.cash],
    ['BANK', money.bank],
  ]);
  for (const id of customers) {
    expect(customerCreditBalance(database, id)).toBe(credit.get(id));
    const owed = database.selectOne(
      `SELECT coalesce(sum(r.amount), 0) AS receivables, coalesce(sum(s.due_amount), 0) AS sales
       FROM sales s LEFT JOIN receivables r ON r.sale_id = s.id WHERE s.customer_id = ?`,
      [id],
    );
    expect(owed).toEqual({ receivables: debt.get(id), sales: debt.get(id) });
  }
});
