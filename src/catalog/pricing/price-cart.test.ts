import { expect, test } from 'vitest';
import type { VariantUnitEntry } from '../variant-units.ts';
import type { ListedVariant, PriceList } from './line-price.ts';
import { priceCart, type SaleTerms } from './price-cart.ts';
import type { PromotionRule } from './promotions.ts';
import type { QuoteRequest, SaleLineInput } from './quote.ts';

const variant = (id: string, price: number): ListedVariant => ({
  id,
  itemType: 'STOCKED_GOOD',
  name: id,
  categoryId: null,
  isTaxable: true,
  sku: null,
  unitCode: 'pcs',
  isDivisible: false,
  price,
  unitCost: 0,
});

const unit = (id: string, more: Partial<VariantUnitEntry>): VariantUnitEntry => ({
  id,
  unitId: id,
  code: id,
  name: id,
  factorMilli: 12_000,
  sellPrice: null,
  barcode: null,
  forSale: true,
  forPurchase: true,
  ...more,
});

const option = { groupName: 'Tambahan', componentVariantId: null, componentQtyMilli: 0 };

const prices: PriceList = {
  variants: new Map([variant('bolt', 5_000), variant('oil', 50_000), variant('fee', 0)].map((it) => [it.id, it])),
  tiers: [
    { variantId: 'oil', minQtyMilli: 24_000, price: 45_000 },
    { variantId: 'oil', minQtyMilli: 0, price: 60_000 },
  ],
  units: new Map([
    ['bolt', [unit('dus', {}), unit('palet', { forSale: false })]],
    ['oil', [unit('peti', { sellPrice: 620_000 }), unit('krat', { sellPrice: 520_000 })]],
  ]),
  modifiers: new Map([
    ['wax', { ...option, optionId: 'wax', name: 'Wax', priceDelta: 10_000 }],
    ['foam', { ...option, optionId: 'foam', name: 'Busa', priceDelta: 2_000 }],
  ]),
  carePrices: new Map([
    ['oil|budi', 55_000],
    ['oil|siti', 0],
  ]),
};

const terms = (more: Partial<SaleTerms> = {}): SaleTerms => ({
  at: new Date('2026-01-02T12:00'),
  prices,
  promotions: [],
  hookPrices: new Map([['free', 0]]),
  hookLabels: new Map(),
  hookDiscounts: [],
  roundingUnit: 0,
  taxRateBps: 0,
  taxInclusive: true,
  ...more,
});

const options = { modifierOptionIds: ['wax', 'foam'] };

test.each<{ name: string; line: Partial<SaleLineInput>; unitPrice: number; basePrice?: number; qtyMilli?: number }>([
  { name: 'loose goods', line: { variantId: 'bolt', qtyMilli: 2500 }, unitPrice: 5_000, qtyMilli: 2500 },
  {
    name: 'a box without a price of its own',
    line: { variantId: 'bolt', uomId: 'dus', qtyMilli: 2000 },
    unitPrice: 60_000,
    qtyMilli: 24_000,
  },
  { name: 'one piece too few for a tier', line: { variantId: 'oil', qtyMilli: 23_000 }, unitPrice: 50_000 },
  { name: 'enough for a tier', line: { variantId: 'oil', qtyMilli: 24_000 }, unitPrice: 45_000, basePrice: 50_000 },
  {
    name: 'a box above the price of its contents',
    line: { variantId: 'oil', uomId: 'peti', qtyMilli: 1000 },
    unitPrice: 620_000,
  },
  {
    name: 'boxes that reach a tier',
    line: { variantId: 'oil', uomId: 'peti', qtyMilli: 2000 },
    unitPrice: 540_000,
    basePrice: 620_000,
  },
  {
    name: 'boxes that are cheaper than the tier',
    line: { variantId: 'oil', uomId: 'krat', qtyMilli: 2000 },
    unitPrice: 520_000,
  },
  { name: 'work of a certain person', line: { variantId: 'oil', staffUserId: 'budi' }, unitPrice: 55_000 },
  { name: 'work that somebody does for nothing', line: { variantId: 'oil', staffUserId: 'siti' }, unitPrice: 0 },
  { name: 'options', line: { variantId: 'bolt', ...options }, unitPrice: 17_000, basePrice: 5_000 },
  {
    name: 'options at a given sum',
    line: { variantId: 'bolt', ...options, presetModifierTotal: 500 },
    unitPrice: 5_500,
  },
  {
    name: 'options on a fixed price',
    line: { variantId: 'bolt', ...options, priceOverride: 20_000 },
    unitPrice: 32_000,
  },
  {
    name: "options under a hook's price",
    line: { variantId: 'bolt', ...options, priceOverride: 20_000, key: 'free' },
    unitPrice: 0,
  },
])('$name: $unitPrice', ({ name: _, line, ...expected }) => {
  const request = { lines: [{ key: 'l0', variantId: '', qtyMilli: 1000, ...line }] };
  expect(priceCart(request, terms()).lines[0]).toMatchObject(expected);
});

