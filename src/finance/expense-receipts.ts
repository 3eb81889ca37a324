import { updateWhere } from '../core/database/rows.ts';
import { AppError, notFoundError } from '../core/errors.ts';
import { fetchSentPhoto, sendPhoto } from '../core/photos/photo-server.ts';
import type { RequestContext } from '../core/request-context.ts';

const serverPath = '/api/v1/storefront/assets';
/** Stands before the name under which the server has the photo. */
const assetMark = 'asset:';
const mostBytes = 8 * 1024 * 1024;

/**
 * Sends the photo of a receipt with the expense that was just recorded. The server alone keeps it: there is no second
 * try, and no other way to give an expense a photo.
 */
export async function sendExpenseReceipt(context: RequestContext, expenseId: string, photo: Uint8Array): Promise<void> {
  const { database, session, services } = context;
  const hasNone = 'id = ? AND user_id = ? AND photo_url IS NULL';
  const expense = [expenseId, session.userId];
  if (!database.selectOne(`SELECT 1 FROM expenses WHERE ${hasNone}`, expense)) throw notFoundError('Pengeluaran');
  if (!services.serverAccess.cloudSyncActive()) {
    throw new AppError('SYNC_REQUIRED', 'Foto nota butuh sinkronisasi aktif dan koneksi internet');
  }
  if (photo.length > mostBytes) throw new AppError('FILE_TOO_LARGE', 'Foto terlalu besar (maks. 8 MB)');
  const name = `receipt-${expenseId}`;
  await sendPhoto(services.serverAccess, serverPath, name, photo);
  updateWhere(database, 'expenses', { photo_url: assetMark + name }, hasNone, expense);
}

export async function fetchExpenseReceipt({ services }: RequestContext, photoUrl: string): Promise<Uint8Array> {
  if (!photoUrl.startsWith(assetMark)) throw notFoundError('Foto nota');
  return fetchSentPhoto(services.serverAccess, serverPath, photoUrl.slice(assetMark.length));
}
