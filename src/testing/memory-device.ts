import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { AppError } from '../core/errors.ts';
import { MemoryBackupCopy } from './memory-backup-copy.ts';
import { MemoryBackupFiles } from './memory-backup-files.ts';
import { MemoryPhotoFiles } from './memory-photo-files.ts';
import { MemoryStoreFile } from './memory-store-file.ts';
import { smallRegionFile } from './region-file.ts';

/** All that the app keeps on a device, in memory. */
export const memoryDevice = (sqlite: Sqlite3Static, backupFiles = new MemoryBackupFiles()) => ({
  photoFiles: new MemoryPhotoFiles(),
  storePictures: new MemoryPhotoFiles(),
  supportPhotos: new MemoryPhotoFiles(),
  storeFile: new MemoryStoreFile(sqlite),
  backupFiles,
  backupCopy: new MemoryBackupCopy(sqlite, backupFiles),
  // Whoever awaits this gets a rejection, so nothing after it runs.
  startAgain: () => Promise.reject(new AppError('STARTED_AGAIN', 'the app has ended')),
  readRegionFile: async () => smallRegionFile,
});
