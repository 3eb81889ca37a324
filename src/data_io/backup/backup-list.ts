import { sessionHasPermission } from '../../core/access.ts';
import type { SupervisorApproval } from '../../core/approval.ts';
import { hasTable } from '../../core/database/rows.ts';
import { appIdentity } from '../../core/identity.ts';
import type { AppServices } from '../../core/services.ts';
import { readMeta } from '../../core/settings.ts';
import type { BackupFile } from '../../platform/backup-files.ts';
import type { SharedFile } from '../../platform/share.ts';
import { lastBackupKey } from './backup-database.ts';
import { type BackupName, newestFirst } from './backup-names.ts';
import { mayHandleBackups, openBackup, requireBackupRight } from './restore-backup.ts';

export interface BackupList {
  /** The newest first. */
  files: BackupFile[];
  lastBackupAt: string | null;
  /** Photos lie beside the database, and stay there. */
  hasVehiclePhotos: boolean;
  /** Whether somebody else has to allow that a backup leaves this device. */
  needsApproval: boolean;
  mayImport: boolean;
}

export async function loadBackups(services: AppServices): Promise<BackupList> {
  const { database, backupFiles, session } = services;
  return {
    files: newestFirst(await backupFiles.list(), new Date()),
    lastBackupAt: readMeta(database, lastBackupKey),
    hasVehiclePhotos: hasTable(database, 'service_order_photos'),
    needsApproval: !mayHandleBackups(services),
    mayImport: session !== null && sessionHasPermission(session, 'settings.manage'),
  };
}

export type SharedBackup = SharedFile<readonly Blob[]>;

/** A backup for another app or another phone: whoever has the file has the whole store. */
export async function shareBackup(
  services: AppServices,
  name: string,
  approval: SupervisorApproval | null,
): Promise<SharedBackup> {
  requireBackupRight(services, approval);
  const file = await openBackup(services.backupFiles, name);
  return { subject: `Backup ${appIdentity.title}`, name: name as BackupName, content: [file] };
}
