import { expect, test } from 'vitest';
import { lineDiscountLabel, modifierNames, taxLineLabel } from './receipt-labels.ts';

test.each([
  [0, false, 'PPN', 'PPN (eksklusif)'],
  [1100, true, ' PB1 ', 'PB1 11% (inklusif)'],
  [1125, false, '', 'PPN 11,25% (eksklusif)'],
])('a tax of %i basis points', (rateBps, inclusive, label, text) => {
  expect(taxLineLabel(rateBps, inclusive, label)).toBe(text);
});

test('only a discount of the member programme has a name', () => {
  const tierNames = new Map([['GOLD', 'Emas']]);
  const labels = ['tier:GOLD', 'tier:OLD', 'promo', null].map((id) => lineDiscountLabel(id, tierNames));
  expect(labels).toEqual(['Diskon member Emas', 'Diskon member OLD', 'Diskon', 'Diskon']);
});

test('damaged options are left out', () => {
  expect(modifierNames('[{"name":"Cepat"},{"name":""},{},7]')).toEqual(['Cepat']);
  expect([null, '', '{', '{"name":"Cepat"}'].flatMap(modifierNames)).toEqual([]);
});
