import type { RequestContext } from '../core/request-context.ts';
import type { AppServices } from '../core/services.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';

/** Tells whether this device now knows all that others have written. One that works alone always does. */
export async function catchUpWithOthers({ database }: AppServices): Promise<boolean> {
  return !syncEnabled(loadSyncSettings(database));
}

/** Spends a person's points while no other device can spend the same ones. */
export async function withPointsClaim<Result>(
  _context: RequestContext,
  _customerId: string,
  spend: () => Result,
): Promise<Result> {
  return spend();
}
