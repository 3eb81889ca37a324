import type { AppDatabase } from '../database/database.ts';
import { updateWhere } from '../database/rows.ts';
import { runInTransaction } from '../database/transaction.ts';
import { uuidV7 } from '../ids.ts';
import type { AppServices } from '../services.ts';
import { nowIso } from '../time.ts';
import type { PhotoKind } from './photo-kind.ts';
import { stripPhotoMetadata } from './photo-metadata.ts';
import { deleteStoredPhoto, type StoredPhoto, storePhoto } from './photo-store.ts';

/**
 * Keeps a new photo on this device and writes its row, with what else belongs to it, in one transaction. The file comes
 * first: a photo without a row is cleaned away some day, a row without its photo would be a loss. Whoever puts it in the
 * place of another gives the id of that one, which `markPhotoDeleted` has marked.
 */
export async function keepPhoto(
  { database, photoFiles }: AppServices,
  photo: Uint8Array,
  writeRows: (stored: StoredPhoto) => string | undefined,
): Promise<void> {
  const stored = await storePhoto(photoFiles, uuidV7(), stripPhotoMetadata(photo));
  let replacedId: string | undefined;
  try {
    replacedId = runInTransaction(database, () => writeRows(stored));
  } catch (error) {
    await deleteStoredPhoto(photoFiles, stored.id);
    throw error;
  }
  if (replacedId !== undefined) await deleteStoredPhoto(photoFiles, replacedId);
}

/** Deletes a photo here, and with the next sync everywhere. */
export async function deletePhoto(
  { database, photoFiles }: AppServices,
  kind: PhotoKind,
  id: string,
  writeRows: () => undefined,
): Promise<void> {
  runInTransaction(database, () => {
    markPhotoDeleted(database, kind, id);
    writeRows();
  });
  await deleteStoredPhoto(photoFiles, id);
}

export function markPhotoDeleted(database: AppDatabase, { table }: PhotoKind, id: string): void {
  updateWhere(database, table, { deleted_at: nowIso() }, 'id = ?', [id]);
}
