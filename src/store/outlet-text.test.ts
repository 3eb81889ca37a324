/*
 * Checks the texts that describe an outlet in a list: its labels, its lines of facts and its
 * status on the public map. The cases vary one complete listing, so that each shows what a single
 * change does to the text.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { OutletRow } from './outlet-list.ts';
import { outletFacts, outletLabels, publicMapStatusText } from './outlet-text.ts';

// In UTC this moment is still 18 October, 23:30. The outlet closed until 2026-10-18 would read as
// closed if the day were taken from UTC.
beforeEach(() => void vi.setSystemTime('2026-10-19T06:30:00+07:00'));

/**
 * Complete on purpose in two odd ways: the area has a code but no id, which is enough, and
 * latitude 0 is a real point, unlike null.
 */
const listed = {
  type: 'STORE',
  public_listed: 1,
  temp_closed_until: null,
  public_group: 'kendaraan',
  public_types_json: '["kendaraan.bengkel-motor"]',
  country_code: null,
  region_id: 'r',
  region_code: '32',
  city_id: 'c',
  city_code: '32.73',
  area_id: null,
  area_code: '32.73.01',
  latitude_e6: 0,
};
const unlisted = { ...listed, public_listed: 0 };

test.each([
  [{ ...listed, type: 'WAREHOUSE' }, 'Gudang tidak tampil di peta'],
  [listed, 'Tampil di peta Kovani'],
  [{ ...listed, temp_closed_until: '2026-10-19' }, 'Tampil di peta · tutup sementara'],
  [{ ...listed, temp_closed_until: '2026-10-18' }, 'Tampil di peta Kovani'],
  [unlisted, 'Belum tampil di peta'],
  [{ ...unlisted, latitude_e6: null }, 'Belum tampil · belum ada titik lokasi'],
  [{ ...unlisted, area_code: null }, 'Belum tampil · belum ada wilayah'],
  [{ ...unlisted, area_code: null, country_code: 'MY' }, 'Belum tampil di peta'],
  [
    { ...unlisted, public_types_json: null, city_id: null, city_code: null, latitude_e6: null },
    'Belum tampil · belum ada kategori, wilayah & titik lokasi',
  ],
])('on the public map, %j reads "%s"', (outlet, text) => {
  expect(publicMapStatusText(outlet)).toBe(text);
});

test('labels and lines tell all that is worth knowing of an outlet', () => {
  const outlet = {
    ...listed,
    is_default: 1,
    isDevice: true,
    active: 1,
    pickup_enabled: 0,
    manager_user_id: 'u',
    managerName: 'Ani',
    address: 'Jl. Merdeka 1',
  } as OutletRow;
  expect([outletLabels(outlet), outletFacts(outlet)]).toEqual([
    ['Cabang utama', 'HP ini'],
    ['Jl. Merdeka 1', 'PJ: Ani', 'Tidak menerima jemput', 'Tampil di peta Kovani'],
  ]);
  // `managerName` is still set here, but the line about the manager hangs on `manager_user_id`. A
  // warehouse has no lines on pickup or the map, so nothing remains.
  const closed = { ...outlet, type: 'WAREHOUSE', is_default: 0, isDevice: false, active: 0, manager_user_id: null };
  expect([outletLabels(closed), outletFacts({ ...closed, address: null })]).toEqual([['Gudang', 'Nonaktif'], []]);
});
