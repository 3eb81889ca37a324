import * as v from 'valibot';
import { askServer } from '../../core/api-client.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { AppError, errorText, hasCode } from '../../core/errors.ts';
import { filledText, listOf, orNull, readJson } from '../../core/json.ts';
import type { ServerAccess } from '../../core/server-access.ts';
import type { OffMapRequest, PublicProfileRequest } from '../../core/server-api/directory.ts';
import type { AppServices } from '../../core/services.ts';
import { loadSyncSettings, syncEnabled } from '../../core/sync-settings.ts';
import { isRecent, nowIso } from '../../core/time.ts';
import { isSendingAll, pendingOutboxCount } from '../../sync/outbox.ts';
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

async function publish(services: AppServices, force: boolean): Promise<PublicProfilePushResult> {
  const { database, serverAccess } = services;
  const isSynced = syncEnabled(loadSyncSettings(database));
  const state = loadPublicProfilePushState(database);
  const profile = buildPublicProfile(database);
  if (!profile) return { code: 'NO_STORE' };
  const isListed = hasListedOutlet(profile);
  const isOff = (id: string) => !profile.outlets.some(({ locationId, listed }) => listed && locationId === id);
  // A shop that the server doesn't know was never on the map.
  const takenOff = serverAccess.apiToken() === null ? [] : state.takenOff.filter(isOff);
  // An outlet that was listed is taken off the directory by one more push.
  const wasListed = takenOff.length > 0 || hasListedOutlet(readJson(state.sentBody, sentShape));
  if (!isListed && !wasListed) {
    if (state.due) updatePublicProfilePushState(database, { due: false });
    return { code: 'NOT_LISTED' };
  }
  const body = JSON.stringify(profile);
  const hasChanged = body !== state.sentBody;
  // Of a store that devices share, the server publishes what they have sent: this one's changes have to be there first.
  const isAhead = isSynced && (hasChanged || isSendingAll(database));
  if (isAhead && pendingOutboxCount(database) > 0) return { code: 'CLOUD' };
  const isNews = hasChanged || takenOff.length > 0 || (isListed && !isRecent(state.lastHeartbeatAt, heartbeat));
  if (!force && !isNews) return { code: 'UNCHANGED' };
  const mayTry = !isRecent(state.failedAt, waitAfter(state.failures));
  if (!force && !mayTry) return { code: 'WAIT' };
  // Now, so that what somebody changes while this is on its way is sent as well.
  if (state.due) updatePublicProfilePushState(database, { due: false });
  try {
    const outlets = isSynced
      ? await tellDirectory(serverAccess, '/synced', {})
      : await publishAlone(services, profile, takenOff);
    const now = nowIso();
    updatePublicProfilePushState(database, {
      sentBody: body,
      sentAt: now,
      lastHeartbeatAt: now,
      failedAt: null,
      lastError: null,
      failures: 0,
      outlets,
      takenOff: loadPublicProfilePushState(database).takenOff.filter((id) => !state.takenOff.includes(id)),
      ...(isSynced && { cloud: true }),
    });
    return { code: isSynced ? 'CLOUD' : 'SENT' };
  } catch (error) {
    if (!(error instanceof AppError)) throw error;
    const { code } = error;
    if (code === 'USE_SYNC') {
      updatePublicProfilePushState(database, { cloud: true });
      return { code: 'CLOUD' };
    }
    const failures = state.failures + 1;
    updatePublicProfilePushState(database, { failedAt: nowIso(), lastError: code, failures });
    return { code: code === 'STORE_DELETED' ? 'STOPPED' : 'FAILED', detail: code };
  }
}

/** For a shop that shares its data with no other device. It has no place on the server until now. */
async function publishAlone(
  services: AppServices,
  profile: PublicProfileRequest,
  takenOff: string[],
): Promise<PublicProfilePushState['outlets']> {
  const { serverAccess } = services;
  try {
    return await withServerToken(services, () => tellDirectory(serverAccess, '', profile));
  } catch (error) {
    // Other devices share the store after all, and say what stands on the map. What was taken off here isn't theirs to keep.
    if (!hasCode(error, 'USE_SYNC') || takenOff.length === 0) throw error;
    return tellDirectory(serverAccess, '/off', { locationIds: takenOff } satisfies OffMapRequest);
  }
}

const sentShape = v.object({ outlets: listOf(v.object({ listed: v.boolean() })) });

const hasListedOutlet = (profile: { outlets: readonly { listed: boolean }[] } | null): boolean =>
  profile?.outlets.some(({ listed }) => listed) ?? false;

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

/** Gives how the outlets stand in the directory from now on. */
async function tellDirectory(
  server: ServerAccess,
  what: '' | '/synced' | '/off',
  json: object,
): Promise<PublicProfilePushState['outlets']> {
  const path = `/api/v1/devices/public-profile${what}`;
  const { results } = await askServer(server, { method: 'POST', path, json, timeoutSeconds: 30 }, answerShape);
  return Object.fromEntries(
    results.map(({ locationId, state, citySlug, slug, warnings, stateReason }) => {
      const isListed = state === 'LISTED';
      const url = isListed && citySlug && slug ? `${server.apiBaseUrl}/toko/${citySlug}/${slug}` : null;
      return [locationId, { state, url, warnings, hiddenReason: isListed ? null : stateReason }];
    }),
  );
}
