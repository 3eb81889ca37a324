/*
 * Carries photos to and from the server through the API client: sending, asking which are lost,
 * fetching and deleting. Whatever names a single photo in its path goes through photoAddress
 * first, so an unfit id fails before a request is made. The answers to sending and asking are
 * checked against a shape before they are used.
 */
import * as v from 'valibot';
import { askServer, downloadPhoto, tellServer } from '../api-client.ts';
import { AppError } from '../errors.ts';
import { orNull } from '../json.ts';
import type { ServerAccess } from '../server-access.ts';
import type { MissingPhotosRequest } from '../server-api/photos.ts';
import { nowIso } from '../time.ts';
import { photoPath } from './photo-store.ts';

/** What has no place on a device has none on the server either. */
function photoAddress(serverPath: string, id: string): string {
  // photoPath takes only letters, digits, "_" and "-". An id such as "../x" would otherwise change
  // which address is called.
  if (photoPath(id) === null) throw new AppError('PHOTO_NOT_FOUND', 'Foto tidak ditemukan');
  return `${serverPath}/${id}`;
}

const uploadAnswer = v.object({ uploadedAt: orNull(v.string()) });

/** Gives the time since which the server has the photo. */
export async function sendPhoto(
  server: ServerAccess,
  serverPath: string,
  id: string,
  photo: Uint8Array,
): Promise<string> {
  const path = photoAddress(serverPath, id);
  const file = { bytes: photo, contentType: contentTypeOf(photo) };
  const { uploadedAt } = await askServer(server, { method: 'PUT', path, file, timeoutSeconds: 60 }, uploadAnswer);
  // With no time in the answer, the present time stands in, so the caller gets a string either
  // way.
  return uploadedAt ?? nowIso();
}

const missingAnswer = v.object({ ids: v.array(v.string()) });

/** Of photos that were sent, those that the server has lost. */
export async function findLostPhotos(server: ServerAccess, serverPath: string, ids: string[]): Promise<string[]> {
  const json = { ids } satisfies MissingPhotosRequest;
  return (await askServer(server, { method: 'POST', path: `${serverPath}/missing`, json }, missingAnswer)).ids;
}

/**
 * Not async: an unfit id throws at the call itself instead of rejecting the promise.
 */
export const fetchSentPhoto = (server: ServerAccess, serverPath: string, id: string): Promise<Uint8Array> =>
  downloadPhoto(server, photoAddress(serverPath, id));

export const deleteSentPhoto = (server: ServerAccess, serverPath: string, id: string): Promise<void> =>
  tellServer(server, { method: 'DELETE', path: photoAddress(serverPath, id) });

/**
 * Anything without the two PNG bytes, even an empty array, is labelled JPEG.
 */
const contentTypeOf = (photo: Uint8Array): string =>
  photo.length > 3 && photo[0] === 0x89 && photo[1] === 0x50 ? 'image/png' : 'image/jpeg';
