import { readFileSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import type { FoundRegionsAnswer, RegionsAnswer } from '../../src/core/server-api/public.ts';
import { parseRegionDataset, searchRegionsOffline } from '../../src/directory/regions/region-dataset.ts';
import { startServer, TestDevice } from '../testing/test-server.ts';
import { regionFile } from './region-files.ts';
import { writeRegionFiles } from './write-region-files.ts';

beforeAll(writeRegionFiles);

test('the app finds the whole country, and the server its villages', async () => {
  const dataset = parseRegionDataset(readFileSync(regionFile, 'utf8'));
  const [yogyakarta] = searchRegionsOffline(dataset, 'yogyakarta');
  expect(yogyakarta?.label).toBe('Daerah Istimewa Yogyakarta');
  const [cibiru] = searchRegionsOffline(dataset, 'Cibiru');
  expect(cibiru?.label).toBe('Cibiru, Kota Bandung, Jawa Barat');

  const { id, code } = cibiru?.area ?? {};
  const nobody = new TestDevice(startServer());
  const villages = await nobody.ask<{ items: object[] }>('GET', `../geo/v1/areas/${id}/subareas`);
  expect(villages.items).toContainEqual({ id: '000000000000003273251002', code: '32.73.25.1002', name: 'Cipadung' });
  expect(await nobody.ask('GET', `../geo/v1/areas/${code}/subareas`)).toEqual(villages);
  expect(await nobody.ask('GET', '../geo/v1/areas/constructor/subareas')).toEqual({ items: [] });
});

test('an outlet abroad finds its country, and there its city with all that the map demands', async () => {
  const nobody = new TestDevice(startServer());
  const countries = await nobody.ask<RegionsAnswer>('GET', '../geo/v1/countries');
  expect(countries.items).toContainEqual({ id: expect.any(String), code: 'SG', name: 'Singapura' });
  expect(countries.items.map(({ code }) => code)).not.toContain('ID');

  const find = async (query: string, country: string) => {
    const address = `../geo/v1/search?q=${encodeURIComponent(query)}&country=${country}&levels=region%2Ccity%2Carea&limit=8`;
    return (await nobody.ask<FoundRegionsAnswer>('GET', address)).items;
  };
  const labels = async (query: string, country: string) => (await find(query, country)).map(({ label }) => label);
  const [johorBahru] = await find('johor-BAHRU', 'MY');
  expect(johorBahru).toEqual({
    ...{ id: 'be40dc43be5e2ac254816b58', code: '', name: 'Johor Bahru', level: 'CITY' },
    ...{ label: 'Johor Bahru, Johor', timezone: 'Asia/Kuala_Lumpur' },
    region: { id: '13c683b809f07eb07428f890', code: '', name: 'Johor' },
  });
  const [singapore] = await find('singapura', 'SG');
  expect(singapore).toMatchObject({ name: 'Singapore', level: 'CITY', region: { name: 'Singapura' } });
  expect(await labels('springfield illinois', 'US')).toEqual(['Springfield, Illinois']);
  expect(await find('constructor', 'constructor')).toEqual([]);
  // Nobody types so fast, and each search keeps the server busy.
  await expect(Promise.all(Array.from({ length: 100 }, () => find('s', 'SG')))).rejects.toThrow('TOO_MANY_REQUESTS');
});
