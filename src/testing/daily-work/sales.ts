/*
 * Random steps that sell goods and then deal with the result: confirming payments, taking goods
 * back, voiding, and paying debts. The selling steps need goods and a customer who is not merged
 * away. The follow-up steps find their work by status in the store's tables, so they fail with a
 * not-found error until a sale, pending payment or open debt exists.
 */
import { uuidV7 } from '../../core/ids.ts';
import { emptyCart } from '../../pos/cart.ts';
import { oneOf } from '../seeded-random.ts';
import { sell, takeBack } from '../test-sales.ts';
import { some, thousands, type Work } from './work.ts';

/** Sales, and what becomes of them. */
export const salesWork: readonly Work[] = [
  function sellForCash(store, random) {
    const goods = [1, 2].map(() => some(store, random, 'item_variants').id);
    return sell(
      store,
      [...new Set(goods)].map((id) => [id, thousands(random, 4)]),
      { customerId: some(store, random, 'customers', 'merged_into IS NULL').id },
    );
  },
  function sellOnCredit(store, random) {
    const { id } = some(store, random, 'item_variants');
    const customer = some(store, random, 'customers', 'merged_into IS NULL');
    return sell(store, [[id, thousands(random, 4)]], {
      customerId: customer.id,
      payments: [{ method: oneOf(random, ['CASH', 'TRANSFER']), amount: 1000, verificationStatus: 'PENDING' }],
    });
  },
  function checkTransfer(store, random) {
    const { id } = some(store, random, 'payments', "verification_status = 'PENDING'");
    return store.call.sales.markPaymentReceived(id);
  },
  async function payFromBalance(store, random) {
    const { id: variantId } = some(store, random, 'item_variants');
    const customerId = some(store, random, 'customers', 'merged_into IS NULL').id;
    const cart = { ...emptyCart, customerId, lines: [{ variantId, uomId: null, qtyMilli: 1000, discount: null }] };
    // The price is asked first because the payment below must name an exact amount. The quote uses
    // the same variant, quantity and customer as the cart, so that both come to the same total.
    const { grandTotal } = await store.call.catalog.quoteCart({
      lines: [{ key: '', variantId, qtyMilli: 1000 }],
      customerId,
    });
    return store.call.pos.sellCart(cart, {
      payments: [{ method: 'STORE_CREDIT', amount: grandTotal }],
      idempotencyKey: uuidV7(),
      allowPayLater: false,
      supervisorCredentials: null,
    });
  },
  function takeGoodsBack(store, random) {
    const { id: saleId } = some(store, random, 'sales', "status = 'COMPLETED'");
    const items = store.database.selectAll<{ id: string }>('SELECT id FROM sale_items WHERE sale_id = ?', [saleId]);
    // The returned object needs just the sale's id and those of its items, so the cast stands in
    // for the full result of a sale.
    const sale = { saleId, itemIds: items.map(({ id }) => id) } as Parameters<typeof takeBack>[1];
    // One entry of 1000 goes back, under key 0 or 1, and the goods are restocked in two draws of
    // three.
    return takeBack(store, sale, { [random(2)]: 1000 }, { restock: random(3) > 0 });
  },
  function voidSale(store, random) {
    // Limited to completed sales of a shift that is still open, so a sale without a shift or from
    // a closed one is not picked.
    const { id } = some(
      store,
      random,
      'sales',
      `status = 'COMPLETED' AND shift_id IN (SELECT id FROM shifts WHERE status = 'OPEN')`,
    );
    return store.call.sales.voidSale(id, 'Salah input');
  },
  function payDebt(store, random) {
    const { id, amount, paid_amount } = some(store, random, 'receivables', "status = 'OPEN' AND amount > paid_amount");
    // Pays from 1 up to what is still owed: with 5000 owed and 2000 paid, 1 to 3000. The condition
    // above keeps the difference at 1 or more.
    const payment = { receivableId: id, amount: 1 + random(amount - paid_amount), method: 'CASH', note: '' };
    return store.call.receivables.payReceivable(payment);
  },
];
