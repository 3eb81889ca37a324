import { hasCode } from '../core/errors.ts';
import { finishWork, type Progress } from '../core/long-work.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { AppServices } from '../core/services.ts';
import {
  isJoining,
  loadSyncSettings,
  noteSyncProgress,
  type SyncSettings,
  syncEnabled,
  syncErrorRecord,
} from '../core/sync-settings.ts';
import { finishQueueing, lastQueued, pendingOutboxCount } from './outbox.ts';
import { pullChanges, runRepull } from './pull.ts';
import { pushChanges } from './push.ts';
import { ensureRegisteredVersion, tellSyncIsOff } from './registration.ts';
import { type SyncHook, syncHooks } from './sync-hooks.ts';
import { keepTrackingAddress } from './tracking-address.ts';

/** How the device stands towards the server, for screens. */
export interface SyncStatus extends SyncSettings {
  isRunning: boolean;
  /** How many changed rows wait to be sent. */
  pendingCount: number;
}

interface SyncRun {
  progress: Progress | null;
  /** Tells whether something is left for the next run. */
  end: Promise<boolean>;
}

/** The one run of each open store. Whoever wants another joins it. */
const running = new WeakMap<AppServices, SyncRun>();

/** Stores whose status somebody has read since the last run. */
const statusRead = new WeakSet<AppServices>();

export function loadSyncStatus(services: AppServices): SyncStatus {
  statusRead.add(services);
  return {
    ...loadSyncSettings(services.database),
    isRunning: running.has(services),
    pendingCount: pendingOutboxCount(services.database),
  };
}

const usualWait = 60 * 60_000;

export interface LongUnsent {
  count: number;
  /** The server doesn't know this device any more: no better line helps. */
  isShutOut: boolean;
}

/**
 * How many changes wait for longer than usual, although the device keeps trying: the others don't see them. Null while
 * nobody needs to care, also when the app has only just been opened again.
 */
export function loadLongUnsent({ database }: RequestContext): LongUnsent | null {
  const { enabled, lastError, lastPushAt } = loadSyncSettings(database);
  const oldest = database.selectOne<{ at: string }>('SELECT at FROM sync_outbox ORDER BY id LIMIT 1');
  if (!enabled || lastError === null || oldest === null) return null;
  const ageOf = (at: string | null) => Date.now() - Date.parse(at ?? oldest.at);
  const isTrying = ageOf(lastError.at) < 10 * 60_000;
  if (!isTrying || Math.min(ageOf(oldest.at), ageOf(lastPushAt)) <= usualWait) return null;
  return { count: pendingOutboxCount(database), isShutOut: lastError.code === 'UNAUTHENTICATED' };
}

/** Brings the device and the server in step. It never fails: what went wrong is in the status. */
async function syncNow(services: AppServices): Promise<SyncStatus> {
  await joinRun(services).end;
  return loadSyncStatus(services);
}

/** The same with a run that begins after all that this device has written until now. */
export async function syncAfterCurrent(services: AppServices): Promise<SyncStatus> {
  await running.get(services)?.end;
  return syncNow(services);
}

/** The same for who looks on: the first run of a large store takes minutes. */
export async function* watchSync(services: AppServices): AsyncGenerator<Progress, SyncStatus, void> {
  const run = joinRun(services);
  const hasEnded = run.end.then(() => true);
  const pause = () => new Promise<false>((resolve) => setTimeout(() => resolve(false), 300));
  while (!(await Promise.race([hasEnded, pause()]))) if (run.progress) yield run.progress;
  return loadSyncStatus(services);
}

/** What the app does by itself, again and again. After a long absence one run is not enough. */
export async function syncInBackground(services: AppServices): Promise<void> {
  while (!isJoining(services.database) && (await joinRun(services).end));
}

function joinRun(services: AppServices): SyncRun {
  const current = running.get(services);
  if (current) return current;
  const tell = (progress: Progress) => {
    run.progress = progress;
  };
  const end = finishWork(runSync(services), { tell }).finally(() => {
    running.delete(services);
    // Whoever shows the status reads it again, and so hears of the next run too.
    if (statusRead.delete(services)) services.database.noteChange();
  }) as Promise<boolean>;
  const run: SyncRun = { progress: null, end };
  running.set(services, run);
  return run;
}

async function* runSync(services: AppServices): AsyncGenerator<Progress, boolean, void> {
  const { database } = services;
  if (!syncEnabled(loadSyncSettings(database))) {
    await tellSyncIsOff(services);
    return false;
  }
  await ensureRegisteredVersion(services);
  let hasMore: boolean;
  try {
    let sent = yield* sendWhatFits(services);
    yield* runRepull(services);
    const pulled = yield* pullChanges(services);
    const queued = lastQueued(database);
    await callHooks((hook) => hook.afterPull?.(services, pulled.changed, !pulled.hasMore));
    // Another phone that corrects the same without knowing of this would be corrected in its turn, and so on for ever.
    if (lastQueued(database) !== queued) sent = yield* sendWhatFits(services);
    noteSyncProgress(database, { lastError: sent.lastError });
    hasMore = sent.hasMore || pulled.hasMore;
  } catch (error) {
    noteSyncProgress(database, { lastError: syncErrorRecord(error) });
    return false;
  }
  await keepTrackingAddress(services);
  return hasMore;
}

/** What the server has no room for waits here. This device still hears what the others do. */
async function* sendWhatFits(
  services: AppServices,
): AsyncGenerator<Progress, Pick<SyncSettings, 'lastError'> & { hasMore: boolean }, void> {
  await callHooks((hook) => hook.beforePush?.(services));
  yield* finishQueueing(services.database);
  try {
    return { hasMore: yield* pushChanges(services), lastError: null };
  } catch (error) {
    if (!hasCode(error, 'STORE_FULL', 'SERVER_FULL')) throw error;
    return { hasMore: false, lastError: syncErrorRecord(error) };
  }
}

async function callHooks(call: (hook: SyncHook) => unknown): Promise<void> {
  for (const hook of syncHooks()) {
    try {
      await finishWork(call(hook));
    } catch {
      // Each hook comes again with the next run.
    }
  }
}
