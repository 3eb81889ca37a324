import { downloadPhoto, uploadFile } from '../../core/api-client.ts';
import { AppError } from '../../core/errors.ts';
import { photoPath } from '../../core/photos/photo-store.ts';
import type { ServerAccess } from '../../core/server-access.ts';
import type { AppServices } from '../../core/services.ts';
import { loadSyncSettings, syncEnabled } from '../../core/sync-settings.ts';

export const paymentProofUploadActive = ({ database, serverAccess }: AppServices): boolean =>
  serverAccess.apiToken() !== null && syncEnabled(loadSyncSettings(database));

/** What has no place on a device has none on the server either. */
function proofAddress(id: string): string {
  if (photoPath(id) === null) throw new AppError('PHOTO_NOT_FOUND', 'Foto tidak ditemukan');
  return `/api/v1/photos/payment/${id}`;
}

export const uploadPaymentProofPhoto = (server: ServerAccess, id: string, photo: Uint8Array) =>
  uploadFile(server, proofAddress(id), {
    method: 'PUT',
    body: photo,
    contentType: proofContentType(photo),
    timeoutSeconds: 60,
  });

export const deletePaymentProofOnServer = (server: ServerAccess, id: string) =>
  uploadFile(server, proofAddress(id), { method: 'DELETE' });

export const downloadPaymentProofPhoto = (server: ServerAccess, id: string): Promise<Uint8Array> =>
  downloadPhoto(server, proofAddress(id));

const proofContentType = (photo: Uint8Array): string =>
  photo.length > 3 && photo[0] === 0x89 && photo[1] === 0x50 ? 'image/png' : 'image/jpeg';
