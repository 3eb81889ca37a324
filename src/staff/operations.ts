/*
 * Gathers the staff functions that can be called from outside and sorts them by who may call them:
 * anybody, whoever is signed in, or holders of a named right.
 */
import { forAnybody, forRight, forSignedIn } from '../core/door.ts';
import { loadActivityLog } from './activity-log.ts';
import { currentOutletAccess } from './outlet-access.ts';
import { changeOwnPin } from './own-pin.ts';
import { listOwnersForNewPin, renewOwnerPin } from './renew-owner-pin.ts';
import { listRoles, saveRole } from './roles.ts';
import { listSignInUsers, listSwitchedOffUsers, signIn, signOut } from './sign-in.ts';
import { createStaff, updateStaff } from './staff-accounts.ts';
import { loadStaffList } from './staff-directory.ts';
import { loadStaffFormState } from './staff-form.ts';

/**
 * The PIN renewal stands open to anybody since its owner can't sign in; renewOwnerPin itself
 * refuses unless mayRenewOwnerPin() agrees.
 */
export const operations = {
  ...forAnybody({ listOwnersForNewPin, listSignInUsers, listSwitchedOffUsers, renewOwnerPin, signIn, signOut }),
  ...forSignedIn({ changeOwnPin, currentOutletAccess }),
  ...forRight('audit.view', { loadActivityLog }),
  ...forRight('users.manage', { createStaff, listRoles, loadStaffFormState, loadStaffList, saveRole, updateStaff }),
};
