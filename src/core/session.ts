import * as v from 'valibot';
import { allPermissions, isPermission, type Permission } from './config/roles.ts';
import type { AppDatabase } from './database/database.ts';
import { findRow } from './database/rows.ts';
import { notFoundError } from './errors.ts';
import { listOf, orNull, readJson, readStoredJson } from './json.ts';
import { currentLocationIdOrNull } from './location.ts';
import type { Row } from './schema/contract.ts';

/** A signed-in staff member, with the rights that hold at this device's outlet. */
export interface UserSession {
  readonly userId: string;
  readonly name: string;
  /** "-" when the role no longer exists. */
  readonly roleName: string;
  /** Null for a role that the store made itself. */
  readonly systemRole: string | null;
  readonly permissions: readonly Permission[];
}

/** The same for screens: they know which operations wouldn't answer, such as "pos.sellCart". */
export interface ScreenSession extends UserSession {
  readonly closedDoors: readonly string[];
}

export function loadUserSession(database: AppDatabase, userId: string): UserSession {
  const user = findRow(database, 'users', userId);
  if (!user) throw notFoundError('Pengguna');
  const role = findRow(database, 'roles', effectiveRoleId(database, user.location_roles_json, user.role_id));
  return {
    userId: user.id,
    name: user.name,
    roleName: role?.name ?? '-',
    systemRole: role?.system_role ?? null,
    permissions: role ? rolePermissions(database, role) : [],
  };
}

/** An owner has every right, whatever is stored: an update may have brought new ones, and nobody could give them. */
function rolePermissions(database: AppDatabase, role: Row<'roles'>): readonly Permission[] {
  if (role.system_role === 'OWNER') return allPermissions;
  const stored = readStoredJson(database, `roles ${role.name}`, role.permissions_json, listOf(v.string()));
  return stored?.filter(isPermission) ?? [];
}

/** Role ids by outlet. */
const locationRoles = v.record(v.string(), orNull(v.string()));

/** The role that a user has at this device's outlet: the outlet's own when there is one, never for an owner. */
function effectiveRoleId(database: AppDatabase, locationRolesJson: string | null, baseRoleId: string): string {
  const roleId = readJson(locationRolesJson, locationRoles)?.[currentLocationIdOrNull(database) ?? ''];
  if (!roleId || systemRoleOf(database, baseRoleId) === 'OWNER') return baseRoleId;
  const isLive = database.selectOne('SELECT id FROM roles WHERE id = ? AND deleted_at IS NULL', [roleId]) !== null;
  return isLive ? roleId : baseRoleId;
}

function systemRoleOf(database: AppDatabase, roleId: string): string | null {
  const row = database.selectOne<Pick<Row<'roles'>, 'system_role'>>('SELECT system_role FROM roles WHERE id = ?', [
    roleId,
  ]);
  return row?.system_role ?? null;
}
