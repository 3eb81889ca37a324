import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, notFoundError } from '../core/errors.ts';
import type { LongWork } from '../core/long-work.ts';
import { pauseWhileFull } from '../core/photos/photo-room.ts';
import { fetchSentPhoto, sendPhoto } from '../core/photos/photo-server.ts';
import {
  deleteStoredPhoto,
  readStoredPhoto,
  storedPhotoIds,
  storePhoto,
  unsentReceipt,
} from '../core/photos/photo-store.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { AppServices } from '../core/services.ts';
import { deleteMeta, writeMeta } from '../core/settings.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';

const serverPath = '/api/v1/storefront/assets';
/** Stands before the name under which the server has the photo. */
const assetMark = 'asset:';
const mostBytes = 8 * 1024 * 1024;

/** The photo's name, here and on the server. Here it is also noted among the texts of this device while it waits. */
const photoIdOf = (expenseId: string): string => unsentReceipt + expenseId;
const isNoted = `key GLOB '${unsentReceipt}*'`;

/** SQL for where the photo of an expense "e" is found. Until the server has it, only this device knows of it. */
export const receiptUrl = `coalesce(e.photo_url, (SELECT '${assetMark}' || key FROM mobile_meta WHERE key = '${unsentReceipt}' || e.id))`;

/**
 * Sends the photo of a receipt with the expense that was just recorded; there is no other way to give an expense one. Once
 * the first step is done it can't get lost any more, and nobody needs to wait for the rest.
 */
export async function* sendExpenseReceipt(
  { database, session, services }: RequestContext,
  expenseId: string,
  photo: Uint8Array,
): LongWork<void> {
  const isWanted = 'SELECT 1 FROM expenses WHERE id = ? AND user_id = ? AND photo_url IS NULL';
  if (!database.selectOne(isWanted, [expenseId, session.userId])) throw notFoundError('Pengeluaran');
  if (photo.length > mostBytes) throw new AppError('FILE_TOO_LARGE', 'Foto terlalu besar (maks. 8 MB)');
  const { id } = await storePhoto(services.photoFiles, photoIdOf(expenseId), photo);
  writeMeta(database, id, '');
  if (!services.serverAccess.cloudSyncActive()) {
    throw new AppError('SYNC_REQUIRED', 'Foto nota butuh sinkronisasi aktif dan koneksi internet');
  }
  yield { done: 0, total: 1 };
  await sendUnsent(services, expenseId);
}

/** On a slow line a photo takes longer than until the next run. */
const onTheWay = new Set<string>();

async function sendUnsent({ database, photoFiles, serverAccess }: AppServices, expenseId: string): Promise<void> {
  const id = photoIdOf(expenseId);
  if (onTheWay.has(id)) return;
  onTheWay.add(id);
  try {
    const photo = await readStoredPhoto(photoFiles, id);
    if (photo) {
      await sendPhoto(serverAccess, serverPath, id, photo);
      updateWhere(database, 'expenses', { photo_url: assetMark + id }, 'id = ? AND photo_url IS NULL', [expenseId]);
    }
    await deleteStoredPhoto(photoFiles, id);
    deleteMeta(database, id);
  } finally {
    onTheWay.delete(id);
  }
}

/** Sends what a bad line has left behind. After a restore an expense may be missing: its photo waits until sync brings it. */
export async function sendUnsentReceipts(services: AppServices): Promise<void> {
  const { database, serverAccess } = services;
  // A server that knows this phone no more would refuse a photo once it has all of it, each minute.
  if (!serverAccess.cloudSyncActive() || loadSyncSettings(database).lastError !== null) return;
  const unsent = database.selectAll<{ id: string }>(
    `SELECT id FROM expenses
     WHERE id IN (SELECT substr(key, ${unsentReceipt.length + 1}) FROM mobile_meta WHERE ${isNoted}) ORDER BY at`,
  );
  const sendAll = async () => {
    for (const { id } of unsent) await sendUnsent(services, id);
  };
  // Without a connection there is nothing to tell, and the next run tries again.
  await pauseWhileFull(database, 'receipts', sendAll).catch(() => undefined);
}

/** Which photos wait here, their files alone tell: a store that was restored, or begun anew, knows of others. */
export async function findUnsentReceipts({ database, photoFiles }: AppServices): Promise<void> {
  // First, as others may be noted while the files are looked through.
  database.execute(`DELETE FROM mobile_meta WHERE ${isNoted}`);
  const ids = (await storedPhotoIds(photoFiles)).filter((id) => id.startsWith(unsentReceipt));
  runInTransaction(database, () => {
    for (const id of ids) writeMeta(database, id, '');
  });
}

export async function fetchExpenseReceipt({ services }: RequestContext, photoUrl: string): Promise<Uint8Array> {
  if (!photoUrl.startsWith(assetMark)) throw notFoundError('Foto nota');
  const id = photoUrl.slice(assetMark.length);
  // Who may see receipts may not see every photo that lies here.
  const unsent = id.startsWith(unsentReceipt) ? await readStoredPhoto(services.photoFiles, id) : null;
  return unsent ?? fetchSentPhoto(services.serverAccess, serverPath, id);
}
