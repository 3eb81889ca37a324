import * as v from 'valibot';
import { AppError } from '../core/errors.ts';
import { orNull } from '../core/json.ts';
import type { ClaimRequest } from '../core/server-api.ts';
import type { AppServices } from '../core/services.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { syncRequest } from './sync-request.ts';
import { syncAfterCurrent } from './sync-run.ts';

const claimShape = v.object({
  granted: v.fallback(v.boolean(), false),
  deviceCode: orNull(v.string()),
  holderName: orNull(v.string()),
});

/** The right to change a record that no other device of the store may change meanwhile. */
export interface Claim {
  readonly key: string;
}

/**
 * Does something with a record while no other device can, and after hearing what those have done with it. What is booked
 * is booked: when the others can't be told at once, they are kept waiting, and not whoever stands at the counter.
 */
export async function underClaim<Result>(
  services: AppServices,
  key: string,
  refusal: (device: string) => string,
  work: () => Result | Promise<Result>,
): Promise<Result> {
  const claim = await claimRecord(services, key, refusal);
  if (!claim) return await work();
  let result: Result;
  try {
    result = await work();
  } catch (error) {
    await releaseRecordClaim(services, key);
    throw error;
  }
  await releaseClaimAfterSync(services, claim);
  return result;
}

/**
 * Asks for a record, such as "points:" and a customer's id, and brings the device up to date with it. Null where nobody
 * can give it: without sync or a connection the work goes on unclaimed. When another device has the record, the refusal
 * names it, such as "H2 (Budi)".
 */
export async function claimRecord(
  services: AppServices,
  key: string,
  refusal: (device: string) => string,
): Promise<Claim | null> {
  if (!(await isGranted(services, { key, ttlSeconds: 120 }, refusal))) return null;
  await withPatience(syncAfterCurrent(services));
  return { key };
}

/**
 * Does something that only one device may do, and once: what it was done with stays claimed, until somebody undoes it or
 * the given time is over.
 */
export async function underLastingClaim<Result>(
  services: AppServices,
  key: string,
  refusal: (device: string) => string,
  work: () => Result | Promise<Result>,
  ttlSeconds?: number,
): Promise<Result> {
  const granted = await isGranted(services, { key, ttlSeconds }, refusal);
  try {
    return await work();
  } catch (error) {
    if (granted) await releaseRecordClaim(services, key);
    throw error;
  }
}

/** False where there is nobody to ask. */
async function isGranted(
  services: AppServices,
  claim: Pick<ClaimRequest, 'key' | 'ttlSeconds'>,
  refusal: (device: string) => string,
): Promise<boolean> {
  if (!syncEnabled(loadSyncSettings(services.database))) return false;
  const ownName = cleanDisplayName(services.session?.name);
  const json = { ...claim, ...(ownName !== null && { holderName: ownName }) };
  const answer = await askForClaim(services, '/api/v1/sync/claims', json);
  if (!answer || answer.granted) return answer !== null;
  const device = answer.deviceCode ?? 'lain';
  throw new AppError('CLAIMED_ELSEWHERE', refusal(answer.holderName ? `${device} (${answer.holderName})` : device));
}

/** Lets the others have the record, once they can see what was done with it; else the claim runs out by itself. */
export async function releaseClaimAfterSync(services: AppServices, claim: Claim): Promise<void> {
  const release = async () => {
    const { lastError } = await syncAfterCurrent(services);
    if (lastError === null) await releaseRecordClaim(services, claim.key);
  };
  await withPatience(release());
}

/** Nobody at the counter waits for a run that sends a whole store. It goes on without them. */
export const withPatience = (work: Promise<unknown>, ms = 10_000): Promise<unknown> =>
  Promise.race([work, new Promise((resolve) => setTimeout(resolve, ms))]);

/** For a claim under which nothing was changed. */
export async function releaseRecordClaim(services: AppServices, key: string): Promise<void> {
  if (syncEnabled(loadSyncSettings(services.database))) {
    await askForClaim(services, '/api/v1/sync/claims/release', { key });
  }
}

const askForClaim = ({ serverAccess }: AppServices, path: string, json: object) =>
  syncRequest(serverAccess, { method: 'POST', path, json, timeoutSeconds: 6 }, claimShape).catch(() => null);

const invisible = /[\p{Cc}\u00AD\u200B-\u200F\u2028-\u202E\u2060-\u2064\uFEFF]+/gu;

/** A name as another device may show it: on one line, and no longer than fits there. */
function cleanDisplayName(name = ''): string | null {
  const line = name.replace(invisible, ' ').replace(/\s+/g, ' ').trim();
  return Array.from(line).slice(0, 40).join('').trim() || null;
}
