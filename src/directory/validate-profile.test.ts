/*
 * Checks validateMapProfile by laying small changes over one complete, listed profile and
 * comparing the whole list of problems. Since the lists must be equal, an additional message or
 * another order fails a test just as a missing one does. The first test covers an empty profile,
 * the tables after it what is accepted and what is refused.
 */
import { expect, test } from 'vitest';
import type { MapProfile, RegionRef } from './map-profile.ts';
import { newMapProfile } from './new-profile.ts';
import { validateMapProfile } from './validate-profile.ts';

/**
 * Places in Indonesia are given by code, those abroad by id, which is why the id may be left out
 * here.
 */
const place = (code: string, name: string, id: string | null = null): RegionRef => ({ id, code, name });
/**
 * The codes nest: 32.73.01 begins with 32.73, and that with 32. The cases about a wrong parent
 * break exactly this chain.
 */
const region = place('32', 'Jawa Barat');
const city = place('32.73', 'Kota Bandung');
const area = place('32.73.01', 'Sukasari');

/**
 * Must be free of problems by itself, or each case below would report more than its own change.
 * Coordinates are whole millionths of a degree: -6_914_744 is −6.914744°.
 */
const complete: MapProfile = {
  ...newMapProfile('WORKSHOP'),
  listed: true,
  region,
  city,
  area,
  latitudeE6: -6_914_744,
  longitudeE6: 107_609_810,
};

/**
 * The outlet is a plain store, so the warehouse rule stays out of these cases.
 */
const messages = (change: Partial<MapProfile>) =>
  validateMapProfile({ ...complete, ...change }, 'STORE').map(({ field, message }) => `${field}: ${message}`);

test('an empty profile may wait, but not be shown', () => {
  // Service modes and country are emptied explicitly, whatever a new profile starts with, so that
  // their REQUIRED problems show up too.
  const empty = { ...newMapProfile(null), serviceModes: [], countryCode: null };
  expect(validateMapProfile(empty, 'WAREHOUSE')).toEqual([]);
  const problems = validateMapProfile({ ...empty, listed: true }, 'WAREHOUSE');
  expect(problems.map(({ field, code }) => `${field} ${code}`)).toEqual([
    'listed WAREHOUSE',
    'group REQUIRED',
    'types REQUIRED',
    'serviceModes REQUIRED',
    'countryCode REQUIRED',
    'region REQUIRED',
    'city REQUIRED',
    'area REQUIRED',
    'location REQUIRED',
  ]);
});

/**
 * Has 24 hexadecimal digits. Places abroad carry such an id and an empty code, and may do without
 * an area.
 */
const hexId = '0123456789abcdef01234567';
const abroad = {
  countryCode: 'MY',
  region: place('', 'Selangor', hexId),
  city: place('', 'Klang', hexId),
  area: null,
  latitudeE6: 3_044_900,
  longitudeE6: 101_445_600,
};

// Several cases sit right on a limit: 30 letters after the @, a radius of 200 km, a leap day. The
// 80 pictograms take 160 units in a JavaScript string, so they pass only because letters are
// counted as people do.
test.each<[Partial<MapProfile>]>([
  [{}],
  [abroad],
  [{ types: ['kendaraan.aki', 'kendaraan.derek'], extraTypes: ['belajar.les-akademik'], classFormats: ['PRIVATE'] }],
  [{ serviceModes: ['ONLINE'], latitudeE6: null, longitudeE6: null }],
  [{ social: { instagram: `@${'a'.repeat(30)}`, website: 'HTTPS://bengkel.example' } }],
  [{ name: '🛠'.repeat(80), tempClosedUntil: '2024-02-29' }],
  [{ serviceRadiusM: 200_000, serviceAreas: ['32', '32.73', '32.73.01.1001'] }],
])('nothing is wrong with %j', (change) => expect(messages(change)).toEqual([]));

