import type { AppDatabase } from '../database/database.ts';
import { readMeta, writeMeta } from '../settings.ts';

const fullKey = 'photo_quota_full';

/** The server has refused a photo for want of room, and has taken none since. */
export const isPhotoRoomFull = (database: AppDatabase): boolean => readMeta(database, fullKey) === '1';

export function notePhotoRoom(database: AppDatabase, isFull: boolean): void {
  if (isFull !== isPhotoRoomFull(database)) writeMeta(database, fullKey, isFull ? '1' : '');
}
