/*
 * Tests saving an outlet's map profile: what is stored, what is logged, who may do it, and what is
 * refused. Each test sends a complete profile with a few changes through save, then reads the
 * outlet's row and its audit entries straight from the database. A save answers true when it
 * changed something and false when it didn't. The clock is set by hand, so that dates can be
 * compared exactly.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { findRow } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import type { Row } from '../core/schema/contract.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { MapProfile } from './map-profile.ts';
import { newMapProfile } from './new-profile.ts';
import { needsConsentRenewal } from './public-consent.ts';

/**
 * Valid for a listing as it stands: the codes nest, and ids may be absent in Indonesia. The
 * timezone disagrees with province 32 on purpose of the first test, which expects Asia/Jakarta in
 * the row.
 */
const complete: MapProfile = {
  ...newMapProfile('WORKSHOP'),
  region: { id: null, code: '32', name: 'Jawa Barat' },
  city: { id: null, code: '32.73', name: 'Kota Bandung' },
  area: { id: null, code: '32.73.01', name: 'Sukasari' },
  latitudeE6: -6_914_744,
  longitudeE6: 107_609_810,
  locationSource: 'MANUAL',
  whatsapp: '0812-3456-7890',
  social: { instagram: '@bengkel.ani' },
  timezone: 'Asia/Makassar',
};

let store: TestStore;
let outletId: string;
let ownerId: string;
beforeEach(() => {
  // Set before the store opens, so that what is written at opening bears this time as well.
  vi.setSystemTime('2026-03-05T03:00:00Z');
  store = openWorkshop();
  outletId = currentLocationId(store.database);
  ownerId = store.context.session.userId;
});

/**
 * Reads the row anew at each call, so a result kept from before a save can be compared with the
 * one after it.
 */
const outletRow = () => findRow(store.database, 'locations', outletId) as Row<'locations'>;
const auditEntries = () =>
  store.database.selectAll<Row<'audit_logs'>>(
    "SELECT * FROM audit_logs WHERE action = 'LOCATION_PUBLIC_PROFILE' ORDER BY rowid",
  );
/**
 * The changes are laid over the complete profile, so what a test doesn't name goes back to these
 * values, not to what was saved last. An address left out is passed on as undefined, which differs
 * from null.
 */
const save = (change: Partial<MapProfile> = {}, address?: string | null) =>
  store.call.directory.saveMapProfile(outletId, { ...complete, ...change }, address);

test('the owner puts the outlet on the map, and takes it off again', async () => {
  expect(await save({ listed: true }, ' Jl. Merdeka 1 ')).toBe(true);
  // The address has lost its outer spaces, and the timezone follows the region code instead of the
  // profile.
  expect(outletRow()).toMatchObject({
    public_listed: 1,
    public_listed_at: '2026-03-05T03:00:00.000Z',
    public_listed_by: ownerId,
    public_consent_version: 2,
    address: 'Jl. Merdeka 1',
    latitude_e6: -6_914_744,
    timezone: 'Asia/Jakarta',
    version: 2,
  });
  expect(needsConsentRenewal(outletRow())).toBe(false);
  // A listed outlet without a consent version must ask again. Further down the same gap doesn't
  // matter, because the outlet is no longer listed.
  expect(needsConsentRenewal({ ...outletRow(), public_consent_version: null })).toBe(true);
  // The row keeps the latitude -6,914,744, while the log has it rounded to -6,915,000. The phone
  // number is logged in its international form.
  const [entry] = auditEntries();
  expect(entry?.note).toBe('Tampil di peta dinyalakan');
  expect(JSON.parse(entry?.before_json ?? '')).toMatchObject({ listed: false, address: null });
  // The log tells the neighbourhood, not the door.
  expect(JSON.parse(entry?.after_json ?? '')).toMatchObject({
    listed: true,
    latitudeE6: -6_915_000,
    whatsapp: '+6281234567890',
    address: 'Jl. Merdeka 1',
  });

  // A day later, an edit to a listed outlet must keep the date of the first listing.
  vi.setSystemTime('2026-03-06T03:00:00Z');
  // No address is given here, and the stored one stays.
  expect(await save({ listed: true, name: 'Bengkel Ani' })).toBe(true);
  expect(outletRow()).toMatchObject({ public_listed_at: '2026-03-05T03:00:00.000Z', address: 'Jl. Merdeka 1' });
  // Taking the outlet off clears the listing date but keeps the consent version.
  expect(await save({ listed: false })).toBe(true);
  expect(outletRow()).toMatchObject({ public_listed: 0, public_listed_at: null, public_consent_version: 2 });
  expect(needsConsentRenewal({ ...outletRow(), public_consent_version: null })).toBe(false);
  // The edit in between left the listing as it was, so its entry has no note.
  expect(auditEntries().map(({ note }) => note)).toEqual([
    'Tampil di peta dinyalakan',
    null,
    'Tampil di peta dimatikan',
  ]);
});

