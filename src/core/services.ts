import type { BackupFiles } from '../platform/backup-files.ts';
import type { PhotoFiles } from '../platform/photo-files.ts';
import type { ReadRegionFile } from '../platform/region-file.ts';
import type { StoreFile } from '../platform/store-file.ts';
import type { BackupCopy } from './backup-copy.ts';
import type { AppDatabase } from './database/database.ts';
import type { DeviceIdentity, DeviceInfo } from './device.ts';
import type { ErrorLog } from './diagnostics/error-log.ts';
import type { ServerAccess } from './server-access.ts';
import type { UserSession } from './session.ts';

/** What start-up builds once and every operation may use, also while nobody is signed in. */
export interface AppServices {
  readonly database: AppDatabase;
  readonly device: DeviceIdentity;
  readonly deviceInfo: DeviceInfo;
  readonly serverAccess: ServerAccess;
  readonly errorLog: ErrorLog;
  readonly photoFiles: PhotoFiles;
  /** Pictures that stay as long as the store uses them; photos go when they are old. */
  readonly storePictures: PhotoFiles;
  /** Those of problem reports, until the maker has them. */
  readonly supportPhotos: PhotoFiles;
  readonly storeFile: StoreFile;
  readonly backupFiles: BackupFiles;
  readonly backupCopy: BackupCopy;
  /** Ends this run of the app, and with it all work in the worker, and begins the next. */
  readonly startAgain: () => Promise<never>;
  readonly readRegionFile: ReadRegionFile;
  /** Who is working on this device; `setSignedInSession` alone changes it. */
  session: UserSession | null;
}
