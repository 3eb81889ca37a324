import * as v from 'valibot';
import { askServer } from '../../core/api-client.ts';
import { isPhotoRoomFull } from '../../core/photos/photo-room.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { workshopPhotos } from './order-photo-kind.ts';

export interface PhotoStorage {
  /** What all photos take on this device. */
  localBytes: number;
  /** The server has refused a photo for want of room. */
  isFull: boolean;
  /** Photos go to the server as well. */
  isShared: boolean;
}

export async function loadPhotoStorage({ database, services }: RequestContext): Promise<PhotoStorage> {
  return {
    localBytes: await services.photoFiles.totalBytes(),
    isFull: isPhotoRoomFull(database),
    isShared: services.serverAccess.cloudSyncActive(),
  };
}

const count = v.fallback(v.pipe(v.number(), v.transform(Math.trunc)), 0);

const usageShape = v.object({
  photos: count,
  quotaBytes: count,
  usedBytes: count,
  /** The room is nearly or completely taken. */
  warn: v.fallback(v.boolean(), false),
});

export type PhotoUsage = v.InferOutput<typeof usageShape>;

/** What the store's photos take on the server. */
export const fetchPhotoUsage = ({ services }: RequestContext): Promise<PhotoUsage> =>
  askServer(services.serverAccess, { method: 'GET', path: `${workshopPhotos}/usage` }, usageShape);
