/*
 * Covers both directions between a row of locations and a profile. The first test damages a real
 * row and reads it, to show that one bad column doesn't spoil the others. The other tests only
 * write: they replace a few fields of a new workshop profile and look at the resulting columns.
 */
import { expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import type { Row } from '../core/schema/contract.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { type MapProfile, mapProfileFromRow, mapProfileToColumns } from './map-profile.ts';
import { newMapProfile } from './new-profile.ts';

test('a profile is read from its columns, whatever state another device left them in', () => {
  const { database } = openWorkshop();
  const change = {
    public_listed: 2,
    public_types_json: '["kendaraan.bengkel-motor", 7]',
    amenities_json: '[broken',
    social_json: '{"instagram": "", "website": "https://bengkel.example", "telegram": "ani"}',
    region_code: '32',
    region_name: 'Jawa Barat',
    city_id: '0123456789abcdef01234567',
    area_name: 'Cibiru',
  };
  updateWhere(database, 'locations', change, '1', []);
  // A fraction is cut off, so 12.9 reads as 12; a text is no finite number and reads as null.
  database.execute("UPDATE locations SET latitude_e6 = 12.9, longitude_e6 = 'timur'");
  const row = database.selectOne<Row<'locations'>>('SELECT * FROM locations') as Row<'locations'>;
  // Only 1 means listed, so 2 reads as false. The 7 drops out of the types, and the area is null
  // because a name without an id or a code doesn't make a region.
  expect(mapProfileFromRow(row)).toMatchObject({
    listed: false,
    types: ['kendaraan.bengkel-motor'],
    amenities: [],
    latitudeE6: 12,
    longitudeE6: null,
    social: { website: 'https://bengkel.example' },
    region: { id: null, code: '32', name: 'Jawa Barat' },
    city: { id: '0123456789abcdef01234567', code: '', name: '' },
    area: null,
  });
});

const columnsOf = (change: Partial<MapProfile>) => mapProfileToColumns({ ...newMapProfile('WORKSHOP'), ...change });

test('a profile is stored tidily', () => {
  const columns = columnsOf({
    types: [],
    name: '  Bengkel Ani ',
    description: ' ',
    whatsapp: '0812-3456-7890',
    social: { instagram: ' @bengkel.ani', tiktok: '@', website: ' https://bengkel.example/@ani ' },
    city: { id: ' ', code: ' ', name: 'Bandung' },
    area: { id: null, code: '32.73.01 ', name: ' Sukasari' },
  });
  expect(columns).toMatchObject({
    public_types_json: null,
    public_name: 'Bengkel Ani',
    public_description: null,
    whatsapp: '+6281234567890',
    social_json: '{"instagram":"bengkel.ani","website":"https://bengkel.example/@ani"}',
    city_id: null,
    city_code: null,
    city_name: null,
    area_id: null,
    area_code: '32.73.01',
    area_name: 'Sukasari',
  });
});

// The profile's own timezone counts only for "MY", where it is trimmed. In Indonesia, which a null
// country is taken for, the region code decides, and an empty code gives null instead of falling
// back.
test.each([
  ['ID', '91', 'Asia/Jayapura'],
  ['ID', '73', 'Asia/Makassar'],
  [null, '62', 'Asia/Jakarta'],
  ['ID', '', null],
  ['MY', '', 'Asia/Kuala_Lumpur'],
])('in %s, region "%s", the clock is that of %s', (countryCode, code, timezone) => {
  const region = { id: null, code, name: '' };
  expect(columnsOf({ countryCode, region, timezone: ' Asia/Kuala_Lumpur' }).timezone).toBe(timezone);
});
