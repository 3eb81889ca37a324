import type { AppDatabase } from '../../core/database/database.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { AppServices } from '../../core/services.ts';
import { readMeta, writeMeta } from '../../core/settings.ts';
import { loadSyncSettings } from '../../core/sync-settings.ts';
import { daysAgo, isoUtc, nowIso } from '../../core/time.ts';
import { isSendingAll } from '../../sync/outbox.ts';
import { backupTime, isBackupOf } from './backup-names.ts';
import { sentBackupKey } from './make-backup.ts';
import { mayHandleBackups } from './restore-backup.ts';

/** A backup lies elsewhere too, as far as its user knows. */
export function noteBackupSent({ database }: AppServices, name: string): void {
  // These can't be restored, or may be of a store that was here before.
  if (isBackupOf(name, 'rusak') || isBackupOf(name, 'sebelum-pulihkan') || isBackupOf(name, 'sebelum-gabung')) return;
  const madeAt = isoUtc(backupTime(name));
  if (latestOf([readMeta(database, sentBackupKey), madeAt]) === madeAt) writeMeta(database, sentBackupKey, madeAt);
}

/** What is no work: a shop that was only set up and looked at has nothing to lose. */
const settingUp = ['auth', 'business_profile', 'locations', 'roles', 'settings', 'sync', 'system', 'users'];

export interface OnlyHere {
  since: string;
  /** The server has it all, but nothing except this device leads there. */
  isOnServer: boolean;
}

/**
 * For who can do something about it: since when all work is on this device alone, or can be reached from it alone, once two
 * weeks of it would be lost with the phone. Who has never brought any to safety hears of it sooner.
 */
export function loadOnlyHereSince(context: RequestContext): OnlyHere | null {
  if (!mayHandleBackups(context)) return null;
  const { database, session } = context;
  const sync = loadSyncSettings(database);
  if (!sync.enabled || sync.lastError !== null) {
    // A device that has joined a store got all of it from there.
    const onServer = isSendingAll(database) ? null : (sync.lastPushAt ?? (sync.joined ? sync.lastPullAt : null));
    const wasEverSafe = (onServer ?? readMeta(database, sentBackupKey)) !== null;
    const since = workSince(database, wasEverSafe ? 14 : 3, onServer);
    if (since !== null) return { since, isOnServer: false };
  }
  // A device that the server doesn't know any more gets no code from it.
  const mayAskForCode = sync.enabled && sync.lastError?.code !== 'UNAUTHENTICATED' && session.systemRole === 'OWNER';
  const since = mayAskForCode && sync.hasWayBack === false ? workSince(database, 14) : null;
  return since === null ? null : { since, isOnServer: true };
}

/** Since when there is work that no backup has taken off the device, nor anything else by that time; null for fewer days. */
function workSince(database: AppDatabase, days: number, safeUntil: string | null = null): string | null {
  // The services that a shop begins with are noted in its first moments.
  const { begun } = database.selectOne(
    "SELECT strftime('%Y-%m-%dT%H:%M:%fZ', min(created_at), '+1 minute') AS begun FROM business_profile",
  ) as { begun: string | null };
  const oldest = database.selectOne<{ at: string }>(
    `SELECT at FROM audit_logs WHERE at > ? AND user_id IS NOT NULL AND entity NOT IN (SELECT value FROM json_each(?))
     ORDER BY at LIMIT 1`,
    [latestOf([readMeta(database, sentBackupKey), safeUntil, begun]), JSON.stringify(settingUp)],
  );
  return oldest && oldest.at <= daysAgo(days) ? oldest.at : null;
}

/** What lies ahead was dated by a clock that was wrong, and would count for years. */
const latestOf = (times: readonly (string | null)[]): string =>
  times.reduce<string>((latest, time) => (time && time > latest && time <= nowIso() ? time : latest), '');