test.each([
  { line: { variantId: 'gone' }, message: 'Produk tidak ditemukan di katalog' },
  { line: { variantId: 'bolt', modifierOptionIds: ['gone'] }, message: 'Pilihan tambahan (modifier) tidak ditemukan' },
  { line: { variantId: 'oil', uomId: 'dus' }, message: 'Satuan jual tidak ditemukan untuk produk ini' },
  { line: { variantId: 'bolt', uomId: 'palet' }, message: 'Satuan jual tidak ditemukan untuk produk ini' },
  { line: { variantId: 'bolt', uomId: 'dus', qtyMilli: 1500 }, message: 'Jumlah dus harus bilangan bulat' },
])('refused: $message', ({ line, message }) => {
  const request = { lines: [{ key: 'l0', qtyMilli: 1000, ...line }] };
  expect(() => priceCart(request, terms())).toThrow(expect.objectContaining({ code: 'INVALID', message }));
});

const tenPercent: PromotionRule = {
  id: 'ten',
  name: 'Promo oli',
  type: 'PERCENT_OFF',
  scope: 'ALL',
  targetIds: new Set(),
  value: 1000,
};

test('promotions, fixed reductions and hooks share a line, and what is excluded takes none of them', () => {
  const request: QuoteRequest = {
    lines: [
      { key: 'l0', variantId: 'oil', qtyMilli: 2000, discount: { type: 'AMOUNT', value: 5_000 } },
      { key: 'l1', variantId: 'bolt', qtyMilli: 1000, fixedReduction: 4_000, note: 'Kuota' },
      { key: 'fee:0', variantId: 'fee', qtyMilli: 1000, priceOverride: 7_000, fixedReduction: 7_000 },
    ],
    cartDiscount: { type: 'PERCENT', value: 5000 },
    promotionExcludedKeys: new Set(['fee:0']),
  };
  const asked: unknown[] = [];
  const quote = priceCart(
    request,
    terms({
      promotions: [tenPercent],
      hookLabels: new Map([['l1', 'Paket cuci']]),
      hookDiscounts: [
        () => null,
        () => ({ label: 'Voucher A', amounts: new Map([['l0', 15_000]]) }),
        (lines) => {
          asked.push(...lines);
          return { label: 'Voucher B', amounts: new Map(['l0', 'l1', 'fee:0'].map((key) => [key, 3_000])) };
        },
        () => ({ label: 'Voucher C', amounts: new Map([['l1', 1]]) }),
      ],
    }),
  );

  expect(asked).toEqual([
    { key: 'l0', variantId: 'oil', gross: 100_000, alreadyDiscounted: 25_000 },
    { key: 'l1', variantId: 'bolt', gross: 5_000, alreadyDiscounted: 4_000 },
  ]);
  expect(quote).toMatchObject({
    promotions: [{ id: 'ten', label: 'Promo oli', amount: 10_000 }],
    hookDiscounts: [
      { label: 'Voucher A', amount: 15_000 },
      { label: 'Voucher B', amount: 4_000 },
      { label: 'Voucher C', amount: 0 },
    ],
    lines: [
      { promotionId: 'ten', promotionDiscount: 28_000, lineDiscount: 33_000, cartDiscountShare: 33_500, total: 33_500 },
      { promotionId: null, promotionLabel: 'Paket cuci', promotionDiscount: 5_000, note: 'Kuota', total: 0 },
      { promotionLabel: null, lineDiscount: 0, cartDiscountShare: 0, total: 7_000 },
    ],
    grandTotal: 40_500,
  });
});

test('a promotion counts pieces and their price, also when boxes are sold', () => {
  const buyTenGetTwo = { ...tenPercent, type: 'BUY_X_GET_Y', buyQty: 10, getQty: 2 };
  const request = { lines: [{ key: 'l0', variantId: 'bolt', uomId: 'dus', qtyMilli: 3000 }] };
  expect(priceCart(request, terms({ promotions: [buyTenGetTwo] })).discountTotal).toBe(30_000);
});

const voucher = { label: 'Voucher Hemat', amounts: new Map([['l0', 1_000]]) };

test.each([
  { couponCode: ' ,; ', applied: null },
  { couponCode: 'oli10', applied: true },
  { couponCode: 'lain', applied: false },
  { couponCode: 'lain', hook: voucher, applied: true },
  { couponCode: 'hemat, OLI10 oli10', hook: voucher, applied: true },
  { couponCode: 'hemat lain', hook: voucher, applied: false },
  { couponCode: 'a b c oli10', applied: false },
])('coupon text "$couponCode" took effect: $applied', ({ couponCode, hook, applied }) => {
  const request = { lines: [{ key: 'l0', variantId: 'oil', qtyMilli: 1000 }], couponCode };
  const sale = terms({ promotions: [{ ...tenPercent, code: 'Oli10' }], hookDiscounts: hook ? [() => hook] : [] });
  expect(priceCart(request, sale).couponApplied).toBe(applied);
});
