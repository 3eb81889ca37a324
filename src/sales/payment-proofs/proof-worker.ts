import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { AppError } from '../../core/errors.ts';
import { deleteStoredPhoto, readStoredPhoto, storedPhotoIds } from '../../core/photos/photo-store.ts';
import type { AppServices } from '../../core/services.ts';
import { readMetaList, writeMeta } from '../../core/settings.ts';
import { nowIso } from '../../core/time.ts';
import { deletePaymentProofOnServer, paymentProofUploadActive, uploadPaymentProofPhoto } from './proof-server.ts';

const mostPerRun = 10;

/**
 * Looks after all proof photos in the background: what has expired goes, here and on the server, and new photos are
 * sent there. Each step ends at its first trouble and shows none; the next run starts again from the rows.
 */
export async function runPaymentProofWorker(services: AppServices): Promise<void> {
  const steps = [purgePaymentProofs];
  if (paymentProofUploadActive(services)) steps.push(removeServerCopies, uploadWaitingPhotos);
  for (const step of steps) await step(services).catch(() => undefined);
}

async function purgePaymentProofs({ database, photoFiles }: AppServices): Promise<void> {
  const now = nowIso();
  database.execute(
    'UPDATE payment_proofs SET deleted_at = ?1, updated_at = ?1, version = version + 1 WHERE deleted_at IS NULL AND purge_at <= ?1',
    [now],
  );
  const deleted = database.selectAll<{ id: string }>(
    'SELECT id FROM payment_proofs WHERE deleted_at IS NOT NULL AND id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(await storedPhotoIds(photoFiles))],
  );
  for (const { id } of deleted) await deleteStoredPhoto(photoFiles, id);
}

async function removeServerCopies({ database, serverAccess }: AppServices): Promise<void> {
  const leftOver = database.selectAll<{ id: string }>(
    'SELECT id FROM payment_proofs WHERE uploaded_at IS NOT NULL AND (deleted_at IS NOT NULL OR purge_at <= ?) ORDER BY updated_at LIMIT ?',
    [nowIso(), mostPerRun],
  );
  for (const { id } of leftOver) {
    try {
      await deletePaymentProofOnServer(serverAccess, id);
    } catch (error) {
      if (!hasCode(error, ['PHOTO_NOT_FOUND'])) throw error;
    }
    // Not a change that other devices must take over, so the version stays.
    updateWhere(database, 'payment_proofs', { uploaded_at: null }, 'id = ?', [id]);
  }
}

/** With these the server says that it will never take the photo. */
const finalRefusals = ['PHOTO_EXPIRED', 'PHOTO_NOT_CLOUD', 'FILE_TOO_LARGE', 'FILE_TYPE_INVALID'];

async function uploadWaitingPhotos({ database, photoFiles, serverAccess }: AppServices): Promise<void> {
  for (const id of waitingForUpload(database, await storedPhotoIds(photoFiles))) {
    const photo = await readStoredPhoto(photoFiles, id).catch(() => null);
    if (!photo) continue;
    try {
      const { uploadedAt } = await uploadPaymentProofPhoto(serverAccess, id, photo);
      const now = nowIso();
      // The version of this moment: the proof may have been deleted while its photo was on the way.
      database.execute(
        'UPDATE payment_proofs SET uploaded_at = ?, updated_at = ?, version = version + 1 WHERE id = ?',
        [typeof uploadedAt === 'string' ? uploadedAt : now, now, id],
      );
    } catch (error) {
      if (!hasCode(error, finalRefusals)) throw error;
      writeMeta(database, skippedKey, [...skippedIds(database), id].join(','));
    }
  }
}

/** A row that has yet to be synced stays back: the server must know it before its photo comes. */
function waitingForUpload(database: AppDatabase, storedIds: readonly string[]): string[] {
  const rows = database.selectAll<{ id: string }>(
    `SELECT p.id FROM payment_proofs p
      WHERE p.cloud = 1 AND p.uploaded_at IS NULL AND p.deleted_at IS NULL AND p.purge_at > ?
        AND NOT EXISTS (SELECT 1 FROM sync_outbox s WHERE s.table_name = 'payment_proofs' AND s.row_id = p.id)
        AND p.id IN (SELECT value FROM json_each(?)) AND p.id NOT IN (SELECT value FROM json_each(?))
      ORDER BY p.created_at, p.id LIMIT ?`,
    [nowIso(), JSON.stringify(storedIds), JSON.stringify(skippedIds(database)), mostPerRun],
  );
  return rows.map(({ id }) => id);
}

const skippedKey = 'payment_proof_upload_skip';

const skippedIds = (database: AppDatabase): string[] => readMetaList(database, skippedKey);

const hasCode = (error: unknown, codes: readonly string[]): boolean =>
  error instanceof AppError && codes.includes(error.code);