test('saving what is already there changes nothing', async () => {
  // This first save does change the outlet and accounts for the single audit entry expected at the
  // end. The second one is measured against it.
  await save({}, null);
  const before = outletRow();
  // With the clock moved on, a needless write that stamps the row would show in the comparison.
  vi.setSystemTime('2026-03-06T03:00:00Z');
  // All of this is stored in another form than it is typed.
  expect(await save({ whatsapp: '+62 812 3456 7890', timezone: null, name: ' ' }, ' ')).toBe(false);
  expect(outletRow()).toEqual(before);
  expect(auditEntries()).toHaveLength(1);
});

test('only the owner switches the listing on; a manager keeps it up and may switch it off', async () => {
  const managerId = addStaff(store, 'Budi', 'MANAGER');
  workAs(store, managerId);
  // The outlet isn't listed yet, so sending listed as true would switch it on, which a manager may
  // not do.
  await expect(save({ listed: true })).rejects.toMatchObject({
    code: 'FORBIDDEN',
    message: 'Hanya Pemilik yang bisa menyalakan "Tampilkan di peta Kovani"',
  });
  workAs(store, ownerId);
  await save({ listed: true });
  workAs(store, managerId);
  // The same value passes now, since the owner has already switched it on and the manager only
  // changes the name.
  expect(await save({ listed: true, name: 'Bengkel Ani' })).toBe(true);
  // Without changes the complete profile goes out unlisted, which takes the outlet off the map and
  // clears who listed it.
  expect(await save()).toBe(true);
  expect(outletRow().public_listed_by).toBeNull();
});

test('what is refused leaves the outlet as it was', async () => {
  const before = outletRow();
  // Two faults at once: a listed outlet without its district, and an address one letter over the
  // limit of 300. The profile's fault is the one reported.
  await expect(save({ listed: true, area: null }, 'a'.repeat(301))).rejects.toMatchObject({
    code: 'VALIDATION',
    field: 'area',
    message: 'Pilih kecamatan',
  });
  // With the profile in order, the address is refused by itself.
  await expect(save({}, 'a'.repeat(301))).rejects.toMatchObject({
    field: 'address',
    message: 'Alamat maksimal 300 huruf',
  });
  await expect(store.call.directory.saveMapProfile('?', complete)).rejects.toMatchObject({ code: 'NOT_FOUND' });
  // The manager below is limited to this second outlet, which puts the first one out of reach.
  const east = addOutlet(store, 'Timur');
  // Whoever may not edit hears that before anything about the profile.
  workAs(store, addStaff(store, 'Citra', 'MANAGER', { location_ids_json: JSON.stringify([east]) }));
  await expect(save({ group: '?' })).rejects.toMatchObject({
    code: 'FORBIDDEN',
    message: 'Cabang ini di luar akses Anda',
  });
  // The whole row is compared, its version included, so none of the refused saves may have written
  // even a part.
  expect(outletRow()).toEqual(before);
  expect(auditEntries()).toEqual([]);
});
