import { expect, test } from 'vitest';
import { computeGoodsReceiptCosts, type DeliveredGoods } from './goods-receipt-costs.ts';
import type { PurchaseTax } from './goods-receipt-input.ts';

const goods = (qtyMilli: number, unitCost: number, change: Partial<DeliveredGoods> = {}): DeliveredGoods => ({
  label: 'Oli',
  qtyMilli,
  damagedQtyMilli: 0,
  unitCost,
  unit: null,
  ...change,
});
const box = { code: 'dus', factorMilli: 12_000 };
const tax = (mode: PurchaseTax['mode'], rateBps = 1100): PurchaseTax => ({ mode, rateBps });
const none = { discount: 0, extraCost: 0, tax: null };
/** Ten pieces at Rp5.000 and two boxes of twelve at Rp60.000. */
const delivery = [goods(10_000, 5000), goods(2000, 60_000, { unit: box })];
const reduced = { discount: 10_001, extraCost: 3000 };

test.each([
  ['nothing but prices', delivery, none, [5000, 5000], 0, 170_000],
  ['tax on top stays out of the costs', delivery, { ...reduced, tax: tax('EXCLUSIVE') }, [4794, 4794], 17_600, 180_599],
  ['tax within the prices is no cost', delivery, { ...reduced, tax: tax('INCLUSIVE') }, [4328, 4328], 15_856, 162_999],
  ['a rate of nothing', delivery, { ...reduced, tax: tax('INCLUSIVE', 0) }, [4794, 4794], 0, 162_999],
  ['a discount of all there is', delivery, { ...none, discount: 170_000, tax: tax('EXCLUSIVE') }, [0, 0], 0, 0],
  [
    'damaged goods are not paid, and bear no freight',
    [goods(10_000, 5000, { damagedQtyMilli: 2000 }), goods(1000, 7000, { damagedQtyMilli: 1000 })],
    { ...none, extraCost: 8000 },
    [6000, 7000],
    0,
    48_000,
  ],
  [
    'freight on free goods goes by their number',
    [goods(3000, 0), goods(1000, 0)],
    { ...none, extraCost: 1000 },
    [250, 250],
    0,
    1000,
  ],
  [
    'the rupiah that is left over goes to the earlier line',
    [goods(1000, 100), goods(1000, 100)],
    { ...none, extraCost: 1 },
    [101, 100],
    0,
    201,
  ],
  ['a box that cannot be split evenly', [goods(1000, 100_000, { unit: box })], none, [8333], 0, 100_000],
])('%s', (_, lines, terms, landed, taxTotal, total) => {
  const costing = computeGoodsReceiptCosts(lines, terms);
  expect(costing.lines.map(({ landedUnitCost }) => landedUnitCost)).toEqual(landed);
  expect(costing).toMatchObject({ taxTotal, total });
});

test('a line is kept in base units, whatever it came in', () => {
  const bottle = { code: 'btl', factorMilli: 375 };
  const { lines } = computeGoodsReceiptCosts([goods(3000, 30_000, { damagedQtyMilli: 500, unit: bottle })], none);
  expect(lines).toEqual([
    {
      label: 'Oli',
      qtyMilli: 1125,
      damagedQtyMilli: 188,
      unitCost: 80_000,
      lineTotal: 75_000,
      landedUnitCost: 80_043,
      uomCode: 'btl',
      uomFactorMilli: 375,
    },
  ]);
});

test.each([
  [[goods(0, 5000)], none, 'Jumlah diterima untuk Oli harus lebih dari 0'],
  [[goods(1000, 5000, { damagedQtyMilli: 1001 })], none, 'Jumlah rusak Oli tidak boleh melebihi jumlah diterima'],
  [delivery, { ...none, discount: 170_001 }, 'Diskon melebihi subtotal'],
])('refuses what cannot be', (lines, terms, message) => {
  expect(() => computeGoodsReceiptCosts(lines, terms)).toThrow(expect.objectContaining({ code: 'INVALID', message }));
});
