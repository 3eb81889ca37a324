import type { RequestContext } from '../core/request-context.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { findOutletRow } from '../store/outlet-row.ts';
import { mapProfileDenial } from './map-profile-access.ts';
import { needsConsentRenewal } from './public-consent.ts';
import { loadPublicProfilePushState, type PublicProfilePushState } from './publishing/push-state.ts';

interface Publication {
  at: string;
  /** Why it has failed. */
  problem: string | null;
}

export interface ListingStatus {
  isListed: boolean;
  /** The outlet's page, once customers find it. */
  url: string | null;
  /** What the server would like to be better. */
  warnings: readonly string[];
  /** Null while there was none, and where the profile travels with everything else. */
  lastPublication: Publication | null;
  /** The user should look at what is shown today. */
  needsReview: boolean;
}

/** Whether and where customers find an outlet. */
export function loadListingStatus(context: RequestContext, locationId: string): ListingStatus {
  const { database } = context;
  const outlet = findOutletRow(database, locationId);
  const state = loadPublicProfilePushState(database);
  const { url = null, warnings = [] } = state.outlets[locationId] ?? {};
  const isSynced = state.cloud || syncEnabled(loadSyncSettings(database));
  return {
    isListed: outlet?.public_listed === 1,
    url,
    warnings,
    lastPublication: isSynced ? null : lastPublicationOf(state),
    needsReview: outlet !== null && needsConsentRenewal(outlet) && mapProfileDenial(context, locationId) === null,
  };
}

function lastPublicationOf({ failedAt, lastError, sentAt }: PublicProfilePushState): Publication | null {
  if (failedAt === null) return sentAt === null ? null : { at: sentAt, problem: null };
  return {
    at: failedAt,
    problem: problems[lastError ?? ''] ?? 'belum tersambung ke internet atau server sibuk',
  };
}

const problems: Readonly<Record<string, string>> = {
  STORE_DELETED: 'toko tidak aktif di server',
  UNKNOWN_DEVICE: 'server tidak mengenal HP ini, masuk lagi di Pengaturan → Sinkronisasi',
};
