import { fail, notFoundError } from '../core/errors.ts';
import { appIdentity } from '../core/identity.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { accessibleOutlets, currentOutletAccess, type UserRoleInfo } from './outlet-access.ts';
import {
  defaultAccessForRole,
  type GivableOutlets,
  type OutletAccessMode,
  outletAccessMode,
} from './outlet-access-mode.ts';
import { listRoles, type RoleRecord } from './roles.ts';
import { listUsers, type UserListEntry } from './staff-directory.ts';

interface StaffFormValues {
  name: string;
  username: string;
  phone: string;
  roleId: string | null;
  active: boolean;
  courier: boolean;
  accessMode: OutletAccessMode;
  /** What is ticked when some outlets are chosen. */
  locationIds: string[];
  /** What is chosen when it is a single outlet. */
  outletId: string;
}

interface StaffFormState {
  roles: RoleRecord[];
  givable: GivableOutlets;
  values: StaffFormValues;
}

/** What the staff form starts with, for a new staff member (null) or one to edit. */
export function loadStaffFormState(context: RequestContext, userId: string | null): StaffFormState {
  const user = userId === null ? null : findUser(context, userId);
  const editor = currentOutletAccess(context);
  const roles = assignableRoles(context, editor, user);
  const givable = {
    outlets: accessibleOutlets(context, { activeOnly: true }),
    allOutlets: editor.locationIds === null,
  };
  const deviceOutletId = currentLocationId(context.database);
  const values = user ? valuesOf(user, deviceOutletId) : newStaffValues(roles, givable, deviceOutletId);
  return { roles, givable, values };
}

/** Somebody whom the signed-in user may not manage counts as missing. */
const findUser = (context: RequestContext, userId: string): UserListEntry =>
  listUsers(context).find(({ id }) => id === userId) ?? fail(notFoundError('Staf'));

/** The roles that the signed-in user may give, and the one that the edited user has. */
function assignableRoles(context: RequestContext, editor: UserRoleInfo, edited: UserListEntry | null): RoleRecord[] {
  const isGivable = ({ systemRole, permissions }: RoleRecord) =>
    systemRole !== 'PELAYAN' &&
    (editor.systemRole === 'OWNER' ||
      (systemRole !== 'OWNER' && permissions.every((key) => editor.permissions.includes(key))));
  return listRoles(context).filter((role) => role.id === edited?.roleId || isGivable(role));
}

function valuesOf(user: UserListEntry, deviceOutletId: string): StaffFormValues {
  return {
    name: user.name,
    username: user.username,
    phone: user.phone ?? '',
    roleId: user.roleId,
    active: user.active,
    courier: user.courier,
    accessMode: outletAccessMode(user.locationIds),
    locationIds: user.locationIds ?? [],
    outletId: user.locationIds?.[0] ?? deviceOutletId,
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
