import { businessInfoFor } from '../core/business-info.ts';
import { currentLocationOrNull, hasMultipleStores } from '../core/outlets.ts';
import type { AppServices } from '../core/services.ts';
import type { UserSession } from '../core/session.ts';
import { hasBusinessProfile } from '../core/settings.ts';
import { isJoining } from '../core/sync-settings.ts';
import { needsBranchChoice } from '../store/device-outlet.ts';

/** What decides the first screen, and the names that stand above it. */
export interface RootState {
  setupComplete: boolean;
  branchChoiceNeeded: boolean;
  session: UserSession | null;
  businessName: string;
  /** Null where the store has only one. */
  outletName: string | null;
  /** The parts of the app that the store does without. */
  modulesOff: string[];
}

export function loadRootState({ database, session }: AppServices): RootState {
  const setupComplete = hasBusinessProfile(database) && !isJoining(database);
  const off = database.selectAll<{ key: string }>('SELECT key FROM module_flags WHERE enabled = 0');
  return {
    setupComplete,
    branchChoiceNeeded: setupComplete && needsBranchChoice(database),
    session,
    businessName: businessInfoFor(database, null).name,
    outletName: hasMultipleStores(database) ? (currentLocationOrNull(database)?.name ?? null) : null,
    modulesOff: off.map(({ key }) => key),
  };
}
