/*
 * Tests the way from a stored profile to form fields and back, and the problems reported for what
 * was typed. The tests start from one stored profile and its untouched fields, and overwrite the
 * fields that matter to the case.
 */
import { expect, test } from 'vitest';
import type { MapProfile } from './map-profile.ts';
import { newMapProfile } from './new-profile.ts';
import { type ProfileFields, profileFields, profileFromFields, profileProblems } from './profile-fields.ts';

const stored: MapProfile = {
  ...newMapProfile('WORKSHOP'),
  name: 'Bengkel Maju',
  serviceRadiusM: 2500,
  serviceAreas: ['32.73'],
  latitudeE6: -6_914_744,
  longitudeE6: 107_609_810,
  locationSource: 'GPS',
  locationAccuracyM: 8,
  social: { instagram: 'maju', tiktok: undefined, website: undefined },
  tempClosedUntil: '2026-10-19',
  tempClosedNote: 'Libur',
};
const editor = { profile: stored, address: null, outletType: 'STORE' };
const known = profileFields(editor);

// The stored 2500 metres show as 2,5 kilometres and must come back as 2500. Links that weren't set
// return as empty texts, hence the separate social object.
test('a form that nobody touches changes nothing', () => {
  expect(known).toMatchObject({ serviceRadiusM: '2,5', location: { text: '-6.914744, 107.609810' } });
  const social = { instagram: 'maju', tiktok: '', website: '' };
  expect(profileFromFields(known, stored)).toEqual({ ...stored, social });
  expect(profileProblems(known, editor)).toEqual({});
});

// Each case gives its name, the typed fields and the part of the profile expected from them. They
// cover values that are dropped or kept depending on another field, such as class formats, which
// need a teaching type.
test.each<[string, Partial<ProfileFields>, Partial<MapProfile>]>([
  ['without its day, a closing has no note', { tempClosedUntil: null }, { tempClosedNote: null }],
  [
    'only what has no category of its own suggests one',
    { categorySuggestion: 'Gamelan' },
    { categorySuggestion: null },
  ],
  [
    'such a suggestion is kept',
    { group: 'lainnya', categorySuggestion: ' Gamelan ' },
    { categorySuggestion: 'Gamelan' },
  ],
  ['a workshop gives no lessons', { classFormats: ['PRIVATE'] }, { classFormats: [] }],
  ['a teacher does', { extraTypes: ['belajar.les-musik'], classFormats: ['PRIVATE'] }, { classFormats: ['PRIVATE'] }],
  ['in Indonesia the place tells the time', { timezone: 'Asia/Tokyo' }, { timezone: null }],
])('%s', (_, typed, profile) => expect(profileFromFields({ ...known, ...typed }, stored)).toMatchObject(profile));

test('all problems show at once, each at its field', () => {
  // Three fields are wrong at once, to show that checking doesn't stop at the first.
  const typed = { ...known, serviceRadiusM: 'dekat', postalCode: '12', location: { text: 'masjid', gps: null } };
  expect(profileProblems(typed, editor)).toEqual({
    serviceRadiusM: 'Jarak layanan dalam km, mis. 5',
    postalCode: 'Kode pos harus 5 angka',
    location: 'Format tidak dikenal. Contoh: -6.914744, 107.609810',
  });
  // The coordinates are fine but the accuracy of 150 km isn't. The form has no field for accuracy,
  // so the message appears at the location.
  const gps = { latE6: -6_914_744, lngE6: 107_609_810, accuracyM: 150_000 };
  const vague = { ...known, location: { text: '-6.914744, 107.609810', gps } };
  expect(profileProblems(vague, editor)).toEqual({ location: 'Akurasi GPS tidak valid' });
});
