/*
 * Gathers the calls about the store into one flat object, in groups by who may make them: anybody,
 * somebody signed in, or the holder of a named right.
 */
import { forAnybody, forRight, forSignedIn } from '../core/door.ts';
import { listBranchChoices } from './branch-choices.ts';
import { loadBusinessProfile, saveBusinessProfile } from './business-profile.ts';
import { chooseDeviceOutlet, listOpenStores, moveDeviceOutlet } from './device-outlet.ts';
import { isLetIn, joinStore, showJoinCode } from './join-store.ts';
import { loadOutletForm } from './outlet-form.ts';
import { loadOutletList } from './outlet-list.ts';
import { archiveOutlet, restoreOutlet, setOutletActive } from './outlet-states.ts';
import { saveOutlet } from './save-outlet.ts';

/**
 * Each name belongs in one group only: listed again further down, it would replace the earlier
 * entry along with its condition.
 */
export const operations = {
  ...forAnybody({ chooseDeviceOutlet, isLetIn, joinStore, listOpenStores, showJoinCode }),
  ...forSignedIn({ listBranchChoices, loadBusinessProfile, loadOutletList }),
  ...forRight('settings.manage', { saveBusinessProfile }),
  ...forRight('branches.manage', {
    archiveOutlet,
    loadOutletForm,
    moveDeviceOutlet,
    restoreOutlet,
    saveOutlet,
    setOutletActive,
  }),
};
