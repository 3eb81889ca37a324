import { expect, test } from 'vitest';
import type { StockOpnameLine } from '../opname-records.ts';
import { countEntries, countOf, countText, expectedMilli, steppedCount, typedCount } from './opname-edits.ts';

const line: StockOpnameLine = {
  id: 'busi',
  name: 'Busi',
  sku: null,
  barcodes: [],
  unitCode: 'pcs',
  isFractional: false,
  systemMilli: 7000,
  countedMilli: null,
  reason: null,
  currentMilli: 7000,
  inWorkMilli: 0,
};

test.each([
  ['', 1, '8'],
  ['', -1, '6'],
  ['abc', 1, '8'],
  ['0', -1, '0'],
  ['99999', 1, '99999'],
] as const)('"%s" one further (%d) is %s', (count, direction, expected) => {
  expect(steppedCount(line, { count }, direction)).toBe(expected);
});

test('litres go by tenths', () => {
  expect(steppedCount({ ...line, isFractional: true }, { count: '1,5' }, 1)).toBe('1,6');
});

test.each([
  ['2.5', 2500],
  ['2,5', 2500],
  ['  ', null],
])('"%s" is saved as %s', (count, countedMilli) => {
  expect(countEntries([line], { busi: { count } })).toEqual([{ lineId: 'busi', countedMilli }]);
});

test.each(['-1', '1.000,5', '123456'])('"%s" is no count', (count) => {
  const refusal = { field: 'busi', message: 'Jumlah dihitung "Busi" tidak valid (contoh: 12 atau 2,5)' };
  expect(() => countEntries([line], { busi: { count } })).toThrow(expect.objectContaining(refusal));
});

test('a stored count that is too long to be typed stays what it is', () => {
  const counted = { ...line, countedMilli: 100_000_000 };
  const edit = { reason: 'pecah' };
  expect([countText(counted, edit), countOf(counted, edit)]).toEqual(['100000', 100_000_000]);
  expect(countEntries([counted, { ...line, id: 'oli' }], { busi: edit })).toEqual([
    { lineId: 'busi', reason: 'pecah' },
  ]);
});

test('a count is compared with what lay there when it was typed, not with what a sale has left since', () => {
  const edit = typedCount(line, '7');
  expect(expectedMilli({ ...line, systemMilli: 5000, currentMilli: 5000 }, edit)).toBe(7000);
  expect(countEntries([line], { busi: edit })).toMatchObject([{ countedAt: edit.countedAt }]);
});
