import { forAnybody, forRight, forSignedIn } from '../core/door.ts';
import { loadActivityLog } from './activity-log.ts';
import { currentOutletAccess } from './outlet-access.ts';
import { listRoles, saveRole } from './roles.ts';
import { listSignInUsers, signIn, signOut } from './sign-in.ts';
import { listUsers } from './staff-directory.ts';
import { loadStaffFormState } from './staff-form.ts';

export const operations = {
  ...forAnybody({ listSignInUsers, signIn, signOut }),
  ...forSignedIn({ currentOutletAccess }),
  ...forRight('audit.view', { loadActivityLog }),
  ...forRight('users.manage', { listRoles, listUsers, loadStaffFormState, saveRole }),
};
