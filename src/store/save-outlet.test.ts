/*
 * Saves outlets through the store's own calls and looks at the rows that result. The tests cover
 * how typed values are stored, which input is refused with which message, which codes are free,
 * what a save leaves untouched and who may be named as manager. Each test starts with a newly
 * opened workshop, so nothing carries over from one to the next. Refusals go through one helper
 * that also compares the stored data before and after.
 */
import { beforeEach, expect, test } from 'vitest';
import { findRow } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import { outletInput } from '../testing/test-outlets.ts';
import { storedData } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { OutletInput } from './outlet-input.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

/**
 * Without an id this adds an outlet; with one it changes that outlet. Fields not named in `change`
 * come from `outletInput`.
 */
const save = (change: Partial<OutletInput>, id: string | null = null) =>
  store.call.store.saveOutlet(id, outletInput(change));
const stored = (id: string) => findRow(store.database, 'locations', id);

async function expectRefused(saving: () => Promise<unknown>, code: string, message: string): Promise<void> {
  // Taken before the call, to show that a refused save leaves no trace, even when it fails after
  // its first write.
  const before = storedData(store);
  await expect(saving()).rejects.toMatchObject({ code, message });
  expect(storedData(store)).toEqual(before);
}

test('a new outlet is open and holds what was typed, in the form in which it is used', async () => {
  const id = await save({
    name: ' Cimahi ',
    code: ' cmh ',
    address: ' ',
    latitude: -6.9147445,
    longitude: 107.60981,
    pickupRadiusKm: 12.5,
    openingHoursJson: '{}',
    receiptFooter: ' Sampai jumpa ',
  });
  // Degrees are kept as whole millionths and kilometres as whole metres: 107.60981 becomes
  // 107609810, and 12.5 becomes 12500. A blank address becomes null.
  expect(stored(id)).toMatchObject({
    name: 'Cimahi',
    code: 'CMH',
    address: null,
    latitude_e6: -6_914_745,
    longitude_e6: 107_609_810,
    pickup_radius_m: 12_500,
    opening_hours_json: '{}',
    receipt_footer: 'Sampai jumpa',
    active: 1,
    is_default: 0,
    price_override: 0,
  });
});

// The case with both a long code and a long address shows which message wins when two fields are
// wrong: the code's.
test.each<[Partial<OutletInput>, string]>([
  [{ name: ' C ' }, 'Nama lokasi minimal 2 karakter'],
  [{ name: 'x'.repeat(101) }, 'Nama maksimal 100 karakter'],
  [{ type: 'SHOP' }, 'Jenis lokasi tidak dikenal'],
  [{ code: '' }, 'Kode cabang 2–4 huruf/angka'],
  [{ code: 'CM-1' }, 'Kode cabang 2–4 huruf/angka'],
  [{ code: 'ABCDE', address: 'x'.repeat(301) }, 'Kode cabang 2–4 huruf/angka'],
  [{ address: 'x'.repeat(301) }, 'Maksimal 300 karakter'],
  [{ phone: '1'.repeat(41) }, 'Maksimal 40 karakter'],
  [{ latitude: -90.1, longitude: 0 }, 'Garis lintang -90 s/d 90'],
  [{ latitude: 0, longitude: 180.1 }, 'Garis bujur -180 s/d 180'],
  [{ pickupRadiusKm: 0.05 }, 'Jarak jemput 0,1–500 km'],
  [{ pickupRadiusKm: 501 }, 'Jarak jemput 0,1–500 km'],
  [{ email: 'ani@toko' }, 'Email tidak valid'],
  [{ receiptHeader: 'x'.repeat(301) }, 'Maksimal 300 karakter'],
  [{ openingHoursJson: '{"mon":{"open":"8:00","close":"21:00","closed":false}}' }, 'Jam buka tidak valid'],
])('%j is refused with "%s"', async (change, message) => {
  await expectRefused(() => save(change), 'VALIDATION', message);
});

test('half a point is none', async () => {
  const message = 'Isi garis lintang dan garis bujur cabang, atau kosongkan keduanya';
  // The email is wrong too, yet the answer is about the point, with the code INVALID and not
  // VALIDATION.
  await expectRefused(() => save({ latitude: -6.9, email: 'x' }), 'INVALID', message);
});

