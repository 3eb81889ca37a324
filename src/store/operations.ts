import { forAnybody, forRight, forSignedIn } from '../core/door.ts';
import { loadBusinessProfile, saveBusinessProfile } from './business-profile.ts';
import { listOutletRows } from './outlet-list.ts';
import { setUpStore } from './set-up-store.ts';

export const operations = {
  ...forAnybody({ setUpStore }),
  ...forSignedIn({ listOutletRows, loadBusinessProfile }),
  ...forRight('settings.manage', { saveBusinessProfile }),
};
