import { businessInfoFor } from '../core/business-info.ts';
import { currentLocationIdOrNull } from '../core/location.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import type { AppServices } from '../core/services.ts';
import type { UserSession } from '../core/session.ts';
import { hasBusinessProfile } from '../core/settings.ts';
import { isJoining, loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';

/** What decides the first screen, and the names that stand above it. */
export interface RootState {
  setupComplete: boolean;
  branchChoiceNeeded: boolean;
  session: UserSession | null;
  /** With the outlet's name where the store has several. */
  businessName: string;
  outletName: string | null;
}

export function loadRootState({ database, session }: AppServices): RootState {
  const setupComplete = hasBusinessProfile(database) && !isJoining(database);
  const sync = loadSyncSettings(database);
  const { name, outletName } = businessInfoFor(database, currentLocationIdOrNull(database));
  return {
    setupComplete,
    branchChoiceNeeded: setupComplete && syncEnabled(sync) && sync.branchChosen !== true && hasMultipleStores(database),
    session,
    businessName: name,
    outletName,
  };
}
