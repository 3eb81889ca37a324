import type { AppServices } from '../core/services.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { withPatience } from './claims.ts';
import { syncAfterCurrent } from './sync-run.ts';

/**
 * Hears what others have done a moment ago, as far as that takes no longer than somebody at the counter waits. Tells whether
 * that was all.
 */
export const hearOthers = async (services: AppServices): Promise<boolean> =>
  (await withPatience(catchUpWithOthers(services), 4000)) === true;

/** Tells whether this device now knows all that others have written. One that works alone always does. */
export async function catchUpWithOthers(services: AppServices): Promise<boolean> {
  if (!syncEnabled(loadSyncSettings(services.database))) return true;
  const start = nowIso();
  const { enabled, lastError, lastPullAt } = await syncAfterCurrent(services);
  return enabled && lastError === null && lastPullAt !== null && lastPullAt >= start;
}
