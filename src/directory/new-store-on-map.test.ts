/*
 * Sends the answers of a new store through the real operation and then reads the outlet's row, so
 * that validation, saving and the returned names are tested together. The first test gives
 * everything and expects a listed outlet; the second leaves gaps and expects an unlisted one that
 * still holds what was told.
 */
import { expect, test } from 'vitest';
import { openWorkshop } from '../testing/test-store.ts';
import { type MapAnswers, usualMapAnswers } from './new-store-on-map.ts';

const complete: MapAnswers = {
  ...usualMapAnswers('BOTH'),
  place: {
    label: 'Sukasari, Kota Bandung',
    region: { id: null, code: '32', name: 'Jawa Barat' },
    city: { id: null, code: '32.73', name: 'Kota Bandung' },
    area: { id: null, code: '32.73.01', name: 'Sukasari' },
    subarea: null,
    timezone: 'Asia/Jakarta',
  },
  location: { text: '-6.914744, 107.60981', gps: { latE6: -6_914_744, lngE6: 107_609_810, accuracyM: 8.5 } },
};

const columns =
  'address, public_listed, public_types_json, area_name, latitude_e6, location_source, location_accuracy_m, service_modes_json';

test('a new store that has told everything is on the map at once', async () => {
  const { call, database } = openWorkshop();
  // The address isn't among the answers: it is taken from the business profile.
  database.execute("UPDATE business_profile SET address = 'Jl. Setiabudi 12'");
  expect(await call.directory.putNewStoreOnMap(complete)).toEqual([]);
  // The accuracy of 8.5 m is kept as a whole number, 9.
  expect(database.selectOne(`SELECT ${columns} FROM locations`)).toEqual({
    address: 'Jl. Setiabudi 12',
    public_listed: 1,
    public_types_json: '["kendaraan.bengkel-motor","kendaraan.bengkel-mobil"]',
    area_name: 'Sukasari',
    latitude_e6: -6_914_744,
    location_source: 'GPS',
    location_accuracy_m: 9,
    service_modes_json: '["IN_STORE"]',
  });
});

test('what a new store has told is kept until it tells the rest', async () => {
  const { call, database } = openWorkshop();
  // Region, city and area share the name 'wilayah', so it comes back once, however many of them
  // are missing.
  expect(await call.directory.putNewStoreOnMap(usualMapAnswers('MOTOR'))).toEqual(['wilayah', 'titik lokasi']);
  // Now the place and point are there but the types and ways of serving are empty, so the other
  // two names come back.
  expect(await call.directory.putNewStoreOnMap({ ...complete, types: [], serviceModes: [] })).toEqual([
    'jenis usaha',
    'cara melayani',
  ]);
  expect(database.selectOne(`SELECT ${columns} FROM locations`)).toMatchObject({
    public_listed: 0,
    area_name: 'Sukasari',
    latitude_e6: -6_914_744,
  });
});
