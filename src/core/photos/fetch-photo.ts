/*
 * Returns the bytes of one photo, from this device if it has them and otherwise from the server.
 * The row comes first, since access, upload state and server path all depend on it.
 */
import { AppError, fail, notFoundError } from '../errors.ts';
import type { RequestContext } from '../request-context.ts';
import type { Row } from '../schema/contract.ts';
import { elsewhereText, type PhotoKind, type PhotoTable } from './photo-kind.ts';
import { fetchSentPhoto } from './photo-server.ts';
import { readStoredPhoto, storePhoto } from './photo-store.ts';

/** A photo for who may see it. Where another device took it, it comes from the server, and from then on it is here too. */
export async function fetchPhoto<Table extends PhotoTable>(
  context: RequestContext,
  kind: PhotoKind<Table>,
  id: string,
): Promise<Uint8Array> {
  const { photoFiles, serverAccess } = context.services;
  const photo =
    context.database.selectOne<Row<Table> & { serverPath: string }>(
      `SELECT *, ${kind.serverPath} AS serverPath FROM ${kind.table} WHERE id = ? AND deleted_at IS NULL`,
      [id],
    ) ?? fail(notFoundError('Foto'));
  // This stands before the local read, so a photo already stored here is refused as well.
  kind.requireAccess(context, photo);
  const stored = await readStoredPhoto(photoFiles, id);
  if (stored) return stored;
  // Without an upload time there is no server copy to ask for, so this comes before the advice to
  // turn on sync.
  if (photo.uploaded_at === null) throw new AppError('NOT_FOUND', elsewhereText);
  if (!serverAccess.cloudSyncActive()) {
    throw new AppError(
      'SYNC_REQUIRED',
      'Foto ada di server. Nyalakan sinkronisasi dan sambungkan HP ke internet untuk melihatnya.',
    );
  }
  const fetched = await fetchSentPhoto(serverAccess, photo.serverPath, id);
  // Stored under the same id, it is found by `readStoredPhoto` next time.
  await storePhoto(photoFiles, id, fetched);
  return fetched;
}
