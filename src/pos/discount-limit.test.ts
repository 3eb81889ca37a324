import { beforeEach, expect, test } from 'vitest';
import { cartTotals, type DiscountValue } from '../catalog/pricing/cart-totals.ts';
import { addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addCartLine, emptyCart } from './cart.ts';
import { checkCashierDiscountLimit, manualDiscounts } from './discount-limit.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

interface Line {
  price: number;
  promotion?: number;
  off?: number;
}

const rupiah = (value: number): DiscountValue => ({ type: 'AMOUNT', value });

/** A cart that is priced as in a sale, where a line's own discount comes after its promotion. The limit is 10 %. */
function check(lines: Line[], cartOff = 0): string {
  const priced = cartTotals(
    lines.map(({ price, promotion = 0, off = 0 }, index) => ({
      key: `l${index}`,
      unitPrice: price,
      qtyMilli: 1000,
      isTaxable: false,
      discount: rupiah(off),
      promotionDiscount: promotion,
      excluded: false,
    })),
    { cartDiscount: rupiah(cartOff), roundingUnit: 0, taxRateBps: 0, taxInclusive: true },
  );
  const quoted = priced.lines.map((line, index) => ({ ...line, promotionDiscount: lines[index]?.promotion ?? 0 }));
  const discounts = manualDiscounts({ lines: quoted });
  if (discounts.length === 0) return 'none';
  return checkCashierDiscountLimit(store.context, discounts) === 'sales.discount' ? 'allowed' : 'too much';
}

test('a discount is judged by what it is taken from', () => {
  expect(check([{ price: 100_000, off: 10_000 }])).toBe('allowed');
  expect(check([{ price: 100_000, off: 10_001 }])).toBe('too much');
  // A tenth of it is half a rupiah less.
  expect(check([{ price: 34_125, off: 3_413 }])).toBe('allowed');
  expect(check([{ price: 34_125, off: 3_414 }])).toBe('too much');
  // Another line can't make up for it.
  expect(check([{ price: 10_000, off: 5_000 }, { price: 900_000 }])).toBe('too much');
  expect(check([{ price: 100_000, promotion: 20_000, off: 8_000 }])).toBe('allowed');
  expect(check([{ price: 100_000, promotion: 20_000, off: 8_001 }])).toBe('too much');
  expect(check([{ price: 100_000, off: 10_000 }, { price: 10_000 }], 10_000)).toBe('allowed');
  expect(check([{ price: 100_000, off: 10_000 }, { price: 10_000 }], 10_001)).toBe('too much');
});

test('promotions are nobody’s discount', () => {
  expect(check([{ price: 100_000, promotion: 90_000 }])).toBe('none');
});

/** A cart and an order of 100.000 each: another rule is a line here, and holds at every place that shows or checks it. */
test.each([
  { maxBps: 500, off: 5_000, needsSupervisor: false },
  { maxBps: 500, off: 5_001, needsSupervisor: true },
  { maxBps: 0, off: 1, needsSupervisor: true },
])('a discount of $off with a limit of $maxBps', async ({ maxBps, off, needsSupervisor }) => {
  const { pos, serviceOrders } = store.call;
  await store.call.store.saveBusinessProfile({ maxCashierDiscountBps: maxBps });
  const oil = addGoods(store, { name: 'Oli', sellPrice: 100_000, initialStockMilli: 1_000 });
  const order = addOrder(store, { status: 'READY' });
  addOrderLine(store, order, { unit_price: 100_000 });
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));

  const cart = { ...addCartLine(emptyCart, { variantId: oil, uomId: null }), discount: rupiah(off) };
  const choices = { discount: { discount: rupiah(off), reason: 'Langganan' }, useQuota: true };
  expect((await pos.loadCartBill(cart)).needsApproval).toBe(needsSupervisor);
  expect((await serviceOrders.loadPickupBill(order, choices)).needsApproval.discount).toBe(needsSupervisor);

  const payment = { payments: [{ method: 'CASH' as const, amount: 100_000 }], allowPayLater: false };
  const terms = { ...payment, supervisorCredentials: null };
  const settled = await Promise.allSettled([
    pos.sellCart(cart, { ...terms, idempotencyKey: 'sale-1' }),
    serviceOrders.pickUpOrder(order, { ...terms, ...choices, excessMethod: 'CASH', idempotencyKey: 'pickup-1' }),
  ]);
  const outcome = needsSupervisor ? { reason: { code: 'APPROVAL_REQUIRED' } } : { status: 'fulfilled' };
  expect(settled).toMatchObject([outcome, outcome]);
});
