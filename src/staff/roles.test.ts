/*
 * Tests saving and listing roles through the same calls that the app uses: how a role gets its
 * name, which accounts a change touches, how changes by two people combine, and who may change
 * what. Each test starts with a fresh workshop at a fixed time. In these calls saveRole takes the
 * role's id or null for a new one, the rights to add, the position and, last, the rights to take
 * away.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { allPermissions } from '../core/config/roles.ts';
import { updateWhere } from '../core/database/rows.ts';
import { addStaff, roleIdOf, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;

beforeEach(() => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  store = openWorkshop();
});

const roleNamed = async (name: string) => (await store.call.staff.listRoles()).find((role) => role.name === name);

test('a new role is named after its position, with a number when the name is taken', async () => {
  // Lower case and a trailing space still count as the same name, so the first courier role
  // becomes "Kurir (2)" and the next "Kurir (3)".
  updateWhere(store.database, 'roles', { name: 'kurir ' }, 'id = ?', [roleIdOf(store, 'PELAYAN')]);
  await store.call.staff.saveRole(null, ['catalog.view'], 'COURIER');
  await store.call.staff.saveRole(null, [], 'COURIER');
  await store.call.staff.saveRole(null, [], 'STAFF');

  const made = (await store.call.staff.listRoles()).filter(({ systemRole }) => systemRole === null);
  expect(made).toMatchObject([
    { name: 'Kurir (2)', position: 'COURIER', permissions: ['catalog.view'] },
    { name: 'Kurir (3)', position: 'COURIER' },
    { name: 'Staf', position: 'STAFF' },
  ]);
});

test("only a new position renames a role and sends its people's accounts again", async () => {
  const id = await store.call.staff.saveRole(null, ['catalog.view'], 'COURIER');
  const holder = addStaff(store, 'Budi', 'CASHIER', { role_id: id });
  // Switched off, so the renaming below must leave this account alone.
  addStaff(store, 'Tono', 'CASHIER', { role_id: id, active: false });
  // Holds the role at one outlet only, through location_roles_json, and still has to be found.
  const holderElsewhere = addStaff(store, 'Sari', 'CASHIER', { location_roles_json: JSON.stringify({ timur: id }) });
  // Tells by the day in updated_at whose account was written; the clock moves on a day before the
  // changes, so earlier writes don't count.
  const touched = (day: string) =>
    store.database
      .selectAll<{ id: string }>('SELECT id FROM users WHERE updated_at LIKE ?', [`${day}%`])
      .map((row) => row.id);
  const lastEntry = () =>
    store.database.selectOne('SELECT before_json, after_json, note FROM audit_logs ORDER BY rowid DESC LIMIT 1');

  vi.setSystemTime('2026-03-03T01:00:00Z');
  await store.call.staff.saveRole(id, ['sales.view'], 'COURIER', ['catalog.view']);
  expect(await roleNamed('Kurir')).toMatchObject({ id, permissions: ['sales.view'] });
  // A change of rights alone leaves the accounts as they are.
  expect(touched('2026-03-03')).toEqual([]);
  expect(lastEntry()).toEqual({ before_json: '["catalog.view"]', after_json: '["sales.view"]', note: null });

  // "Kasir" belongs to the built-in role already, hence the number.
  await store.call.staff.saveRole(id, ['sales.view'], 'CASHIER');
  expect(await roleNamed('Kasir (2)')).toMatchObject({ id, position: 'CASHIER' });
  expect(touched('2026-03-03').sort()).toEqual([holder, holderElsewhere].sort());
  expect(lastEntry()).toMatchObject({ note: 'Kurir → Kasir (2)' });
});

test('a built-in role changes its rights but neither its name nor its position', async () => {
  const id = roleIdOf(store, 'CASHIER');
  // GUDANG is passed to show that a built-in role ignores it.
  await store.call.staff.saveRole(id, ['sales.void'], 'GUDANG', ['sales.view']);
  const { permissions = [], ...role } = (await roleNamed('Kasir')) ?? {};
  expect(role).toMatchObject({ id, position: 'CASHIER' });
  expect(permissions).toContain('sales.void');
  expect(permissions).not.toContain('sales.view');
});

test('a role that two people have open keeps what each of them has changed', async () => {
  const id = await store.call.staff.saveRole(null, ['sales.view', 'sales.void'], 'COURIER');
  // Starting from view and void, the first save takes away void and the second adds catalog.view.
  // Neither sends the whole list, so sales.view survives both. The null position in the second
  // keeps STAFF from the first.
  await store.call.staff.saveRole(id, [], 'STAFF', ['sales.void']);
  await store.call.staff.saveRole(id, ['catalog.view'], null);
  expect(await roleNamed('Staf')).toMatchObject({ id, permissions: ['sales.view', 'catalog.view'] });
});

test('owners hold every right, whatever is stored', async () => {
  // Empties the stored rights, so the full list can't come from the database.
  updateWhere(store.database, 'roles', { permissions_json: '[]' }, "system_role = 'OWNER'", []);
  expect((await roleNamed('Pemilik'))?.permissions).toEqual(allPermissions);
});

test('a manager can neither give nor change what goes beyond a manager', async () => {
  workAs(store, addStaff(store, 'Budi', 'MANAGER'));
  const manager = roleIdOf(store, 'MANAGER');
  // A right of a newer version is none here.
  updateWhere(
    store.database,
    'roles',
    { permissions_json: '["sales.view","drone.fly"]' },
    "system_role = 'CASHIER'",
    [],
  );

  await expect(store.call.staff.saveRole(null, ['sales.view', 'backup.manage'], 'STAFF')).rejects.toMatchObject({
    code: 'FORBIDDEN',
    message: 'Anda hanya bisa memberi hak yang Anda miliki sendiri',
  });
  // Refused although no right is given: what the role holds already counts too.
  await expect(store.call.staff.saveRole(roleIdOf(store, 'ADMIN'), [], 'ADMIN')).rejects.toMatchObject({
    code: 'FORBIDDEN',
    message: 'Anda tidak bisa mengubah peran yang haknya lebih tinggi dari Anda',
  });
  // Goes through only because "drone.fly" is unknown here; counted as a right, it would put the
  // cashier above the manager.
  await store.call.staff.saveRole(roleIdOf(store, 'CASHIER'), ['sales.void'], 'CASHIER');
  // Equal rights don't exceed one's own, so managers may save their own role.
  await store.call.staff.saveRole(manager, ['users.manage'], 'MANAGER');
});

test('what cannot be saved is refused', async () => {
  const save = store.call.staff.saveRole;
  await expect(save(null, [], 'OWNER')).rejects.toMatchObject({ message: 'Pilih jabatan dari daftar' });
  await expect(save(null, ['x'], 'STAFF')).rejects.toMatchObject({ message: 'Hak akses tidak dikenal' });
  await expect(save('x', [], 'STAFF')).rejects.toMatchObject({ message: 'Role tidak ditemukan' });
  // The owner role is refused even when nothing about its rights would change.
  await expect(save(roleIdOf(store, 'OWNER'), [], 'STAFF')).rejects.toMatchObject({
    message: 'Role Pemilik selalu memiliki semua akses',
  });
  // A cashier lacks users.manage, so this same call, fine for an owner, is turned away.
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  await expect(save(null, [], 'STAFF')).rejects.toMatchObject({ code: 'FORBIDDEN' });
});
