import type { Progress } from '../../core/long-work.ts';
import type { AppServices } from '../../core/services.ts';
import { hasBusinessProfile, readMeta } from '../../core/settings.ts';
import { backupDatabase, lastBackupKey } from './backup-database.ts';

const dayMs = 24 * 60 * 60 * 1000;

/** A job: the store is backed up once a day. Where that fails, the next run tries again. */
export async function* backUpDaily(services: AppServices): AsyncGenerator<Progress, void, void> {
  const { database } = services;
  if (!hasBusinessProfile(database) || !isBackupDue(readMeta(database, lastBackupKey), new Date())) return;
  yield* backupDatabase(services, { kind: 'auto' });
}

/** A clock that once stood ahead has dated the last backup into the future: it counts as missing. */
export function isBackupDue(lastBackupAt: string | null, now: Date): boolean {
  const age = now.getTime() - Date.parse(lastBackupAt ?? '');
  return !(age >= 0 && age < dayMs);
}
