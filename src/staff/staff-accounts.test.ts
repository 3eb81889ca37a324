/*
 * Tests adding and changing staff through the same calls the app makes, then looks at the stored
 * row, the newest log entry or a real sign-in. A fresh store starts with its owner signed in, and
 * hire and update act as whoever is signed in at that moment. Tests about limited rights therefore
 * switch the person with workAs first. Signing somebody in switches the person too, so the order
 * of steps within a test matters.
 */
import { beforeEach, expect, test } from 'vitest';
import { findRow, updateWhere } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import { addOutlet, addStaff, roleIdOf, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';
import type { NewStaff, StaffChange } from './staff-accounts.ts';

let store: TestStore;
let main: string;
let owner: string;

beforeEach(() => {
  store = openWorkshop();
  main = currentLocationId(store.database);
  owner = store.context.session.userId;
});

/**
 * Leaves locationIds out, so the role's default outlets apply. Passing null is something else: it
 * asks for every outlet.
 */
const hire = (details: Partial<NewStaff> = {}) =>
  store.call.staff.createStaff({
    name: 'Budi',
    username: 'budi',
    phone: null,
    roleId: roleIdOf(store, 'CASHIER'),
    courier: false,
    pin: '5678',
    ...details,
  });

/**
 * Name and role come from the stored row, but the rest is fixed: unless the change says otherwise,
 * a call clears the phone, switches courier off and makes the account active. Outlets are left out
 * and so stay as they are.
 */
const update = (userId: string, change: Partial<StaffChange> = {}) => {
  const { name, role_id } = account(userId);
  return store.call.staff.updateStaff(userId, {
    name: String(name),
    phone: null,
    roleId: String(role_id),
    courier: false,
    active: true,
    newPin: null,
    ...change,
  });
};

const account = (userId: string) => findRow(store.database, 'users', userId) as Record<string, unknown>;
/**
 * The newest entry of any kind. Call it right after the change, since a sign-in writes an entry of
 * its own.
 */
const lastEntry = () =>
  store.database.selectOne('SELECT action, before_json, after_json FROM audit_logs ORDER BY rowid DESC LIMIT 1') as {
    action: string;
    after_json: string;
  };
/**
 * Serves both to set the column and to compare it. It compares as text, so the order of the ids
 * counts.
 */
const at = (...ids: string[]) => ({ location_ids_json: JSON.stringify(ids) });

test('somebody new signs in with the PIN that the owner gave', async () => {
  const budi = await hire({ name: ' Budi ', username: ' Budi.K ', phone: ' 0812 3456 7890 ' });
  // The phone loses its outer spaces but keeps the inner ones, as typed.
  expect(account(budi)).toMatchObject({ name: 'Budi', username: 'budi.k', phone: '0812 3456 7890', ...at(main) });
  // createStaff hands over the whole number; it is masked on its way into the log.
  expect(lastEntry()).toMatchObject({ action: 'CREATE', after_json: expect.stringContaining('"0812•••••••890"') });
  await expect(store.call.staff.signIn('budi.k', '5678')).resolves.toMatchObject({ systemRole: 'CASHIER' });
});

test('whoever leads the store works at every outlet, if nothing else is said', async () => {
  const admin = { username: 'sari', roleId: roleIdOf(store, 'ADMIN') };
  // The owner may give every outlet, so the default for an admin is stored as null.
  const sari = await hire(admin);
  expect(account(sari).location_ids_json).toBeNull();
  // An admin of one outlet can still hire another, for that one.
  updateWhere(store.database, 'users', at(main), 'id = ?', [sari]);
  workAs(store, sari);
  // The same request now gives only the main outlet, because the default is narrowed to what Sari
  // herself may give. A default of null would have been refused.
  expect(account(await hire({ ...admin, username: 'tono' }))).toMatchObject(at(main));
});

test.each<[string, Partial<NewStaff>]>([
  ['Nama wajib diisi', { name: ' ' }],
  ['Username 3–32 karakter (huruf kecil, angka, . _ -)', { username: 'bu di' }],
  ['PIN harus 4–8 digit angka', { pin: '123' }],
  ['PIN harus 4–8 digit angka', { pin: '123456789' }],
  ['No. HP tidak valid (contoh: 0812-3456-7890)', { phone: '12' }],
  ['No. HP terlalu panjang', { phone: '0812 3456 7890'.padEnd(30).concat('1') }],
  ['Role tidak ditemukan', { roleId: 'x' }],
  ['Cabang tidak ditemukan', { locationIds: ['x'] }],
  ['Username sudah dipakai', { username: 'Dewi' }],
  ['No. HP sudah dipakai staf "Ani"', { phone: '0812-3456-7890' }],
])('nobody is added where it says: %s', async (message, details) => {
  // Written differently from the 0812-3456-7890 in the last row, yet the same number: both are
  // compared in international form.
  updateWhere(store.database, 'users', { phone: '+62 812 3456 7890' }, 'id = ?', [owner]);
  // A deleted account still holds its username, which is what the row with "Dewi" meets.
  addStaff(store, 'Dewi', 'CASHIER', { deleted_at: '2026-01-01T00:00:00.000Z' });
  await expect(hire(details)).rejects.toMatchObject({ message });
  // The owner and Dewi, so the refused account left no row behind.
  expect(store.database.selectAll('SELECT id FROM users')).toHaveLength(2);
});

test('a new PIN replaces the old one, and without one the old one stays', async () => {
  const budi = addStaff(store, 'Budi', 'CASHIER', at(main));
  await update(budi, { name: 'Budi S.' });
  expect(lastEntry().action).toBe('UPDATE');
  expect(account(budi)).toMatchObject(at(main));
  await expect(store.call.staff.signIn('budi', testPin)).resolves.toMatchObject({ name: 'Budi S.' });

  // The sign-in above made Budi the one who works here; the owner has to return before changing
  // him again.
  workAs(store, owner);
  await update(budi, { newPin: '8765' });
  expect(lastEntry().action).toBe('UPDATE_RESET_PIN');
  await expect(store.call.staff.signIn('budi', testPin)).rejects.toMatchObject({ code: 'LOGIN_FAILED' });
  await expect(store.call.staff.signIn('budi', '8765')).resolves.toMatchObject({ name: 'Budi S.' });
});

test('a store keeps an active owner', async () => {
  const budi = addStaff(store, 'Budi', 'OWNER');
  const lastOwner = { message: 'Harus ada minimal satu Pemilik yang aktif' };
  // Refused although Budi is an owner too: nobody switches off their own account, however many
  // owners remain.
  await expect(update(owner, { active: false })).rejects.toMatchObject({
    message: 'Tidak bisa menonaktifkan akun sendiri',
  });
  await update(budi, { active: false });
  await expect(update(owner, { roleId: roleIdOf(store, 'ADMIN') })).rejects.toMatchObject(lastOwner);
  // Without details, update makes the account active, so there are two owners again and the first
  // may step down.
  await update(budi);
  await update(owner, { roleId: roleIdOf(store, 'ADMIN') });
  // The session follows the change at once, without a new sign-in.
  expect(store.context.session.systemRole).toBe('ADMIN');
});

test('nobody gives more than they hold, or changes who holds more', async () => {
  const east = addOutlet(store, 'Timur');
  const west = addOutlet(store, 'Barat');
  const here = at(main, east);
  const cashier = addStaff(store, 'Candra', 'CASHIER', here);
  const storekeeper = addStaff(store, 'Dewi', 'GUDANG', here);
  // Shares the east outlet with the manager, but also works in the west, where the manager has no
  // access. One such outlet is enough to refuse.
  const elsewhere = addStaff(store, 'Eko', 'CASHIER', at(east, west));
  const manager = addStaff(store, 'Budi', 'MANAGER', here);
  workAs(store, manager);

  const refused = (message: string) => ({ code: 'FORBIDDEN', message });
  await expect(update(owner)).rejects.toMatchObject(refused('Akun Pemilik hanya bisa diubah oleh Pemilik'));
  await expect(update(storekeeper)).rejects.toMatchObject(
    refused('Anda tidak bisa mengubah akun yang haknya lebih tinggi dari Anda'),
  );
  await expect(update(elsewhere)).rejects.toMatchObject(refused('Akun ini bekerja di cabang di luar akses Anda'));
  await expect(update(cashier, { roleId: roleIdOf(store, 'OWNER') })).rejects.toMatchObject(
    refused('Hanya Pemilik yang bisa memberi peran Pemilik'),
  );
  await expect(update(cashier, { roleId: roleIdOf(store, 'GUDANG') })).rejects.toMatchObject(
    refused('Peran itu punya hak yang tidak Anda miliki'),
  );
  const outlets = refused('Anda hanya bisa memberi akses ke cabang yang menjadi tanggung jawab Anda');
  // An empty list counts as every outlet, just like null, so all three reach beyond main and east.
  // The manager's own account is no exception once outlets are asked for.
  for (const locationIds of [null, [], [west]]) {
    await expect(update(manager, { locationIds })).rejects.toMatchObject(outlets);
  }
  await expect(hire({ username: 'fitri', locationIds: null })).rejects.toMatchObject(outlets);
  // Allowed, since the manager holds both the role's rights and the outlet. The repeated id is
  // stored once.
  await update(cashier, { locationIds: [east, east], roleId: roleIdOf(store, 'SUPERVISOR') });
  expect(account(cashier)).toMatchObject(at(east));
});

test('a change takes effect on whoever is signed in', async () => {
  await update(owner, { name: 'Ani Wijaya' });
  expect(store.context.session.name).toBe('Ani Wijaya');

  // The PIN takes a moment to store, and the phone is handed over meanwhile.
  const budi = addStaff(store, 'Budi', 'CASHIER');
  // The new PIN matters here: hashing it makes updateStaff wait, which lets workAs run before the
  // account changes.
  const change = update(budi, { active: false, newPin: '8765' });
  workAs(store, budi);
  await change;
  // It was the owner who asked, so this doesn't count as switching off one's own account. The
  // renewal afterwards looks at who is signed in by then, finds Budi inactive and ends his
  // session.
  expect(store.services.session).toBeNull();
});

test('a phone number can be taken over from somebody who has left', async () => {
  const phone = '081234567890';
  const budi = addStaff(store, 'Budi', 'CASHIER', { phone });
  const sari = addStaff(store, 'Sari', 'CASHIER');
  await expect(update(sari, { phone })).rejects.toMatchObject({ message: 'No. HP sudah dipakai staf "Budi"' });
  // The phone is passed again because update would otherwise clear it. Budi has to keep the number
  // for this to show that inactive accounts don't block it.
  await update(budi, { phone, active: false });
  await update(sari, { phone });
  await update(sari, { phone: '' });
  expect(account(sari).phone).toBeNull();
});
