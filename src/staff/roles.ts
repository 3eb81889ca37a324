/*
 * Reads roles and saves them, a role being a set of permission keys tied to a position. A save
 * checks its input, then creates or updates inside one transaction, and renews the session once
 * that has gone through. Both ways measure the editor's rights before they write, and end with an
 * audit entry. Rows leave the database through one converter, so the list, the rank check and the
 * update see the same position and the same rights for a role.
 */
import { writeAuditLog } from '../core/audit.ts';
import { allPermissions, isPermission } from '../core/config/roles.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, fail, invalidError, notFoundError, validationError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { readTexts } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { currentOutletAccess, exceedsRights, type UserRoleInfo } from './outlet-access.ts';
import { assignablePositions, effectivePosition, isPositionCode, positionTitle } from './positions.ts';
import { renewSession } from './sign-in.ts';

export interface RoleRecord {
  id: string;
  name: string;
  /** Null for a role that the store made itself. */
  systemRole: string | null;
  /**
   * The result of effectivePosition, so it can differ from what the column holds.
   */
  position: string;
  permissions: string[];
}

/**
 * The rowid settles the order of roles with the same creation time.
 */
export function listRoles({ database }: RequestContext): RoleRecord[] {
  return database
    .selectAll<Row<'roles'>>('SELECT * FROM roles WHERE deleted_at IS NULL ORDER BY created_at, rowid')
    .map(roleFromRow);
}

/**
 * The owner role gets every permission, whatever its row holds. The list is copied, so a caller
 * that changes the result does not change allPermissions.
 */
const roleFromRow = ({ id, name, system_role, position, permissions_json }: Row<'roles'>): RoleRecord => ({
  id,
  name,
  systemRole: system_role,
  position: effectivePosition(position, system_role),
  permissions: system_role === 'OWNER' ? [...allPermissions] : readTexts(permissions_json),
});

/**
 * Makes a role, or changes the one with the given id, and gives its id. Its name follows its position; null leaves that as it
 * is. So does all that was neither ticked nor unticked: another phone may have changed it while the form was open.
 */
export function saveRole(
  context: RequestContext,
  roleId: string | null,
  ticked: readonly string[],
  position: string | null,
  unticked: readonly string[] = [],
): string {
  // Only an existing role can keep its position. A new role with null goes on to the check below
  // and is refused there, as null matches no code.
  const isKept = roleId !== null && position === null;
  if (!isKept && !assignablePositions.some(({ code }) => code === position)) {
    throw invalidError('Pilih jabatan dari daftar');
  }
  // One unknown key in either list refuses the whole save before anything is written.
  if (![...ticked, ...unticked].every(isPermission)) throw validationError('Hak akses tidak dikenal');
  const savedId = runInTransaction(context.database, () => {
    // The cast holds because a null id makes isKept false, so the position has already been found
    // among the assignable ones.
    if (roleId === null) return createRole(context, ticked, position as string);
    updateRole(context, roleId, { ticked, unticked, position });
    return roleId;
  });
  // Reached only when the transaction did not throw. It runs whichever role was saved, as that may
  // be the one the signed-in user holds.
  renewSession(context.services);
  return savedId;
}

function createRole(context: RequestContext, permissions: readonly string[], position: string): string {
  const { database, session } = context;
  checkRoleRank(currentOutletAccess(context), permissions, null);
  const id = uuidV7();
  // The new id is not in the table yet, so leaving it out removes nothing and all live names count
  // as taken.
  const name = uniqueRoleName(position, otherRoleNames(database, id));
  const now = nowIso();
  insertRow(database, 'roles', {
    id,
    name,
    position,
    permissions_json: JSON.stringify(permissions),
    created_at: now,
    updated_at: now,
  });
  writeAuditLog(database, session.userId, 'CREATE', 'roles', { entityId: id, after: { name, position, permissions } });
  return id;
}

/**
 * The two lists are differences from the stored rights, not the full set.
 */
interface RoleChange {
  ticked: readonly string[];
  unticked: readonly string[];
  position: string | null;
}

