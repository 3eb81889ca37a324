/*
 * Reads the staff who aren't deleted and keeps those within the signed-in user's outlets.
 * listUsers gets rows joined with their roles, turns number flags into booleans and the outlet
 * JSON into ids or null, then filters on that result. loadStaffList builds on it, adding a
 * readable outlet label to each entry and the roles beside them.
 */
import { assignedLocationIds } from '../core/access.ts';
import { type LocationRecord, listLocations } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { currentOutletAccess, withinOutlets } from './outlet-access.ts';
import { listRoles, type RoleRecord } from './roles.ts';

export interface UserListEntry {
  id: string;
  name: string;
  username: string;
  active: boolean;
  roleId: string;
  roleName: string;
  systemRole: string | null;
  lastLoginAt: string | null;
  phone: string | null;
  /** Null means every outlet, also future ones. */
  locationIds: string[] | null;
  courier: boolean;
}

/**
 * The row as the query returns it, before listUsers converts the three columns that differ.
 */
type StoredEntry = Omit<UserListEntry, 'active' | 'locationIds' | 'courier'> & {
  active: number;
  courier: number;
  locationIdsJson: string | null;
};

/** The staff whom the signed-in user may manage: those who work at that user's outlets and nowhere else. */
export function listUsers(context: RequestContext): UserListEntry[] {
  // The limit for the filter below, which must run after the mapping: an owner's null comes from
  // the role, whatever the stored JSON says.
  const { locationIds: ownOutlets } = currentOutletAccess(context);
  return context.database
    .selectAll<StoredEntry>(
      `SELECT u.id, u.name, u.username, u.active, u.role_id AS roleId, r.name AS roleName, r.system_role AS systemRole,
        u.last_login_at AS lastLoginAt, u.phone, u.courier, u.location_ids_json AS locationIdsJson
      FROM users u JOIN roles r ON r.id = u.role_id WHERE u.deleted_at IS NULL ORDER BY u.name, u.rowid`,
    )
    .map(({ locationIdsJson, active, courier, ...user }) => ({
      ...user,
      active: active === 1,
      courier: courier === 1,
      locationIds: user.systemRole === 'OWNER' ? null : assignedLocationIds(locationIdsJson),
    }))
    .filter((user) => withinOutlets(user.locationIds, ownOutlets));
}

export interface StaffListRow extends UserListEntry {
  /** Where the person works; null where there is only one outlet. */
  outletNames: string | null;
}

export function loadStaffList(context: RequestContext): { staff: StaffListRow[]; roles: RoleRecord[] } {
  const outlets = listLocations(context.database);
  return {
    staff: listUsers(context).map((user) => ({ ...user, outletNames: outletAccessLabel(user.locationIds, outlets) })),
    roles: listRoles(context),
  };
}

function outletAccessLabel(locationIds: readonly string[] | null, outlets: readonly LocationRecord[]): string | null {
  // Checked before null, so with one outlet even an owner gets no label.
  if (outlets.length < 2) return null;
  if (locationIds === null) return 'Semua cabang';
  // Names follow the order of the ids; an id without an outlet shows as "?", as in "Timur, ?".
  return locationIds.map((id) => outlets.find((outlet) => outlet.id === id)?.name ?? '?').join(', ');
}
