import { fail, notFoundError } from '../core/errors.ts';
import { appIdentity } from '../core/identity.ts';
import { currentLocationId } from '../core/location.ts';
import { listLocations } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { currentOutletAccess, exceedsRights, givableOutlets } from './outlet-access.ts';
import {
  defaultAccessForRole,
  type GivableOutlets,
  type OutletAccess,
  offeredOutletId,
  outletAccessMode,
} from './outlet-access-mode.ts';
import { listRoles, type RoleRecord } from './roles.ts';
import { listUsers, type UserListEntry } from './staff-directory.ts';

interface StaffFormValues extends OutletAccess {
  name: string;
  username: string;
  phone: string;
  roleId: string | null;
  active: boolean;
  courier: boolean;
}

export interface StaffFormState {
  roles: RoleRecord[];
  givable: GivableOutlets;
  /** Where there is only one outlet, nobody is asked who works where. */
  hasSeveralOutlets: boolean;
  values: StaffFormValues;
}

/** What the staff form starts with, for a new staff member (null) or one to edit. */
export function loadStaffFormState(context: RequestContext, userId: string | null): StaffFormState {
  const user = userId === null ? null : findUser(context, userId);
  const roles = assignableRoles(context, user);
  const givable = givableOutlets(context, user?.locationIds);
  const deviceOutletId = currentLocationId(context.database);
  return {
    roles,
    givable,
    hasSeveralOutlets: listLocations(context.database).length >= 2,
    values: user ? valuesOf(user, givable, deviceOutletId) : newStaffValues(roles, givable, deviceOutletId),
  };
}

/** Somebody whom the signed-in user may not manage counts as missing. */
const findUser = (context: RequestContext, userId: string): UserListEntry =>
  listUsers(context).find(({ id }) => id === userId) ?? fail(notFoundError('Staf'));

/** The roles that the signed-in user may give, and the one that the edited user has. */
function assignableRoles(context: RequestContext, edited: UserListEntry | null): RoleRecord[] {
  const editor = currentOutletAccess(context);
  const isGivable = ({ systemRole, permissions }: RoleRecord) =>
    systemRole !== 'PELAYAN' &&
    (editor.systemRole === 'OWNER' || (systemRole !== 'OWNER' && !exceedsRights(permissions, editor)));
  return listRoles(context).filter((role) => role.id === edited?.roleId || isGivable(role));
}

/** What the form shows is what it saves. Outlets that were deleted are left out. */
function valuesOf(user: UserListEntry, givable: GivableOutlets, deviceOutletId: string): StaffFormValues {
  const locationIds = user.locationIds ?? [];
  return {
    name: user.name,
    username: user.username,
    phone: user.phone ?? '',
    roleId: user.roleId,
    active: user.active,
    courier: user.courier,
    accessMode: outletAccessMode(user.locationIds),
    locationIds: locationIds.filter((id) => givable.outlets.some((outlet) => outlet.id === id)),
    outletId: offeredOutletId(givable, locationIds[0] ?? deviceOutletId),
  };
}

/** Most new people in a workshop are mechanics: the first described role is the usual one. */
function newStaffValues(
  roles: readonly RoleRecord[],
  givable: GivableOutlets,
  deviceOutletId: string,
): StaffFormValues {
  const [usual] = Object.keys(appIdentity.roleDescriptions);
  const role = roles.find(({ systemRole }) => systemRole === usual) ?? roles[0];
  return {
    name: '',
    username: '',
    phone: '',
    roleId: role?.id ?? null,
    active: true,
    courier: false,
    locationIds: [],
    ...defaultAccessForRole(role?.systemRole ?? null, givable, deviceOutletId),
  };
}
