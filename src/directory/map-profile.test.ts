import { expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import type { Row } from '../core/schema/contract.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { mapProfileFromRow } from './map-profile.ts';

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
  database.execute("UPDATE locations SET latitude_e6 = 12.9, longitude_e6 = 'timur'");
  const row = database.selectOne<Row<'locations'>>('SELECT * FROM locations') as Row<'locations'>;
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
