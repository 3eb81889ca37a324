/*
 * Checks which staff, roles and outlets the staff form and list offer, depending on who is signed
 * in. Each test starts with a new workshop and three open outlets: the device's own, Timur and
 * Barat. Calls run as the store's first user, the owner, until workAs switches to somebody else,
 * so the order of addStaff, workAs and the call matters.
 */
import { beforeEach, expect, test } from 'vitest';
import { currentLocationId } from '../core/location.ts';
import { addOutlet, addStaff, roleIdOf, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { defaultAccessForRole, outletsText } from './outlet-access-mode.ts';

let store: TestStore;
let main: string;
let east: string;
let west: string;

beforeEach(() => {
  store = openWorkshop();
  main = currentLocationId(store.database);
  east = addOutlet(store, 'Timur');
  west = addOutlet(store, 'Barat');
});

/**
 * Builds the column value that addStaff stores: at(east, west) becomes a JSON array of both ids.
 */
const at = (...ids: string[]) => ({ location_ids_json: JSON.stringify(ids) });

test('a manager sees those who work at the same outlets and nowhere else', async () => {
  const budi = addStaff(store, 'Budi', 'MANAGER', at(east, west));
  addStaff(store, 'Candra', 'CASHIER', at(east));
  addStaff(store, 'Dewi', 'CASHIER', at(main, east));
  // Eko has no outlet and Fitri's value isn't JSON. Neither may break the list: the owner sees
  // both, a manager with limited outlets sees neither.
  addStaff(store, 'Eko', 'CASHIER', { location_ids_json: '[]' });
  addStaff(store, 'Fitri', 'CASHIER', { location_ids_json: 'x' });
  addStaff(store, 'Gita', 'CASHIER', { ...at(west), deleted_at: '2026-01-01T00:00:00.000Z' });
  const names = async () => (await store.call.staff.loadStaffList()).staff.map(({ name }) => name);

  expect(await names()).toEqual(['Ani', 'Budi', 'Candra', 'Dewi', 'Eko', 'Fitri']);
  workAs(store, budi);
  // Budi holds Timur and Barat, so he and Candra fit entirely. Dewi shares Timur with him but also
  // works at the main outlet, which is enough to hide her.
  expect(await names()).toEqual(['Budi', 'Candra']);
  workAs(store, addStaff(store, 'Hadi', 'CASHIER'));
  // A cashier is refused outright instead of getting an empty list.
  await expect(names()).rejects.toMatchObject({ code: 'FORBIDDEN' });
});

test('somebody new starts as a mechanic at this outlet', async () => {
  const { roles, values } = await store.call.staff.loadStaffFormState(null);
  // PELAYAN is missing even for an owner, because assignableRoles offers that role only when the
  // edited person already has it.
  expect(roles.map(({ systemRole }) => systemRole)).toEqual([
    'OWNER',
    'ADMIN',
    'SUPERVISOR',
    'MANAGER',
    'CASHIER',
    'GUDANG',
    'PETUGAS',
  ]);
  expect(values).toMatchObject({
    roleId: roleIdOf(store, 'PETUGAS'),
    accessMode: 'SINGLE',
    outletId: main,
    active: true,
  });
});

test('a manager gives only roles and outlets within reach, and keeps the role that somebody has', async () => {
  const owner = store.context.session.userId;
  // PELAYAN can't be given to anybody new, so its place in the list below comes only from Candra
  // having it.
  const waiter = addStaff(store, 'Candra', 'PELAYAN', at(east));
  workAs(store, addStaff(store, 'Budi', 'MANAGER', at(east, west)));

  const { roles, givable, values } = await store.call.staff.loadStaffFormState(waiter);
  // The store keeper may buy, which a manager may not.
  expect(roles.map(({ systemRole }) => systemRole)).toEqual(['SUPERVISOR', 'MANAGER', 'CASHIER', 'PELAYAN', 'PETUGAS']);
  expect(givable).toMatchObject({ outlets: [{ name: 'Barat' }, { name: 'Timur' }], allOutlets: false });
  expect(values).toMatchObject({ name: 'Candra', accessMode: 'SINGLE', locationIds: [east], outletId: east });
  // The owner's account exists, but listUsers filters it out for Budi, so the answer is the same
  // as for an unknown id.
  await expect(store.call.staff.loadStaffFormState(owner)).rejects.toMatchObject({ message: 'Staf tidak ditemukan' });
});

test('whoever works at an outlet that is closed now stays there, and nobody else is sent there', async () => {
  const north = addOutlet(store, 'Utara', { active: false });
  const form = (...ids: string[]) =>
    store.call.staff.loadStaffFormState(addStaff(store, ids.join(), 'CASHIER', at(...ids)));
  // The closed outlet is still offered here because the person's own outlets are passed to
  // givableOutlets; without that, valuesOf would drop it from the form and saving would move the
  // person.
  expect((await form(north)).values).toMatchObject({ accessMode: 'SINGLE', outletId: north });
  expect((await form(north, east)).values).toMatchObject({ accessMode: 'SELECTED', locationIds: [north, east] });
  expect((await form(east)).givable.outlets.map(({ id }) => id)).not.toContain(north);
});

test('whoever leads the store works everywhere, if the one who hires does too', () => {
  const outlets = ['a', 'b'].map((id) => ({ id, name: id, code: null, address: null, active: true, isDefault: false }));
  const everywhere = { outlets, allOutlets: true };
  const limited = { outlets, allOutlets: false };
  expect(defaultAccessForRole('ADMIN', everywhere, 'b')).toEqual({ accessMode: 'ALL', outletId: 'b' });
  expect(defaultAccessForRole('CASHIER', everywhere, 'b')).toEqual({ accessMode: 'SINGLE', outletId: 'b' });
  // Two fallbacks at once: the editor can't give all outlets, so ADMIN gets a single one, and "c"
  // isn't among the outlets, so the first one, "a", is taken.
  expect(defaultAccessForRole('ADMIN', limited, 'c')).toEqual({ accessMode: 'SINGLE', outletId: 'a' });
});

test.each([
  ['SINGLE', 'Timur'],
  ['SELECTED', 'Toko Utama, Barat dan Timur'],
  ['ALL', 'semua cabang'],
] as const)('where somebody works is said with %s as "%s"', async (accessMode, text) => {
  const { givable } = await store.call.staff.loadStaffFormState(null);
  // The same ids go in for each mode, which decides what is read: SINGLE uses outletId and
  // SELECTED uses locationIds. The names come in the order of the offered outlets, not of the ids.
  expect(outletsText({ accessMode, locationIds: [east, main, west], outletId: east }, givable.outlets)).toBe(text);
});
