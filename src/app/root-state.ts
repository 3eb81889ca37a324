import { cashRecordingMode } from '../cash/cash-settings.ts';
import type { CashRecordingMode } from '../cash/recording-mode.ts';
import { businessInfoFor } from '../core/business-info.ts';
import { ownOutletName } from '../core/outlets.ts';
import type { AppServices } from '../core/services.ts';
import type { ScreenSession, UserSession } from '../core/session.ts';
import { hasStore, loadSyncSettings } from '../core/sync-settings.ts';
import { backupTroubleSince } from '../data_io/backup/daily-backup.ts';
import { seesWholeStore } from '../purchasing/purchasing-access.ts';
import { hasLostOutlet, needsBranchChoice, pausedOutletName } from '../store/device-outlet.ts';
import { workshopSettings } from '../store/workshop-settings.ts';

/** What decides the first screen, and what it offers and is called. */
export interface RootState {
  setupComplete: boolean;
  branchChoiceNeeded: boolean;
  /** The outlet of this device, while it is closed for a time. */
  pausedOutletName: string | null;
  session: ScreenSession | null;
  /** The server's id of this device, while the two are in step. */
  syncedAs: string | null;
  businessName: string;
  /** Null where the store has only one. */
  outletName: string | null;
  /** Whether the user works for all outlets there are. */
  seesWholeStore: boolean;
  /** The parts of the app that the store does without. */
  modulesOff: string[];
  hasLifts: boolean;
  cashMode: CashRecordingMode;
  /** Since when the store has had no backup, for those who should know. */
  backupTroubleSince: string | null;
}

export function loadRootState(services: AppServices, closedDoorsFor: (session: UserSession) => string[]): RootState {
  const { database, session } = services;
  const setupComplete = hasStore(database);
  const { enabled, deviceId, lastError } = loadSyncSettings(database);
  const off = database.selectAll<{ key: string }>('SELECT key FROM module_flags WHERE enabled = 0');
  return {
    setupComplete,
    branchChoiceNeeded: setupComplete && needsBranchChoice(database),
    pausedOutletName: pausedOutletName(database),
    // Whoever works at an outlet that has closed says first where the device is now.
    session: session && !hasLostOutlet(database) ? { ...session, closedDoors: closedDoorsFor(session) } : null,
    syncedAs: enabled && lastError === null ? deviceId : null,
    businessName: businessInfoFor(database, null).name,
    outletName: ownOutletName(database),
    seesWholeStore: session !== null && seesWholeStore({ database, session }),
    modulesOff: off.map(({ key }) => key),
    hasLifts: workshopSettings(database).bays > 0,
    cashMode: cashRecordingMode(database),
    backupTroubleSince: backupTroubleSince(services),
  };
}
