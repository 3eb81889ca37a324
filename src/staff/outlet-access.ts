import { allowedLocationIds } from '../core/access.ts';
import { isPermission } from '../core/config/roles.ts';
import { type LocationFilter, type LocationRecord, listLocations } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { GivableOutlets } from './outlet-access-mode.ts';

/** What decides whom and what the signed-in user may manage. */
export interface UserRoleInfo {
  systemRole: string | null;
  permissions: readonly string[];
  /** Null means every outlet, also future ones. */
  locationIds: string[] | null;
}

export function currentOutletAccess({ database, session }: RequestContext): UserRoleInfo {
  // The session's own role is the one at this outlet; an owner is known by the role behind it.
  const role = database.selectOne<{ system_role: string | null }>(
    'SELECT r.system_role FROM users u JOIN roles r ON r.id = u.role_id WHERE u.id = ?',
    [session.userId],
  );
  return {
    systemRole: role?.system_role ?? null,
    permissions: session.permissions,
    locationIds: allowedLocationIds(database, session.userId),
  };
}

/** True when somebody lacks one of these rights. Keys of other versions give no right here, so they put nobody higher. */
export const exceedsRights = (permissions: readonly string[], holder: UserRoleInfo): boolean =>
  permissions.some((key) => isPermission(key) && !holder.permissions.includes(key));

/** True when the second range of outlets covers the first; null covers all of them. */
export function withinOutlets(ids: readonly string[] | null, range: readonly string[] | null): boolean {
  if (range === null) return true;
  return ids?.every((id) => range.includes(id)) ?? false;
}

/** The outlets that the signed-in user is responsible for. */
export function accessibleOutlets({ database, session }: RequestContext, filter?: LocationFilter): LocationRecord[] {
  const allowed = allowedLocationIds(database, session.userId);
  return listLocations(database, filter).filter(({ id }) => withinOutlets([id], allowed));
}

/** Whether figures of everything that the user may see are those of more than one outlet. */
export const seesSeveralOutlets = (context: RequestContext): boolean =>
  accessibleOutlets(context, { activeOnly: true, storesOnly: true }).length > 1;

/** The outlets at which the signed-in user can put somebody to work. Who works at a closed one already may stay there. */
export function givableOutlets(context: RequestContext, present: readonly string[] | null = null): GivableOutlets {
  return {
    outlets: accessibleOutlets(context).filter(({ id, active }) => active || present?.includes(id)),
    allOutlets: currentOutletAccess(context).locationIds === null,
  };
}
