import * as v from 'valibot';
import { askServer } from '../../core/api-client.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { AppError, errorText } from '../../core/errors.ts';
import { filledText, listOf, orNull, readJson } from '../../core/json.ts';
import type { ServerAccess } from '../../core/server-access.ts';
import type { PublicProfileRequest } from '../../core/server-api.ts';
import type { AppServices } from '../../core/services.ts';
import { loadSyncSettings, syncEnabled } from '../../core/sync-settings.ts';
import { nowIso } from '../../core/time.ts';
import { withServerToken } from '../../sync/server-token.ts';
import { buildPublicProfile } from './public-profile.ts';
import { loadPublicProfilePushState, type PublicProfilePushState, updatePublicProfilePushState } from './push-state.ts';

const hour = 3_600_000;
/** A listed outlet is heard of at least so often: who falls silent has closed. */
const heartbeat = 7 * 24 * hour;

type Outcome = 'BUSY' | 'CLOUD' | 'NO_STORE' | 'NOT_LISTED' | 'UNCHANGED' | 'WAIT' | 'SENT' | 'STOPPED' | 'FAILED';

export interface PublicProfilePushResult {
  code: Outcome;
  /** Why it failed. */
  detail?: string;
}

/** Now and then: tells the directory what has changed, and that the store is still there. */
export async function publishNowAndThen(services: AppServices): Promise<void> {
  await publishPublicProfile(services);
}

/** Soon after somebody has changed what the public sees. */
export async function publishWhenDue(services: AppServices): Promise<void> {
  if (loadPublicProfilePushState(services.database).due) await publishPublicProfile(services, { force: true });
}

const publishing = new WeakSet<AppDatabase>();

/** Forced, it also sends what the server has already, and right after a failure. */
export async function publishPublicProfile(
  services: AppServices,
  { force = false }: { force?: boolean } = {},
): Promise<PublicProfilePushResult> {
  const { database, errorLog } = services;
  if (publishing.has(database)) return { code: 'BUSY' };
  publishing.add(database);
  try {
    return await publish(services, force);
  } catch (error) {
    errorLog.recordError(error, (error as Error).stack ?? null, 'app');
    return { code: 'FAILED', detail: errorText(error) };
  } finally {
    publishing.delete(database);
  }
}

async function publish({ database, serverAccess }: AppServices, force: boolean): Promise<PublicProfilePushResult> {
  const state = loadPublicProfilePushState(database);
  const publishedBySync = (): PublicProfilePushResult => {
    if (!state.cloud) updatePublicProfilePushState(database, { cloud: true });
    return { code: 'CLOUD' };
  };
  if (syncEnabled(loadSyncSettings(database))) return publishedBySync();
  const profile = buildPublicProfile(database);
  if (!profile) return { code: 'NO_STORE' };
  const isListed = hasListedOutlet(profile);
  // An outlet that was listed is taken off the directory by one more push.
  if (!isListed && !hasListedOutlet(readJson(state.sentBody, sentShape))) return { code: 'NOT_LISTED' };
  const body = JSON.stringify(profile);
  if (!force && body === state.sentBody && !(isListed && isOlderThan(state.lastHeartbeatAt, heartbeat))) {
    return { code: 'UNCHANGED' };
  }
  if (!force && state.failedAt !== null && !isOlderThan(state.failedAt, waitAfter(state.failures))) {
    return { code: 'WAIT' };
  }
  // Now, so that what somebody changes while this is on its way is sent as well.
  if (state.due) updatePublicProfilePushState(database, { due: false });
  try {
    const outlets = await sendPublicProfile(serverAccess, profile);
    const now = nowIso();
    updatePublicProfilePushState(database, {
      sentBody: body,
      sentAt: now,
      lastHeartbeatAt: now,
      failedAt: null,
      lastError: null,
      failures: 0,
      outlets,
    });
    return { code: 'SENT' };
  } catch (error) {
    if (!(error instanceof AppError)) throw error;
    const { code } = error;
    if (code === 'USE_SYNC') return publishedBySync();
    const failures = state.failures + 1;
    updatePublicProfilePushState(database, { failedAt: nowIso(), lastError: code, failures });
    return { code: code === 'STORE_DELETED' ? 'STOPPED' : 'FAILED', detail: code };
  }
}

const sentShape = v.object({ outlets: listOf(v.object({ listed: v.boolean() })) });

const hasListedOutlet = (profile: { outlets: readonly { listed: boolean }[] } | null): boolean =>
  profile?.outlets.some(({ listed }) => listed) ?? false;

/** A time that lies ahead comes from a clock that was wrong, and holds nothing up. */
function isOlderThan(time: string | null, milliseconds: number): boolean {
  const age = Date.now() - Date.parse(time ?? '');
  return !(age >= 0 && age < milliseconds);
}

/** Longer after each failure, up to a day. */
const waitAfter = (failures: number): number => Math.min(2 ** Math.max(failures - 1, 0), 24) * hour;

const text = orNull(filledText);
const answerShape = v.object({
  results: v.fallback(
    listOf(
      v.object({
        locationId: v.string(),
        state: text,
        citySlug: text,
        slug: text,
        warnings: v.fallback(listOf(v.string()), []),
        stateReason: text,
      }),
    ),
    [],
  ),
});

async function sendPublicProfile(
  server: ServerAccess,
  json: PublicProfileRequest,
): Promise<PublicProfilePushState['outlets']> {
  const path = '/api/v1/devices/public-profile';
  const send = () => askServer(server, { method: 'POST', path, json, timeoutSeconds: 30 }, answerShape);
  // A shop that shares its data with no other device has no place on the server until now.
  const { results } = await withServerToken(server, send);
  return Object.fromEntries(
    results.map(({ locationId, state, citySlug, slug, warnings, stateReason }) => {
      const isListed = state === 'LISTED';
      const url = isListed && citySlug && slug ? `${server.apiBaseUrl}/toko/${citySlug}/${slug}` : null;
      return [locationId, { state, url, warnings, hiddenReason: isListed ? null : stateReason }];
    }),
  );
}
