import { expect, test } from 'vitest';
import { cartTotals, type DiscountValue } from '../catalog/pricing/cart-totals.ts';
import { checkCashierDiscountLimit } from './discount-limit.ts';

interface Line {
  price: number;
  promotion?: number;
  off?: number;
}

/** A cart that is priced as in a sale, where a line's own discount comes after its promotion. */
function check(lines: Line[], cartOff = 0, maxBps = 1000): string {
  const rupiah = (value: number): DiscountValue => ({ type: 'AMOUNT', value });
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
  const { exceedsLimit, hasManualDiscount } = checkCashierDiscountLimit({ lines: quoted }, maxBps);
  return exceedsLimit ? 'too much' : hasManualDiscount ? 'allowed' : 'none';
}

test('a discount is judged by what it is taken from', () => {
  expect(check([{ price: 100_000, off: 10_000 }])).toBe('allowed');
  expect(check([{ price: 100_000, off: 10_001 }])).toBe('too much');
  // Another line can't make up for it.
  expect(check([{ price: 10_000, off: 5_000 }, { price: 900_000 }])).toBe('too much');
  expect(check([{ price: 100_000, promotion: 20_000, off: 8_000 }])).toBe('allowed');
  expect(check([{ price: 100_000, promotion: 20_000, off: 8_001 }])).toBe('too much');
  expect(check([{ price: 100_000, off: 10_000 }, { price: 10_000 }], 10_000)).toBe('allowed');
  expect(check([{ price: 100_000, off: 10_000 }, { price: 10_000 }], 10_001)).toBe('too much');
});

test('promotions are nobody’s discount', () => {
  expect(check([{ price: 100_000, promotion: 90_000 }], 0, 0)).toBe('none');
  expect(check([{ price: 100_000 }], 1, 0)).toBe('too much');
});