// Some cases trip several rules at once. The 29 generated areas run from 32.10 to 32.38; with two
// more there are 31, one over the limit, of which one is a repetition and one malformed. Of the
// three additional types, the first shares the main group, and the second, already a main type, is
// reported as chosen twice and not for its group as well.
test.each<[Partial<MapProfile>, ...string[]]>([
  [{ group: 'foo' }, 'group: Kategori tidak dikenal: foo'],
  [{ types: ['foo'] }, 'types: Jenis usaha tidak dikenal: foo'],
  [
    { types: ['kendaraan.aki', 'belanja.grosir'] },
    'types: Grosir bukan bagian dari Kendaraan — pilih di "Juga melayani"',
  ],
  [
    { types: ['kendaraan.aki'], extraTypes: ['kendaraan.derek', 'kendaraan.aki', 'makan.kafe'] },
    'extraTypes: "Juga melayani" maksimal 2 jenis',
    'extraTypes: Derek termasuk Kendaraan — pilih di jenis usaha utama',
    'extraTypes: Aki dipilih dua kali',
  ],
  [{ name: 'a'.repeat(81) }, 'name: Nama tampil maksimal 80 huruf'],
  [
    { serviceModes: ['IN_STORE', 'IN_STORE', 'FAX'] },
    'serviceModes: Di tempat dipilih dua kali',
    'serviceModes: Cara melayani tidak dikenal: FAX',
  ],
  [{ classFormats: ['PRIVATE'] }, 'classFormats: Privat / kelompok hanya untuk kategori Pendidikan'],
  [{ serviceRadiusM: 0 }, 'serviceRadiusM: Jarak layanan 1 m – 200 km'],
  [{ serviceRadiusM: 1.5 }, 'serviceRadiusM: Jarak layanan 1 m – 200 km'],
  [
    { serviceAreas: [...Array.from({ length: 29 }, (_, index) => `32.${index + 10}`), '32.10', '3273'] },
    'serviceAreas: Area layanan maksimal 30',
    'serviceAreas: Area 32.10 dipilih dua kali',
    'serviceAreas: Kode wilayah tidak valid: 3273',
  ],
  [{ city: place('32.74', 'Kota Cirebon') }, 'area: Sukasari tidak berada di kabupaten/kota yang dipilih'],
  [{ region: null }, 'region: Pilih provinsi', 'city: Kota Bandung tidak berada di provinsi yang dipilih'],
  [
    { region: place('3x', 'Jawa'), city: null, area: null },
    'region: Kode provinsi tidak valid: 3x',
    'city: Pilih kabupaten/kota',
    'area: Pilih kecamatan',
  ],
  [{ area: place('32.73.01', '') }, 'area: Nama kecamatan kosong'],
  [{ area: place('32.73.01', '', 'x') }, 'area: Id kecamatan tidak valid'],
  [{ ...abroad, city: place('Klang', 'Klang') }, 'city: Pilih kota dari daftar wilayah'],
  [
    { countryCode: 'my', region: null, city: null, area: null },
    'countryCode: Kode negara tidak valid: my',
    'region: Pilih provinsi/negara bagian',
    'city: Pilih kota',
  ],
  [{ postalCode: ' ' }, 'postalCode: Kode pos harus 5 angka'],
  [{ ...abroad, postalCode: '4' }, 'postalCode: Kode pos 2–10 huruf/angka'],
  [{ longitudeE6: null }, 'location: Isi lintang dan bujur sekaligus'],
  [{ latitudeE6: 0.5 }, 'location: Titik lokasi tidak masuk akal (lintang −90…90, bujur −180…180)'],
  [{ latitudeE6: 6_000_001 }, 'location: Titik lokasi di luar Indonesia — periksa lagi lintang & bujurnya'],
  [{ locationSource: 'RADAR' }, 'locationSource: Asal titik tidak dikenal: RADAR'],
  [{ locationAccuracyM: -1 }, 'locationAccuracyM: Akurasi GPS tidak valid'],
  [
    { whatsapp: '+62 812' },
    'whatsapp: No. WhatsApp tidak valid (contoh: 0812-3456-7890, atau dengan kode negara +60 12-345 6789)',
  ],
  [
    { social: { instagram: 'a'.repeat(31), tiktok: 'bengkel ani', website: 'https://bengkel' } },
    'social: Akun Instagram tidak valid',
    'social: Akun TikTok tidak valid',
    'social: Alamat website harus diawali http:// atau https://',
  ],
  [{ amenities: ['POOL'] }, 'amenities: Fasilitas tidak dikenal: POOL'],
  [{ tempClosedUntil: '2023-02-29' }, 'tempClosedUntil: Tanggal tutup sementara tidak valid'],
  [{ tempClosedUntil: ' 2024-01-01' }, 'tempClosedUntil: Tanggal tutup sementara tidak valid'],
  [{ timezone: 'Bandung' }, 'timezone: Zona waktu tidak valid'],
])('%j is refused', (change, ...problems) => expect(messages(change)).toEqual(problems));
