import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import type { PhotoFiles } from '../../platform/photo-files.ts';
import { confirmedTime } from '../confirmed-time.ts';
import type { AppDatabase } from '../database/database.ts';
import { fail, invalidError, notFoundError } from '../errors.ts';
import { keptDays } from '../kept-days.ts';
import type { AppServices } from '../services.ts';
import { daysAfter } from '../time.ts';
import type { PhotoKind } from './photo-kind.ts';

const mostBytes = 8 * 1024 * 1024;
const ending = '.jpg';

/**
 * Where a photo lies among the device's photos, whatever its image format. Ids also come from other devices and go into
 * paths and addresses: one that could lead elsewhere has no place (null), and its photo counts as missing.
 */
export const photoPath = (id: string): string | null => (/^[\w-]+$/.test(id) ? `${id}${ending}` : null);

/**
 * With this begin the ids of photos that lie here only until the server has them. No row says so, as the store may be lost or
 * go back to a backup meanwhile: they stay, however old, until whoever sends them deletes them.
 */
export const unsentReceipt = 'receipt-';

/** The ids of the photos that are on this device. */
export const storedPhotoIds = async (photoFiles: PhotoFiles): Promise<string[]> =>
  (await photoFiles.names()).map((name) => name.slice(0, -ending.length));

/** What a row notes of its photo. */
export interface StoredPhoto {
  id: string;
  bytes: number;
  sha256: string;
}

export async function storePhoto(photoFiles: PhotoFiles, id: string, photo: Uint8Array): Promise<StoredPhoto> {
  if (photo.length === 0) throw invalidError('Foto kosong');
  if (photo.length > mostBytes) throw invalidError('Foto terlalu besar (maks. 8 MB)');
  await photoFiles.write(photoPath(id) ?? fail(notFoundError('Foto')), photo);
  return { id, bytes: photo.length, sha256: bytesToHex(sha256(photo)) };
}

/** Null when the photo isn't on this device. */
export async function readStoredPhoto(photoFiles: PhotoFiles, id: string): Promise<Uint8Array | null> {
  const path = photoPath(id);
  return path === null ? null : photoFiles.read(path);
}

/** By now the rows are settled: a file that can't be deleted must not look like a failure, and goes another time. */
export async function deleteStoredPhoto(photoFiles: PhotoFiles, id: string): Promise<void> {
  const path = photoPath(id);
  if (path !== null) await photoFiles.remove(path).catch(() => undefined);
}

/** Frees the space of photos that nobody looks at any more. A file that makes trouble waits for the next time. */
export async function cleanOldPhotos(
  { database, photoFiles }: AppServices,
  kinds: readonly PhotoKind[],
): Promise<void> {
  const confirmed = confirmedTime(database);
  if (confirmed === null) return;
  const limit = new Date(daysAfter(confirmed, -keptDays.photoOnDevice));
  const staying = new Set(kinds.flatMap((kind) => stayingPhotoPaths(database, kind)));
  const deleteWhenOld = async (name: string) => {
    if (name.startsWith(unsentReceipt) || staying.has(name)) return;
    if ((await photoFiles.writtenAt(name)) < limit) await photoFiles.remove(name);
  };
  // All at once: one after the other, a few thousand files take a browser many seconds.
  await Promise.allSettled((await photoFiles.names()).map(deleteWhenOld));
}

function stayingPhotoPaths(database: AppDatabase, { table, mustStay }: PhotoKind): (string | null)[] {
  if (mustStay === undefined) return [];
  return database
    .selectAll<{ id: string }>(
      `SELECT id FROM ${table} WHERE uploaded_at IS NULL AND deleted_at IS NULL AND (${mustStay})`,
    )
    .map(({ id }) => photoPath(id));
}
