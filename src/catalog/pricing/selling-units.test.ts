import { expect, test } from 'vitest';
import type { VariantUnitEntry } from '../variant-units.ts';
import { sellingUnitChoices } from './selling-units.ts';

test('offers the base unit first, then what is for sale, each with its own price or that of its contents', () => {
  const box: VariantUnitEntry = {
    id: 'box',
    unitId: 'u',
    code: 'dus',
    name: 'Dus',
    factorMilli: 12_000,
    sellPrice: null,
    barcode: null,
    forSale: true,
    forPurchase: true,
  };
  const sample = { ...box, id: 'sample', factorMilli: 1500, sellPrice: 0 };
  const pallet = { ...box, id: 'pallet', forSale: false };

  expect(sellingUnitChoices([sample, box, pallet], 3_500, null)).toEqual([
    { unit: null, title: 'pcs', subtitle: 'Satuan dasar', price: 3_500 },
    { unit: sample, title: 'Dus (dus)', subtitle: 'Isi 1,5 pcs', price: 0 },
    { unit: box, title: 'Dus (dus)', subtitle: 'Isi 12 pcs', price: 42_000 },
  ]);
});
