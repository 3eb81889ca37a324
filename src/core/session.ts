import type { AppDatabase } from './database/database.ts';
import { notFoundError } from './errors.ts';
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
  readonly permissions: ReadonlySet<string>;
}

export function loadUserSession(database: AppDatabase, userId: string): UserSession {
  const user = database.selectOne<Row<'users'>>('SELECT * FROM users WHERE id = ?', [userId]);
  if (!user) throw notFoundError('Pengguna');
  const role = database.selectOne<Row<'roles'>>('SELECT * FROM roles WHERE id = ?', [
    effectiveRoleId(database, user.location_roles_json, user.role_id),
  ]);
  return {
    userId: user.id,
    name: user.name,
    roleName: role?.name ?? '-',
    systemRole: role?.system_role ?? null,
    permissions: new Set(role ? (JSON.parse(role.permissions_json) as string[]) : []),
  };
}

/** The role that a user has at this device's outlet: the outlet's own when there is one, never for an owner. */
function effectiveRoleId(database: AppDatabase, locationRolesJson: string | null, baseRoleId: string): string {
  const roleAt = parseIdMap(locationRolesJson);
  if (roleAt.size === 0 || systemRoleOf(database, baseRoleId) === 'OWNER') return baseRoleId;
  const locationId = currentLocationIdOrNull(database);
  const roleId = locationId === null ? undefined : roleAt.get(locationId);
  if (roleId === undefined) return baseRoleId;
  const isLive = database.selectOne('SELECT id FROM roles WHERE id = ? AND deleted_at IS NULL', [roleId]) !== null;
  return isLive ? roleId : baseRoleId;
}

function systemRoleOf(database: AppDatabase, roleId: string): string | null {
  const row = database.selectOne<Pick<Row<'roles'>, 'system_role'>>('SELECT system_role FROM roles WHERE id = ?', [
    roleId,
  ]);
  return row?.system_role ?? null;
}

/** The texts of a stored JSON list, or null when it holds none. */
export function parseIdList(json: string | null): string[] | null {
  const value = parseJson(json);
  if (!Array.isArray(value)) return null;
  const ids = value.filter((id): id is string => typeof id === 'string' && id !== '');
  return ids.length > 0 ? ids : null;
}

export function parseIdMap(json: string | null): Map<string, string> {
  const value = parseJson(json);
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return new Map();
  return new Map(
    Object.entries(value).filter((entry): entry is [string, string] => typeof entry[1] === 'string' && entry[1] !== ''),
  );
}

/** Stored JSON that came from elsewhere may be missing or damaged; both count as nothing. */
export function parseJson(json: unknown): unknown {
  if (typeof json !== 'string') return null;
  try {
    return JSON.parse(json);
  } catch {
    return null;
  }
}

export function jsonListOrEmpty(json: unknown): unknown[] {
  const value = parseJson(json);
  return Array.isArray(value) ? value : [];
}
