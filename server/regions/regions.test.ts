import { readFileSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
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
