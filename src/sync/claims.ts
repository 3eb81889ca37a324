import * as v from 'valibot';
import { AppError } from '../core/errors.ts';
import { orNull } from '../core/json.ts';
import type { AppServices } from '../core/services.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { firstLetters } from '../core/texts.ts';
import { syncRequest } from './sync-request.ts';
import { syncAfterCurrent } from './sync-run.ts';

const claimShape = v.object({
  granted: v.fallback(v.boolean(), false),
  deviceCode: orNull(v.string()),
  holderName: orNull(v.string()),
});

/** A record that only one device of the store may change at a time. */
export interface Claim {
  /** Such as "points:" and a customer's id. */
  key: string;
  /** What somebody reads who comes too late. It names the other device, such as "H2 (Budi)". */
  refusal: (device: string) => string;
  /** For what can be done once: the record stays claimed afterwards, for some seconds or for good. */
  staysClaimed?: { seconds: number | null };
}

/**
 * Does something while no other device can, and after hearing what those have done: one that has slept may be granted
 * what was done long ago. Nobody at the counter waits for long. Without sync or a connection the work goes on unclaimed,
 * and what is booked is booked: when the others can't be told at once, they are kept waiting.
 */
export async function underClaims<Result>(
  services: AppServices,
  claims: readonly Claim[],
  work: () => Result | Promise<Result>,
): Promise<Result> {
  const held: Claim[] = [];
  let result: Result;
  try {
    for (const claim of claims) {
      if (!(await isGranted(services, claim))) break;
      held.push(claim);
    }
    if (held.length > 0) await withPatience(syncAfterCurrent(services));
    result = await work();
  } catch (error) {
    await release(services, held);
    throw error;
  }
  const passing = held.filter(({ staysClaimed }) => !staysClaimed);
  if (passing.length > 0) await withPatience(releaseOnceTold(services, passing));
  return result;
}

/** False where there is nobody to ask. */
async function isGranted(services: AppServices, { key, refusal, staysClaimed }: Claim): Promise<boolean> {
  if (!syncEnabled(loadSyncSettings(services.database))) return false;
  const seconds = staysClaimed ? staysClaimed.seconds : 120;
  const ownName = cleanDisplayName(services.session?.name);
  const json = {
    key,
    ...(seconds !== null && { ttlSeconds: seconds }),
    ...(ownName !== null && { holderName: ownName }),
  };
  const answer = await askForClaim(services, '/api/v1/sync/claims', json);
  if (!answer || answer.granted) return answer !== null;
  const device = answer.deviceCode ?? 'lain';
  throw new AppError('CLAIMED_ELSEWHERE', refusal(answer.holderName ? `${device} (${answer.holderName})` : device));
}

/** Lets the others go on, once they can see what was done. Else the claims run out by themselves. */
async function releaseOnceTold(services: AppServices, claims: readonly Claim[]): Promise<void> {
  const { lastError } = await syncAfterCurrent(services);
  if (lastError === null) await release(services, claims);
}

const release = (services: AppServices, claims: readonly Claim[]): Promise<unknown> =>
  Promise.all(claims.map(({ key }) => askForClaim(services, '/api/v1/sync/claims/release', { key })));

/** Nobody at the counter waits for a run that sends a whole store. It goes on without them. */
export const withPatience = (work: Promise<unknown>, ms = 10_000): Promise<unknown> =>
  Promise.race([work, new Promise((resolve) => setTimeout(resolve, ms))]);

const askForClaim = ({ serverAccess }: AppServices, path: string, json: object) =>
  syncRequest(serverAccess, { method: 'POST', path, json, timeoutSeconds: 6 }, claimShape).catch(() => null);

const invisible = /[\p{Cc}\u00AD\u200B-\u200F\u2028-\u202E\u2060-\u2064\uFEFF]+/gu;

/** A name as another device may show it: on one line, and no longer than fits there. */
function cleanDisplayName(name = ''): string | null {
  const line = name.replace(invisible, ' ').replace(/\s+/g, ' ').trim();
  return firstLetters(line, 40).trim() || null;
}
