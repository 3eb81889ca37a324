import type { Progress } from '../../core/long-work.ts';
import type { AppServices } from '../../core/services.ts';
import { hasBusinessProfile, readMeta, writeMeta } from '../../core/settings.ts';
import { isRecent, nowIso } from '../../core/time.ts';
import { backupDatabase, lastBackupKey } from './backup-database.ts';
import { failingSinceKey } from './make-backup.ts';
import { mayHandleBackups } from './restore-backup.ts';

const dayMs = 24 * 60 * 60 * 1000;

/** A job: the store is backed up once a day. Where that fails, the next run tries again. */
export async function* backUpDaily(services: AppServices): AsyncGenerator<Progress, void, void> {
  const { database } = services;
  if (!hasBusinessProfile(database) || !isBackupDue(readMeta(database, lastBackupKey), new Date())) return;
  try {
    yield* backupDatabase(services, { kind: 'auto' });
  } catch (error) {
    if (readMeta(database, failingSinceKey) === null) writeMeta(database, failingSinceKey, nowIso());
    throw error;
  }
}

/** For who can do something about it: since when the daily backup fails, once that is no passing trouble any more. */
export function backupTroubleSince(services: AppServices): string | null {
  const since = readMeta(services.database, failingSinceKey);
  const isLasting = since !== null && Date.now() - Date.parse(since) >= 2 * dayMs;
  return isLasting && mayHandleBackups(services) ? since : null;
}

/** Once a day. */
export const isBackupDue = (lastBackupAt: string | null, now: Date): boolean => !isRecent(lastBackupAt, dayMs, now);
