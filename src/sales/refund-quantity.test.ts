import { expect, test } from 'vitest';
import { refundQtyText, refundStepMilli, type SoldUnits } from './refund-quantity.ts';

test.each<[string, Partial<SoldUnits>, number, [number, string][]]>([
  [
    'sold by the box',
    { uomCode: 'dus', uomFactorMilli: 12_000, unit: 'pcs' },
    12_000,
    [
      [24_000, '2 dus'],
      [30_000, '30 pcs'],
    ],
  ],
  ['litres', { unit: 'l', isFractional: true }, 500, [[1_500, '1,5 l']]],
  ['without a unit', {}, 1_000, [[3_000, '3']]],
])('goods %s are counted in their way', (_, units, step, texts) => {
  const sold: SoldUnits = { uomCode: null, uomFactorMilli: null, unit: null, isFractional: false, ...units };
  expect(refundStepMilli(sold)).toBe(step);
  expect(texts.map(([qtyMilli]) => [qtyMilli, refundQtyText(sold, qtyMilli)])).toEqual(texts);
});
