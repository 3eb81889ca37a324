/*
 * Runs searchBusinessTypes against the real catalogue of categories, so these tests pin both the
 * matching of words and the order of the results. A change to a label, a keyword or the order of
 * the groups can therefore break them too.
 */
import { expect, test } from 'vitest';
import { searchBusinessTypes } from './search-types.ts';

// Case and accents are folded and a hyphen parts words, so "ROTI-kué" asks for "roti" and "kue"
// together. "!?" leaves no word at all and finds nothing, rather than everything.
test.each([
  ['londri', ['kinclong.laundry-kiloan', 'kinclong.laundry-satuan-dryclean']],
  ['cuci motor', ['kendaraan.cuci-kendaraan']],
  ['boba', ['makan.minuman']],
  ['ROTI-kué', ['makan.bakery-kue']],
  ['!?', []],
  ['zzz', []],
])('"%s" finds %j', (query, codes) => expect(searchBusinessTypes(query)).toEqual(codes));

test('a name comes before what else people call it, and that before the rest of a group', () => {
  expect(searchBusinessTypes('bengkel')).toEqual([
    'kendaraan.bengkel-motor',
    'kendaraan.bengkel-mobil',
    'kendaraan.montir-panggilan',
    'kendaraan.servis-sepeda',
    'bangun.las-kanopi-pagar',
  ]);
  const found = searchBusinessTypes('hewan');
  expect(found.slice(0, 3)).toEqual(['hewan.pet-grooming', 'hewan.penitipan-hewan', 'hewan.dokter-hewan']);
  expect(searchBusinessTypes('kesehatan')).toEqual([
    'sehat.apotek',
    'sehat.klinik',
    'sehat.optik',
    'sehat.fisioterapi',
    'sehat.perawat-home-care',
  ]);
});
