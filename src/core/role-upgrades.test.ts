/*
 * Builds a store whose roles lack later rights, runs the upgrades over it and reads back what each
 * role ended with. Roles go in as plain rows, after the marks of finished upgrades are wiped so
 * that these run again. Adding roles and the contact right both require an owner role, so every
 * case but the empty one has OWNER, if need be with no rights at all.
 */
import { expect, test } from 'vitest';
import { openFreshDevice } from '../testing/test-store.ts';
import { type SystemRole, staffPositions } from './config/roles.ts';
import type { AppDatabase } from './database/database.ts';
import { insertRow } from './database/rows.ts';
import { kosManagerUpgrade } from './other-trades/kos-manager.ts';
import { addMissingRoles, roleUpgrades } from './role-upgrades.ts';
import { runUpgrades } from './upgrades.ts';

function upgradeRoles(database: AppDatabase): void {
  addMissingRoles(database);
  runUpgrades(database, roleUpgrades);
}

/** A store of an earlier version, with the rights that its roles had. */
function openOldStore(roles: Partial<Record<SystemRole | 'Montir', string[]>>): AppDatabase {
  const { database } = openFreshDevice();
  database.execute("DELETE FROM mobile_meta WHERE key LIKE 'upgrade_%'");
  for (const [role, permissions] of Object.entries(roles)) {
    // Montir is no staff position, so its system_role is null: upgrades that pick roles by
    // system_role pass it by, while the contact right still reaches it.
    insertRow(database, 'roles', {
      id: role,
      name: role,
      system_role: staffPositions.some(({ code }) => code === role) ? role : null,
      permissions_json: JSON.stringify(permissions),
      created_at: '',
      updated_at: '',
    });
  }
  upgradeRoles(database);
  return database;
}

function permissionsOf(database: AppDatabase): Record<string, string[]> {
  const rows = database.selectAll<{ id: string; permissions_json: string }>('SELECT id, permissions_json FROM roles');
  return Object.fromEntries(rows.map(({ id, permissions_json }) => [id, JSON.parse(permissions_json)]));
}

test('an older store gains the rights and roles of later versions', () => {
  const database = openOldStore({
    OWNER: ['customers.view'],
    SUPERVISOR: ['commissions.manage'],
    GUDANG: ['customers.view'],
    Montir: ['customers.view'],
  });
  // Lists are compared whole and in order: OWNER gains contact before sensitive, as roleUpgrades
  // has them, and SUPERVISOR keeps a single commissions.manage.
  expect(permissionsOf(database)).toMatchObject({
    OWNER: ['customers.view', 'customers.contact', 'customers.sensitive'],
    SUPERVISOR: ['commissions.manage', 'customers.sensitive'],
    GUDANG: ['customers.view'],
    Montir: ['customers.view', 'customers.contact'],
    'role-petugas': ['services.operate'],
  });
  expect(permissionsOf(database)['role-manager']).toHaveLength(30);

  const before = database.totalChangeCount();
  upgradeRoles(database);
  expect(database.totalChangeCount()).toBe(before);
});

test('a store that already decides who sees contacts keeps its decision', () => {
  // Montir holds the contact right and is neither owner nor manager, which counts as the store's
  // own decision, so CASHIER gains nothing.
  const database = openOldStore({
    OWNER: ['customers.view'],
    CASHIER: ['customers.view'],
    Montir: ['customers.contact'],
  });
  expect(permissionsOf(database)).toMatchObject({ CASHIER: ['customers.view'], Montir: ['customers.contact'] });
});

test('a device without a store is left alone', () => {
  const database = openOldStore({});
  expect(permissionsOf(database)).toEqual({});
  // Only the upgrade with needsStore false is marked; the other two stay open until there is a
  // store.
  expect(database.selectAll("SELECT key FROM mobile_meta WHERE key LIKE 'upgrade_%'")).toEqual([
    { key: 'upgrade_contact_permission' },
  ]);
});

test('a role that nobody can read keeps no store closed', () => {
  const database = openOldStore({ OWNER: [], CASHIER: [] });
  // The broken text still contains "customers.view" and so matches the LIKE of the contact
  // upgrade; json_valid is what keeps json_insert from failing on it.
  database.execute(`
    UPDATE roles SET permissions_json = '["customers.view"' WHERE id = 'CASHIER';
    DELETE FROM mobile_meta WHERE key LIKE 'upgrade_%';
  `);
  upgradeRoles(database);
  expect(database.selectOne("SELECT permissions_json AS json FROM roles WHERE id = 'CASHIER'")).toEqual({
    json: '["customers.view"',
  });
});

test('in a boarding house the cashier becomes its manager, once', () => {
  const database = openOldStore({ OWNER: [], CASHIER: ['reports.view'] });
  const cashier = () => database.selectOne("SELECT name, permissions_json AS json FROM roles WHERE id = 'CASHIER'");
  const before = cashier();
  const profile = { id: 'b', name: 'Kos Melati', created_at: '', updated_at: '' };
  insertRow(database, 'business_profile', { ...profile, business_type: 'WORKSHOP' });
  // In another trade the upgrade changes nothing and stays open, or the run after the switch to
  // KOS would have no effect.
  runUpgrades(database, [kosManagerUpgrade]);
  expect(cashier()).toEqual(before);

  database.execute("UPDATE business_profile SET business_type = 'KOS'");
  runUpgrades(database, [kosManagerUpgrade]);
  const manager = { name: 'Pengelola', json: '["reports.view","services.manage"]' };
  expect(cashier()).toEqual(manager);
  database.execute("UPDATE roles SET name = 'Kasir' WHERE id = 'CASHIER'");
  runUpgrades(database, [kosManagerUpgrade]);
  expect(cashier()).toEqual({ ...manager, name: 'Kasir' });
});
