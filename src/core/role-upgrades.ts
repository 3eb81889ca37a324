import { fixedRoleIds, type Permission, rolePresets, type SystemRole } from './config/roles.ts';
import type { AppDatabase } from './database/database.ts';
import { insertRow } from './database/rows.ts';
import { readMeta, writeMeta } from './settings.ts';
import { nowIso } from './time.ts';

const contactsDone = 'upgrade_contact_permission';
const commissionsDone = 'upgrade_supervisor_commissions';
const sensitiveDone = 'upgrade_care_sensitive';

/**
 * Gives the roles of older stores what later versions added. Each step works once: an owner who takes a right away
 * again must not find it back after the next start.
 */
export function upgradeRoles(database: AppDatabase): void {
  addContactPermission(database);
  addMissingRole(database, 'MANAGER');
  addMissingRole(database, 'PETUGAS');
  once(database, commissionsDone, () => addPermission(database, 'commissions.manage', ['SUPERVISOR', 'MANAGER']));
  once(database, sensitiveDone, () =>
    addPermission(database, 'customers.sensitive', ['OWNER', 'ADMIN', 'MANAGER', 'SUPERVISOR']),
  );
}

/** For whoever has just filled the roles from today's presets: there is nothing left to upgrade. */
export function markRolesCurrent(database: AppDatabase): void {
  writeMeta(database, commissionsDone, '1');
  writeMeta(database, sensitiveDone, '1');
}

const hasOwnerRole = (database: AppDatabase): boolean =>
  database.selectOne("SELECT id FROM roles WHERE system_role = 'OWNER' LIMIT 1") !== null;

function once(database: AppDatabase, flag: string, upgrade: () => void): void {
  if (readMeta(database, flag) !== null || !hasOwnerRole(database)) return;
  upgrade();
  writeMeta(database, flag, '1');
}

/** Who sees customers also sees how to reach them, unless the store already decides that itself. */
function addContactPermission(database: AppDatabase): void {
  if (readMeta(database, contactsDone) !== null) return;
  const decided = database.selectOne(
    `SELECT id FROM roles WHERE COALESCE(system_role, '') NOT IN ('OWNER', 'MANAGER') AND id <> 'role-manager' AND permissions_json LIKE '%"customers.contact"%' LIMIT 1`,
  );
  if (hasOwnerRole(database) && !decided) {
    database.execute(
      `UPDATE roles SET permissions_json = json_insert(permissions_json, '$[#]', 'customers.contact') WHERE permissions_json LIKE '%"customers.view"%' AND permissions_json NOT LIKE '%"customers.contact"%' AND COALESCE(system_role, '') <> 'GUDANG'`,
    );
  }
  writeMeta(database, contactsDone, '1');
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

function addPermission(database: AppDatabase, permission: Permission, roles: readonly SystemRole[]): void {
  database.execute(
    `UPDATE roles SET permissions_json = json_insert(permissions_json, '$[#]', ?) WHERE system_role IN (${roles.map(() => '?').join(', ')}) AND permissions_json NOT LIKE ?`,
    [permission, ...roles, `%"${permission}"%`],
  );
}