function updateRole(context: RequestContext, id: string, { ticked, unticked, position: wanted }: RoleChange): void {
  const { database, session } = context;
  const role = findRole(database, id);
  // An edit would have no effect anyway, since roleFromRow ignores the stored rights of this role.
  if (role.systemRole === 'OWNER') throw invalidError('Role Pemilik selalu memiliki semua akses');
  // With A, B and C stored, B unticked and D ticked, this keeps A and C and the next line gives A,
  // C, D. A key in both lists ends up held, because ticks are added last.
  const kept = role.permissions.filter((key) => !unticked.includes(key));
  const permissions = [...new Set([...kept, ...ticked])];
  checkRoleRank(currentOutletAccess(context), permissions, role);
  // A role whose systemRole is itself a position code stays where it is, whatever was asked.
  const position = isPositionCode(role.systemRole) ? role.position : (wanted ?? role.position);
  // Sending the present position again is no move, so "Kasir (2)" keeps its number even when
  // "Kasir" has become free.
  const isMoved = position !== role.position;
  const name = isMoved ? uniqueRoleName(position, otherRoleNames(database, id)) : role.name;
  updateWhere(database, 'roles', { name, position, permissions_json: JSON.stringify(permissions) }, 'id = ?', [id]);
  if (isMoved) touchUsersOfRole(database, id);
  writeAuditLog(database, session.userId, 'UPDATE', 'roles', {
    entityId: id,
    before: role.permissions,
    after: permissions,
    note: isMoved ? `${role.name} → ${name}` : null,
  });
}

export function findRole(database: AppDatabase, id: string): RoleRecord {
  const row = database.selectOne<Row<'roles'>>('SELECT * FROM roles WHERE id = ? AND deleted_at IS NULL', [id]);
  // fail throws, so the converter never gets a missing row. A deleted role counts as not found.
  return roleFromRow(row ?? fail(notFoundError('Role')));
}

/** Nobody gives or takes away more than they hold themselves, except owners. */
function checkRoleRank(editor: UserRoleInfo, permissions: readonly string[], existing: RoleRecord | null): void {
  if (editor.systemRole === 'OWNER') return;
  // The role is measured as it stands, before the result: unticking the very right that is too
  // high does not make the change allowed.
  if (existing && exceedsRights(existing.permissions, editor)) {
    throw new AppError('FORBIDDEN', 'Anda tidak bisa mengubah peran yang haknya lebih tinggi dari Anda');
  }
  if (exceedsRights(permissions, editor)) {
    throw new AppError('FORBIDDEN', 'Anda hanya bisa memberi hak yang Anda miliki sendiri');
  }
}

/** "Kasir", or "Kasir (2)" when another role has that name. */
function uniqueRoleName(position: string, otherNames: readonly string[]): string {
  // Trimmed and in lower case, so " kasir" also blocks "Kasir".
  const taken = new Set(otherNames.map((name) => name.trim().toLowerCase()));
  const title = positionTitle(position);
  let name = title;
  // Takes the first free number: beside "Kasir" and "Kasir (2)" it gives "Kasir (3)", beside
  // "Kasir" and "Kasir (3)" it gives "Kasir (2)".
  for (let count = 2; taken.has(name.toLowerCase()); count++) name = `${title} (${count})`;
  return name;
}

/**
 * Leaves out the role itself, or it would collide with its own name. Names of deleted roles are
 * free again.
 */
const otherRoleNames = (database: AppDatabase, id: string): string[] =>
  database
    .selectAll<{ name: string }>('SELECT name FROM roles WHERE deleted_at IS NULL AND id <> ?', [id])
    .map(({ name }) => name);

/** The staff's server accounts show their position: changed users are sent again. Who has left has no position any more. */
function touchUsersOfRole(database: AppDatabase, roleId: string): void {
  // A role can be held directly or through the JSON of roles per outlet. That JSON is searched as
  // text, and the quotes around the id make sure that only a whole value matches, not part of a
  // longer one.
  updateWhere(
    database,
    'users',
    {},
    "active = 1 AND deleted_at IS NULL AND (role_id = ? OR instr(coalesce(location_roles_json, ''), ?) > 0)",
    [roleId, `"${roleId}"`],
  );
}
