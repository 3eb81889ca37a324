import { fixedRoleIds, type Permission, rolePresets, type SystemRole } from './config/roles.ts';
import type { AppDatabase } from './database/database.ts';
import { insertRow } from './database/rows.ts';
import { writeMeta } from './settings.ts';
import { nowIso } from './time.ts';
import { hasOwnerRole, type Upgrade } from './upgrades.ts';

/** The rights that later versions brought, for the roles of older stores. */
export const roleUpgrades: readonly Upgrade[] = [
  { key: 'upgrade_contact_permission', needsStore: false, run: addContactPermission },
  {
    key: 'upgrade_supervisor_commissions',
    needsStore: true,
    run: (database) => addPermission(database, 'commissions.manage', ['SUPERVISOR', 'MANAGER']),
  },
  {
    key: 'upgrade_care_sensitive',
    needsStore: true,
    run: (database) => addPermission(database, 'customers.sensitive', ['OWNER', 'ADMIN', 'MANAGER', 'SUPERVISOR']),
  },
];

/** For a device whose roles are new, or came from another that has upgraded them: there is nothing left to do. */
export function markRolesCurrent(database: AppDatabase): void {
  for (const { key } of roleUpgrades) writeMeta(database, key, '1');
}

/** Who sees customers also sees how to reach them, unless the store already decides that itself. */
function addContactPermission(database: AppDatabase): void {
  const decided = database.selectOne(
    `SELECT id FROM roles WHERE COALESCE(system_role, '') NOT IN ('OWNER', 'MANAGER') AND id <> 'role-manager' AND permissions_json LIKE '%"customers.contact"%' LIMIT 1`,
  );
  if (!hasOwnerRole(database) || decided) return;
  database.execute(
    `UPDATE roles SET permissions_json = json_insert(permissions_json, '$[#]', 'customers.contact') WHERE permissions_json LIKE '%"customers.view"%' AND permissions_json NOT LIKE '%"customers.contact"%' AND COALESCE(system_role, '') <> 'GUDANG' AND json_valid(permissions_json)`,
  );
}

/** Every store has the roles that later versions added. */
export function addMissingRoles(database: AppDatabase): void {
  addMissingRole(database, 'MANAGER');
  addMissingRole(database, 'PETUGAS');
}

function addMissingRole(database: AppDatabase, role: SystemRole): void {
  const id = fixedRoleIds[role];
  if (!id || !hasOwnerRole(database)) return;
  if (database.selectOne('SELECT id FROM roles WHERE system_role = ? OR id = ?', [role, id])) return;
  const { label, permissions } = rolePresets[role];
  const now = nowIso();
  insertRow(database, 'roles', {
    id,
    name: label,
    system_role: role,
    position: role,
    permissions_json: JSON.stringify(permissions),
    created_at: now,
    updated_at: now,
  });
}

export function addPermission(database: AppDatabase, permission: Permission, roles: readonly SystemRole[]): void {
  database.execute(
    `UPDATE roles SET permissions_json = json_insert(permissions_json, '$[#]', ?) WHERE system_role IN (${roles.map(() => '?').join(', ')}) AND permissions_json NOT LIKE ? AND json_valid(permissions_json)`,
    [permission, ...roles, `%"${permission}"%`],
  );
}
