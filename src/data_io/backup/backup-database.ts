import { AppDatabase } from '../../core/database/database.ts';
import { keptBackups } from '../../core/kept-days.ts';
import type { AppServices } from '../../core/services.ts';
import { deleteMeta, writeMeta } from '../../core/settings.ts';
import { nowIso } from '../../core/time.ts';
import {
  type BackupKind,
  type BackupName,
  backupName,
  isOfLeftStore,
  newestFirst,
  ofReplacedStores,
} from './backup-names.ts';
import { makingRoom } from './backup-room.ts';
import { failingSinceKey } from './make-backup.ts';
import { copyStore, type FileSteps } from './store-copy.ts';

export const lastBackupKey = 'lastBackupAt';

interface BackupOptions {
  kind?: BackupKind;
  /** How many backups stay, besides those of stores that were left or replaced. */
  keep?: number;
  /** A backup that is still needed, however old it is. */
  spared?: string | null;
}

/** Writes the whole store into a file of its own that can be shared and restored. */
export async function* backupDatabase(services: AppServices, options: BackupOptions = {}): FileSteps<BackupName> {
  const { database, backupFiles } = services;
  const { kind, keep = keptBackups.usually, spared = null } = options;
  const now = new Date();
  const name = yield* makingRoom(services, spared, () => writeBackup(services, backupName(now, kind)));
  const files = await backupFiles.list();
  const replaced = ofReplacedStores(files, now);
  const others = files.filter(
    (file) => file.name !== name && file.name !== spared && !isOfLeftStore(file.name) && !replaced.includes(file),
  );
  const surplus = newestFirst(others, now).slice(keep - 1);
  for (const file of surplus) await backupFiles.remove(file.name);
  writeMeta(database, lastBackupKey, nowIso());
  deleteMeta(database, failingSinceKey);
  return name;
}

async function* writeBackup(
  { database, storeFile: { sqlite }, backupCopy, device }: AppServices,
  name: BackupName,
): FileSteps<BackupName> {
  try {
    const copy = new AppDatabase(sqlite, await backupCopy.create(), database.contract);
    try {
      yield* copyStore(sqlite, database, copy);
    } finally {
      copy.close();
    }
    yield* backupCopy.makeBackup({ name, deviceId: device.id });
    return name;
  } finally {
    // The next backup tries again, and says so.
    await backupCopy.remove().catch(() => undefined);
  }
}
