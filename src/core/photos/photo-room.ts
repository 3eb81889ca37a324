import type { AppDatabase } from '../database/database.ts';
import { hasCode } from '../errors.ts';
import { deleteMeta, readMeta, readMetaList, writeMeta } from '../settings.ts';

const fullKey = 'photo_quota_full';

/** The server has refused a photo for want of room, and has taken none since. */
export const isPhotoRoomFull = (database: AppDatabase): boolean => readMeta(database, fullKey) === '1';

export function notePhotoRoom(database: AppDatabase, isFull: boolean): void {
  if (isFull !== isPhotoRoomFull(database)) writeMeta(database, fullKey, isFull ? '1' : '');
}

/**
 * A server without room refuses a photo once it has all of it, and each try costs mobile data. The next run still tries;
 * from the second refusal on the pauses double, up to an hour.
 */
export async function pauseWhileFull(database: AppDatabase, name: string, send: () => Promise<void>): Promise<void> {
  const key = `photos_refused_${name}`;
  const [refusals = 0, lastAt = 0] = readMetaList(database, key).map(Number);
  const pauseMinutes = refusals < 2 ? 0 : Math.min(2 ** (refusals - 1), 60);
  const sinceLast = Date.now() - lastAt;
  // Of a clock that was put back nobody knows how long it was.
  if (sinceLast >= 0 && sinceLast < pauseMinutes * 60_000) return;
  try {
    await send();
    if (refusals > 0) deleteMeta(database, key);
  } catch (error) {
    if (hasCode(error, 'PHOTO_QUOTA_FULL', 'SERVER_FULL')) writeMeta(database, key, `${refusals + 1},${Date.now()}`);
    throw error;
  }
}
