import { loadActivityLog } from './activity-log.ts';
import { currentOutletAccess } from './outlet-access.ts';
import { listRoles, saveRole } from './roles.ts';
import { listSignInUsers, signIn, signOut } from './sign-in.ts';
import { listUsers } from './staff-directory.ts';
import { loadStaffFormState } from './staff-form.ts';

export const operations = {
  currentOutletAccess,
  listRoles,
  listUsers,
  loadActivityLog,
  loadStaffFormState,
  saveRole,
};
export const openOperations = { listSignInUsers, signIn, signOut };
