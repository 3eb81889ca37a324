import { expect, test } from 'vitest';
import { categoryGroups, categoryLabel, groupEntryByCode, hasClassTypes, typeEntryByCode } from './categories.ts';

test('each group has its types in their order', () => {
  const counts = categoryGroups.map(({ code, types }) => [code, types.length]);
  expect(Object.fromEntries(counts)).toEqual({
    makan: 11,
    belanja: 21,
    cakep: 14,
    kinclong: 10,
    kendaraan: 12,
    servis: 7,
    bangun: 8,
    jahit: 4,
    hewan: 3,
    acara: 9,
    belajar: 8,
    sehat: 5,
    'rumah-tangga': 4,
    usaha: 4,
    inap: 5,
    lainnya: 1,
  });
  expect(typeEntryByCode('inap.villa')).toMatchObject({ group: 'inap', label: 'Vila', icon: 'villa', order: 3 });
  expect(typeEntryByCode('sehat.apotek')).toMatchObject({ needsPermit: true, seoSlug: 'apotek' });
  expect(typeEntryByCode('kendaraan.cuci-kendaraan')?.seoTitle).toBe('Cuci motor & mobil');
  expect(groupEntryByCode('belajar')).toMatchObject({ order: 11, seoSlug: 'pendidikan', icon: 'school' });
});

test.each([
  ['makan.warung-makan', 'Warung makan'],
  ['makan', 'Makan & Minum'],
  ['foo', 'foo'],
])('the label of %s is %s', (code, label) => expect(categoryLabel(code)).toBe(label));

test('only education has lessons', () => {
  expect(hasClassTypes(['makan.kafe', 'foo'])).toBe(false);
  expect(hasClassTypes(['makan.kafe', 'belajar.mengaji'])).toBe(true);
});
