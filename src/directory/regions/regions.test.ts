/*
 * Tests the region search on both its paths: Indonesian places from a small region file on the
 * device, and foreign places, countries and villages from a faked server. Most tests go through
 * the store's directory calls; the one on loading calls findRegions directly with its own file
 * reader. answerWith sets what the server says and records what it was asked.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { smallRegionFile } from '../../testing/region-file.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { findRegions } from './find-regions.ts';
import { foldForSearch } from './fold-text.ts';
import { parseRegionDataset } from './region-dataset.ts';

let store: TestStore;
// The store is opened anew for each test, so an answer set by answerWith doesn't reach the next
// one.
beforeEach(() => {
  store = openWorkshop();
});

// The last case has one accented letter as a single character and one as a letter plus a combining
// mark. Both must lose the accent, and the space goes too.
test.each([
  ['Kabupaten Bandung', 'kabupatenbandung'],
  ['kabupaten-bandung', 'kabupatenbandung'],
  ['Çé e\u0301', 'cee'],
])('%s is looked for as %s', (text, folded) => expect(foldForSearch(text)).toBe(folded));

// The order follows the score: the level's index, plus 100 without an exact match. For "bandung"
// the two cities score 1 and the shorter name leads, the district Bandung scores 2, Kabupaten
// Bandung Barat 101 and Bandung Kulon 102. One letter and 61 letters fall just outside the
// searchable length of 2 to 60.
test.each([
  // Who is called exactly so comes first, whatever it is.
  [
    'bandung',
    [
      'Kota Bandung, Jawa Barat',
      'Kabupaten Bandung, Jawa Barat',
      'Bandung',
      'Kabupaten Bandung Barat, Jawa Barat',
      'Bandung Kulon, Kota Bandung, Jawa Barat',
    ],
  ],
  ['JA', ['Jakarta', 'Jawa Barat', 'Jàti, Kota Bandung, Jawa Barat']],
  ['daerah khusus', ['Jakarta']],
  ['j', []],
  ['j'.repeat(61), []],
])('"%s" finds %j', async (query, labels) => {
  // No country means Indonesia, so this search stays on the device.
  const found = await store.call.directory.findRegions(query, null);
  expect(found.map(({ label }) => label)).toEqual(labels);
});

test('a place comes with all that is around it', async () => {
  const [found] = await store.call.directory.findRegions('cibi', 'ID');
  // The id is the code without dots, filled up with zeros to 24 digits.
  expect(found).toMatchObject({
    region: { code: '32', name: 'Jawa Barat' },
    city: { code: '32.73', name: 'Kota Bandung' },
    area: { id: '000000000000000000327326', code: '32.73.26', name: 'Cibiru' },
    subarea: null,
  });
});

test('codes have the names under which their places are found', async () => {
  // The unknown code 99 is left out of the answer rather than given an empty name.
  expect(await store.call.directory.nameRegions(['32.73.26', '99'])).toEqual({
    '32.73.26': 'Cibiru, Kota Bandung, Jawa Barat',
  });
});

test('a region file of another format is refused, and read again for the next search', async () => {
  expect(() => parseRegionDataset('{"format":2}')).toThrow('regions-id.json: format 2 tidak dikenal');
  // The reader fails at its first call and delivers the file from the second on.
  const readRegionFile = vi.fn(async () => smallRegionFile).mockRejectedValueOnce(new Error('offline'));
  const services = { ...store.services, readRegionFile };
  await expect(findRegions(services, 'cibiru', null)).rejects.toMatchObject({ code: 'OFFLINE' });
  // Both searches start before the file has been read and must share one load. With the failed
  // attempt that makes two reads; three would mean that the running load isn't reused.
  await Promise.all([findRegions(services, 'cibiru', null), findRegions(services, 'cibiru', null)]);
  expect(readRegionFile).toHaveBeenCalledTimes(2);
});

/** The server says this to all that is asked. */
function answerWith(items?: unknown[]): string[] {
  // The returned list fills as requests arrive, so it is compared after the calls.
  const asked: string[] = [];
  store.server.answer = async (address) => {
    asked.push(address.replace('https://server.test/api/geo/v1', ''));
    return Response.json({ items });
  };
  return asked;
}

const malaysia = { id: 'c', code: 'MY', name: 'Malaysia' };
const selangor = { id: 'a', name: 'Selangor', officialName: 'Selangor Darul Ehsan' };

test('places abroad are found by the server', async () => {
  const klang = { id: 'b', name: 'Klang', region: selangor, country: malaysia, timezone: 'Asia/Kuala_Lumpur' };
  // The second hit has no label or timezone, and the third isn't an object. The damaged one must
  // drop out without costing the others.
  const asked = answerWith([
    { ...klang, level: 'CITY', label: 'Klang, Selangor' },
    { id: 'd', name: 'Kapar', level: 'AREA', subArea: true, parentArea: klang, city: klang, region: selangor },
    'damaged',
  ]);
  const region = { id: 'a', code: '', name: 'Selangor Darul Ehsan' };
  const city = { id: 'b', code: '', name: 'Klang' };
  // Kapar is a village, so its parentArea becomes the area. That is Klang here, hence the same
  // value as the city.
  expect(await store.call.directory.findRegions(' klang & ', 'MY')).toEqual([
    { region, city, area: null, subarea: null, timezone: 'Asia/Kuala_Lumpur', label: 'Klang, Selangor' },
    { region, city, area: city, subarea: { id: 'd', code: '', name: 'Kapar' }, timezone: null, label: 'Kapar' },
  ]);
  // One letter is refused before any request, which is why the next line finds a single address.
  expect(await store.call.directory.findRegions('k', 'MY')).toEqual([]);
  expect(asked).toEqual(['/search?q=klang%20%26&country=MY&levels=region%2Ccity%2Carea&limit=8']);
});

test('countries and villages come from the server, or its absence is explained', async () => {
  const { call } = store;
  // No answer has been set yet, so the server counts as unreachable.
  await expect(call.directory.listOtherCountries()).rejects.toMatchObject({
    code: 'OFFLINE',
    message: 'Tidak ada internet. Wilayah luar negeri dan kelurahan/desa dicari lewat server — coba lagi saat online.',
  });
  // Indonesia is filtered out, and so is ASEAN, whose code is longer than two letters.
  const asked = answerWith([malaysia, { code: 'ID', name: 'Indonesia' }, { code: 'ASEAN' }]);
  expect(await call.directory.listOtherCountries()).toEqual([malaysia]);
  // The id is preferred and its slash encoded, so that it stays one part of the path. The next
  // call has no id and falls back to the code.
  await call.directory.listVillages({ id: 'a/b', code: '32.73.01', name: '' });
  await call.directory.listVillages({ id: null, code: '32.73.01', name: '' });
  expect(asked).toEqual(['/countries', '/areas/a%2Fb/subareas', '/areas/32.73.01/subareas']);
  // Without an argument the key "items" is missing from the JSON altogether, and the result must
  // be an empty list.
  answerWith();
  expect(await call.directory.listOtherCountries()).toEqual([]);
});