test('a code heads the numbers of one outlet alone', async () => {
  // Stored in mixed case, while the loop below tries NOTA: the prefix has to be compared in
  // capitals.
  store.database.execute("UPDATE business_profile SET invoice_prefix = 'Nota'");
  const cimahi = await save({});
  await expectRefused(
    () => save({ name: 'Timur', code: 'cmh' }),
    'CODE_TAKEN',
    'Kode CMH sudah dipakai lokasi "Cimahi"',
  );
  // Tried for a new outlet and for one that has another code so far, as both would take the code
  // anew.
  for (const code of ['INV', 'NOTA', 'SFT', 'WO', 'RFD']) {
    const message = `Kode ${code} sudah dipakai untuk nomor dokumen. Pilih kode lain.`;
    await expectRefused(() => save({ code }), 'CODE_TAKEN', message);
    await expectRefused(() => save({ code }, cimahi), 'CODE_TAKEN', message);
  }
  // An outlet that has had such a code for long keeps it.
  const old = addOutlet(store, 'Lama', { code: 'WO' });
  // WO was refused above, but here the code doesn't change, so just the name is new.
  await save({ name: 'Lama sekali', code: 'WO' }, old);
  expect(stored(old)).toMatchObject({ name: 'Lama sekali', code: 'WO', version: 2 });
});

test('an outlet keeps what its form does not show', async () => {
  const main = currentLocationId(store.database);
  // Set directly in the table, so that the saves below have something to lose.
  store.database.execute("UPDATE locations SET public_name = 'Maju', price_override = 1");
  workAs(store, addStaff(store, 'Budi', 'ADMIN'));
  // Null says nothing about the price override, so an admin may save and the stored 1 stays.
  await save({ priceOverride: null }, main);
  expect(stored(main)).toMatchObject({ is_default: 1, active: 1, public_name: 'Maju', price_override: 1 });
  const forbidden = ['FORBIDDEN', 'Hanya Pemilik yang bisa mengizinkan harga khusus cabang'] as const;
  // The stored value is 1, so `false` is a change, and a change takes the owner.
  await expectRefused(() => save({ priceOverride: false }, main), ...forbidden);
  await expectRefused(() => save({ code: 'TMR', priceOverride: true }), ...forbidden);
  // The same value as stored is no change, so the admin is let through.
  await save({ priceOverride: true }, main);
  await expectRefused(() => save({ code: 'TMR' }, 'gone'), 'NOT_FOUND', 'Lokasi tidak ditemukan');
});

test('who answers for an outlet works there', async () => {
  const main = currentLocationId(store.database);
  // Limits Budi to the main outlet. An outlet added later is not among his.
  const here = { location_ids_json: JSON.stringify([main]) };
  const budi = addStaff(store, 'Budi', 'MANAGER', here);
  const choices = async (id: string | null) =>
    (await store.call.store.loadOutletForm(id)).managers.map(({ name }) => name);
  expect(await choices(main)).toEqual(['Ani · Pemilik', 'Budi · Manajer cabang']);
  // A new outlet has no id yet that Budi could have access to, so he isn't offered, while the
  // owner is.
  expect(await choices(null)).toEqual(['Ani · Pemilik']);

  await save({ managerUserId: budi }, main);
  const elsewhere = 'Penanggung jawab harus punya akses ke cabang ini';
  // The manager is checked after the new row is inserted, so this also shows that the insert is
  // undone.
  await expectRefused(() => save({ code: 'TMR', managerUserId: budi }), 'INVALID', elsewhere);
  await expectRefused(() => save({ managerUserId: 'gone' }, main), 'NOT_FOUND', 'Pengguna tidak ditemukan');
  // Budi is the stored manager by now. Saving him again is refused all the same: the check doesn't
  // spare a manager who was there before.
  store.database.execute('UPDATE users SET active = 0 WHERE id = ?', [budi]);
  const left = 'Penanggung jawab harus pengguna yang aktif';
  await expectRefused(() => save({ managerUserId: budi }, main), 'INVALID', left);
  // The form still says whom it would save.
  expect(await choices(main)).toEqual(['Budi', 'Ani · Pemilik']);
});
