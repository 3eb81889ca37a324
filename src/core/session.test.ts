import { expect, test } from 'vitest';
import { addStaff, roleIdOf } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { allPermissions, type SystemRole } from './config/roles.ts';
import { currentLocationId } from './location.ts';
import { loadUserSession } from './session.ts';

test('a role given for this outlet holds here, unless it is gone or the user owns the store', () => {
  const store = openWorkshop();
  const { database } = store;
  const here = currentLocationId(database);
  const roleAt = (outlet: string, baseRole: SystemRole, role = roleIdOf(store, 'SUPERVISOR')) => {
    const name = `S${database.totalChangeCount()}`;
    const id = addStaff(store, name, baseRole, { location_roles_json: JSON.stringify({ [outlet]: role }) });
    return loadUserSession(database, id).systemRole;
  };
  expect(roleAt(here, 'CASHIER')).toBe('SUPERVISOR');
  expect(roleAt('elsewhere', 'CASHIER')).toBe('CASHIER');
  expect(roleAt(here, 'CASHIER', 'no such role')).toBe('CASHIER');
  expect(roleAt(here, 'OWNER')).toBe('OWNER');
  database.execute("UPDATE roles SET deleted_at = '2026' WHERE system_role = 'SUPERVISOR'");
  expect(roleAt(here, 'CASHIER')).toBe('CASHIER');
});

test('an owner whose role can’t be read keeps all rights, anybody else loses them', () => {
  const store = openWorkshop();
  const { database, context } = store;
  const cashier = addStaff(store, 'Budi', 'CASHIER');
  database.execute("UPDATE roles SET permissions_json = 'rusak'");
  expect(loadUserSession(database, context.session.userId).permissions).toEqual(allPermissions);
  expect(loadUserSession(database, cashier).permissions).toEqual([]);
});

test('without a role a user may do nothing', () => {
  const store = openWorkshop();
  const { database } = store;
  const id = addStaff(store, 'Budi', 'CASHIER');
  database.execute('PRAGMA foreign_keys = OFF');
  database.execute("DELETE FROM roles WHERE system_role = 'CASHIER'");
  expect(loadUserSession(database, id)).toEqual({
    userId: id,
    name: 'Budi',
    roleName: '-',
    systemRole: null,
    permissions: [],
  });
  expect(() => loadUserSession(database, 'nobody')).toThrow('Pengguna tidak ditemukan');
});
