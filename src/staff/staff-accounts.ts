/*
 * Creates and changes staff accounts on behalf of whoever is signed in. Both ways check the typed
 * text first, then hash the PIN, and only then open a transaction that checks the rights, writes
 * the row and logs the change. Hashing is awaited outside the transaction, so whatever depends on
 * stored data is looked up inside it. After a change the current session is renewed, because it
 * may belong to the account concerned.
 */
import { assignedLocationIds } from '../core/access.ts';
import { validateOptionalPhone, validatePinFormat, validateUsername } from '../core/account-checks.ts';
import { writeAuditLog } from '../core/audit.ts';
import { findRow, insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import { hashPinInBackground } from '../core/pin.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { currentOutletAccess, givableOutlets } from './outlet-access.ts';
import { defaultAccessForRole, outletIdsFromForm } from './outlet-access-mode.ts';
import { findRole, type RoleRecord } from './roles.ts';
import { renewSession } from './sign-in.ts';
import {
  ensureActiveOwnerRemains,
  ensureStaffPhoneUnique,
  requireStaffName,
  validateOutletIds,
} from './staff-account-checks.ts';
import { checkStaffGrant, type StaffGrant } from './staff-grant.ts';

/**
 * For outlets, null and left out differ. Left out, a new account gets the default for its role and
 * an existing one keeps what it has.
 */
interface StaffDetails {
  name: string;
  phone: string | null;
  roleId: string;
  courier: boolean;
  /** Null means every outlet, also future ones. Left out by who wasn't asked. */
  locationIds?: readonly string[] | null;
}

export interface NewStaff extends StaffDetails {
  username: string;
  /** Null for somebody who never signs in. */
  pin: string | null;
}

export interface StaffChange extends StaffDetails {
  active: boolean;
  /** Null when the PIN stays. */
  newPin: string | null;
}

/** Adds somebody to the staff and gives the user id. */
export async function createStaff(context: RequestContext, staff: NewStaff): Promise<string> {
  const { database, session } = context;
  const { roleId, courier } = staff;
  // Text that can be refused without the database is checked before the costly hash.
  const name = requireStaffName(staff.name);
  const username = validateUsername(staff.username);
  const phone = validateOptionalPhone(staff.phone);
  // Without a PIN of their own, nobody can guess one either: this is longer than any that can be typed.
  const pinHash = await hashPinInBackground(staff.pin === null ? uuidV7() : validatePinFormat(staff.pin));
  // Nothing in here waits, so the checks and the insert see the same data. A name or phone taken
  // while the PIN was being hashed is still noticed.
  return runInTransaction(database, () => {
    const role = findRole(database, roleId);
    // Old records of deleted accounts still go by their names.
    if (database.selectOne('SELECT id FROM users WHERE username = ?', [username])) {
      throw invalidError('Username sudah dipakai', 'username');
    }
    ensureStaffPhoneUnique(database, phone, null);
    // Null stays null, for every outlet. Left out or empty falls back to the role's default, and a
    // list with ids stays as it is.
    const locationIds =
      staff.locationIds === null ? null : (noneIfEmpty(staff.locationIds) ?? defaultLocationIds(context, role));
    // The last argument is null because there is no account yet whose present rights would count.
    // Whether the outlets exist is checked later, while the row is put together: an owner who asks
    // for outlet x gets past this line and fails there.
    checkStaffGrant(currentOutletAccess(context), { role, locationIds }, null);
    const id = uuidV7();
    const now = nowIso();
    insertRow(database, 'users', {
      id,
      name,
      username,
      pin_hash: pinHash,
      role_id: roleId,
      location_ids_json: validateOutletIds(database, locationIds),
      courier,
      phone,
      created_at: now,
      updated_at: now,
    });
    // Written in the same transaction, so an account isn't stored without its entry. The PIN hash
    // stays out of it.
    writeAuditLog(database, session.userId, 'CREATE', 'users', {
      entityId: id,
      after: { name, username, roleId, locationIds, locationRoles: null, courier, ...(phone !== null && { phone }) },
    });
    return id;
  });
}

/** Changes everything about an account but its username, by which supervisors and old records know it. */
export async function updateStaff(context: RequestContext, userId: string, change: StaffChange): Promise<void> {
  const { database, session } = context;
  const { roleId, active, courier, newPin } = change;
  const name = requireStaffName(change.name);
  const phone = validateOptionalPhone(change.phone);
  // Undefined leaves the column out of the update, so the old PIN goes on working.
  const pinHash = newPin === null ? undefined : await hashPinInBackground(validatePinFormat(newPin));
  runInTransaction(database, () => {
    const user = findRow(database, 'users', userId) ?? fail(notFoundError('Pengguna'));
    const isSelf = userId === session.userId;
    if (isSelf && !active) throw invalidError('Tidak bisa menonaktifkan akun sendiri');

    // What the account holds before the change. The grant check needs it too: a manager may not
    // touch somebody with higher rights, even to give them less.
    const present: StaffGrant = {
      role: findRole(database, user.role_id),
      locationIds: assignedLocationIds(user.location_ids_json),
    };
    // Tests for undefined and not for null, since null is an answer too: every outlet.
    const isAskedForOutlets = change.locationIds !== undefined;
    const locationIds = isAskedForOutlets ? noneIfEmpty(change.locationIds) : present.locationIds;
    const role = findRole(database, roleId);
    // Whoever only renames themselves gives nobody anything.
    if (!isSelf || roleId !== user.role_id || isAskedForOutlets) {
      checkStaffGrant(currentOutletAccess(context), { role, locationIds }, present);
    }
    // Judges the role and state after the change, but before they are written. If the only active
    // owner becomes an admin, no other owner is found and it throws; with a second active owner it
    // passes.
    ensureActiveOwnerRemains(database, userId, roleId, active);
    // An unchanged number is left out of the update and of both sides of the log entry.
    const isOtherPhone = phone !== user.phone;
    if (active && isOtherPhone) ensureStaffPhoneUnique(database, phone, userId);

    // When nobody asked about outlets, the stored text goes back untouched and isn't checked
    // again.
    const outlets = isAskedForOutlets ? validateOutletIds(database, locationIds) : user.location_ids_json;
    updateWhere(
      database,
      'users',
      {
        name,
        role_id: roleId,
        active,
        courier,
        location_ids_json: outlets,
        phone: isOtherPhone ? phone : undefined,
        pin_hash: pinHash,
      },
      'id = ?',
      [userId],
    );
    // A new PIN shows only in the name of the action, as neither side of the entry mentions it.
    writeAuditLog(database, session.userId, newPin === null ? 'UPDATE' : 'UPDATE_RESET_PIN', 'users', {
      entityId: userId,
      before: {
        name: user.name,
        roleId: user.role_id,
        active: user.active === 1,
        locationIds: present.locationIds,
        ...(isOtherPhone && { phone: user.phone }),
      },
      after: {
        name,
        roleId,
        active,
        ...(isAskedForOutlets && { locationIds }),
        courier,
        ...(isOtherPhone && { phone }),
      },
    });
  });
  // Comes after the transaction, so it reads the new rights. It takes the session from the
  // services, not the one this request began with, as somebody else may have signed in during the
  // hashing.
  renewSession(context.services);
}

/** No outlet at all would mean every outlet. */
const noneIfEmpty = (ids: readonly string[] | null | undefined): readonly string[] | null => (ids?.length ? ids : null);

/**
 * Depends on the role, on the outlets the signed-in person may give and on the current outlet. An
 * owner who hires a cashier at the main outlet gets a list with just that one, and null for an
 * admin; an admin limited to the main outlet gets only that outlet for another admin.
 */
function defaultLocationIds(context: RequestContext, { systemRole }: RoleRecord): readonly string[] | null {
  const access = defaultAccessForRole(systemRole, givableOutlets(context), currentLocationId(context.database));
  return outletIdsFromForm({ ...access, locationIds: [] });
}
