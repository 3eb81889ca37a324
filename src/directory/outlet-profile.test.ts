/*
 * Checks with which profile an outlet appears before and after one has been saved. Most tests
 * write a trade's setting where needed, ask for the profile of a kind of business and compare the
 * fields that matter. They cover the guesses for category, ways of serving and location, and the
 * point from which guessing stops.
 */
import { beforeEach, expect, test } from 'vitest';
import { currentLocationId } from '../core/location.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { writeSetting } from '../core/settings.ts';
import { requireOutletRow } from '../store/outlet-row.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { outletMapProfile } from './outlet-profile.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

/**
 * Lays the given columns over the row of the store's own outlet in memory. The database isn't
 * changed, so a test can ask for several outlets in a row.
 */
function profileOf(businessType: string | null, outlet: RowChange<'locations'> = {}) {
  const { database } = store;
  const row = requireOutletRow(database, currentLocationId(database));
  return outletMapProfile(database, { ...row, ...outlet } as typeof row, businessType);
}

test('a workshop begins as one, where its outlet already lies', () => {
  // The row has a point but no source for it, so the point counts as set by hand.
  expect(profileOf('WORKSHOP', { latitude_e6: -6_914_744, longitude_e6: 107_609_810 })).toMatchObject({
    listed: false,
    group: 'kendaraan',
    types: ['kendaraan.bengkel-motor'],
    serviceModes: ['IN_STORE'],
    hideExact: false,
    countryCode: 'ID',
    latitudeE6: -6_914_744,
    locationSource: 'MANUAL',
  });
  // A source and accuracy that are already known must not be replaced by that guess.
  const sent = { latitude_e6: -6_914_744, longitude_e6: 107_609_810, location_source: 'GPS', location_accuracy_m: 8 };
  expect(profileOf('WORKSHOP', sent)).toMatchObject({ locationSource: 'GPS', locationAccuracyM: 8 });
  // This business has no type in the table, and without a point there is no source either.
  expect(profileOf('UTANG')).toMatchObject({ group: null, types: [], latitudeE6: null, locationSource: null });
});

test('what was saved once is no longer guessed', () => {
  // A country alone is enough to count as saved. The empty `serviceModes` show that the row was
  // read, as a guess would have given IN_STORE.
  expect(profileOf('WORKSHOP', { country_code: 'ID' })).toMatchObject({ group: null, types: [], serviceModes: [] });
});

// In the first case nothing is written, and the usual setting for trips then offers both ways.
test.each([
  [undefined, ['IN_STORE', 'PICKUP', 'DELIVERY']],
  [{ mode: 'NONE' }, ['IN_STORE']],
  [{ mode: 'PICKUP' }, ['IN_STORE', 'PICKUP']],
])('a laundry with the trips %j serves by %j', (trips, serviceModes) => {
  if (trips) writeSetting(store.database, 'laundry.trips', trips);
  expect(profileOf('LAUNDRY').serviceModes).toEqual(serviceModes);
});

test.each([
  ['JASTIP', { serviceModes: ['ONLINE', 'DELIVERY'], hideExact: true }],
  ['CATERING', { serviceModes: ['DELIVERY', 'PICKUP'], hideExact: false }],
])('%s serves in its own way', (businessType, profile) => expect(profileOf(businessType)).toMatchObject(profile));

// Settings are stored out of order to show that the order of the tables decides: ROOM leads
// although PITCH was stored first. For RENTAL the type of PARTY is missing because the limit on
// extra types is reached before it. TRANSPORT alone gives no preset, so the general guess for a
// pet shop remains.
test.each([
  [
    'LODGING',
    { modes: ['PITCH', 'ROOM'] },
    { group: 'inap', types: ['inap.homestay-hotel', 'inap.perkemahan-glamping'], extraTypes: [] },
  ],
  [
    'RENTAL',
    { segments: ['PARTY', 'MOTOR', 'CAMERA', 'CAMPING'] },
    {
      group: 'kendaraan',
      types: ['kendaraan.sewa-kendaraan'],
      extraTypes: ['acara.sewa-kamera', 'acara.sewa-alat-camping'],
    },
  ],
  ['PET', { serviceTypes: ['SHOP', 'BOARDING'] }, { group: 'hewan', extraTypes: ['belanja.pet-shop'] }],
  ['PET', { serviceTypes: ['TRANSPORT'] }, { group: 'hewan', types: ['hewan.pet-grooming'] }],
  ['SALON', { serviceTypes: ['MEN', 'HAIR'] }, { group: 'cakep', types: ['cakep.barbershop', 'cakep.salon'] }],
])('%s with %j begins with what it does', (businessType, setting, profile) => {
  // The setting of a salon is kept under 'care'; for the other three the key is the kind of
  // business in small letters.
  const key = businessType === 'SALON' ? 'care' : (businessType.toLowerCase() as 'lodging' | 'rental' | 'pet');
  writeSetting(store.database, key, setting);
  expect(profileOf(businessType)).toMatchObject(profile);
});
