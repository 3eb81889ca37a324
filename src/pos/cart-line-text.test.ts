import { expect, test } from 'vitest';
import { cartLineDetails } from './cart-line-text.ts';
import type { PricedCartLine } from './cashier-cart.ts';

const plain = {
  itemType: 'STOCKED_GOOD',
  enteredQtyMilli: 1500,
  uomCode: null,
  unitPrice: 20_000,
  lineDiscount: 0,
  promotionDiscount: 0,
  promotionLabel: null,
  shortStockMilli: null,
};

test.each<[Partial<PricedCartLine>, string[]]>([
  [{}, ['1,5 × Rp20.000']],
  [{ uomCode: 'box', enteredQtyMilli: 2000, shortStockMilli: 0 }, ['2 box × Rp20.000', 'Stok tinggal 0']],
  [
    { promotionDiscount: 5000, promotionLabel: 'Promo Juni', lineDiscount: 6000 },
    ['1,5 × Rp20.000', 'Promo Juni −Rp5.000', 'Diskon −Rp1.000'],
  ],
  [
    { itemType: 'COMPOSITE', promotionDiscount: 5000, lineDiscount: 5000 },
    ['1,5 × Rp20.000', 'Paket: isi dipotong dari stok', 'Potongan −Rp5.000'],
  ],
])('%j', (change, details) => {
  expect(cartLineDetails({ ...plain, ...change } as PricedCartLine)).toEqual(details);
});
