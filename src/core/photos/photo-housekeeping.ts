import { confirmedTime } from '../confirmed-time.ts';
import type { AppDatabase } from '../database/database.ts';
import { updateKeepingTime, updateWhere } from '../database/rows.ts';
import { hasCode } from '../errors.ts';
import { groupBy } from '../group-by.ts';
import type { AppServices } from '../services.ts';
import { deleteMeta, readMeta, readMetaList, writeMeta } from '../settings.ts';
import { nowIso } from '../time.ts';
import type { PhotoKind } from './photo-kind.ts';
import { notePhotoRoom, pauseWhileFull } from './photo-room.ts';
import { deleteSentPhoto, findLostPhotos, sendPhoto } from './photo-server.ts';
import { deleteStoredPhoto, readStoredPhoto, storedPhotoIds } from './photo-store.ts';

const mostPerRun = 10;

/** Photos are looked after in the background: what ends at its first trouble shows none, and the next run starts again. */
type Step = (services: AppServices, kind: PhotoKind) => Promise<void>;

async function takeSteps(services: AppServices, kinds: readonly PhotoKind[], steps: readonly Step[]): Promise<void> {
  for (const kind of kinds) {
    for (const step of steps) await step(services, kind).catch(() => undefined);
  }
}

/** What has expired goes, here and on the server. */
export const clearAwayPhotos = (services: AppServices, kinds: readonly PhotoKind[]): Promise<void> =>
  takeSteps(services, kinds, [deleteExpired, ...(services.serverAccess.cloudSyncActive() ? [deleteServerCopies] : [])]);

/** New photos go to the server, from where the other devices have them. */
export const sendNewPhotos = (services: AppServices, kinds: readonly PhotoKind[]): Promise<void> =>
  takeSteps(
    services,
    kinds,
    services.serverAccess.cloudSyncActive() ? [pausing('new', sendWaitingPhotos), pausing('lost', sendLostPhotos)] : [],
  );

const pausing =
  (name: string, send: Step): Step =>
  (services, kind) =>
    pauseWhileFull(services.database, `${name}_${kind.table}`, () => send(services, kind));

async function deleteExpired({ database, photoFiles }: AppServices, { table, keptUntil }: PhotoKind): Promise<void> {
  const expired = `deleted_at IS NULL AND ${keptUntil} <= ?`;
  updateWhere(database, table, { deleted_at: nowIso() }, expired, [confirmedTime(database)]);
  const deleted = database.selectAll<{ id: string }>(
    `SELECT id FROM ${table} WHERE deleted_at IS NOT NULL AND id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(await storedPhotoIds(photoFiles))],
  );
  for (const { id } of deleted) await deleteStoredPhoto(photoFiles, id);
}

interface SentPhoto {
  id: string;
  /** Where the server keeps it. */
  path: string;
}

async function deleteServerCopies(
  { database, serverAccess }: AppServices,
  { table, serverPath }: PhotoKind,
): Promise<void> {
  const leftOver = database.selectAll<SentPhoto>(
    `SELECT id, ${serverPath} AS path FROM ${table} WHERE uploaded_at IS NOT NULL AND deleted_at IS NOT NULL ORDER BY updated_at LIMIT ?`,
    [mostPerRun],
  );
  for (const { id, path } of leftOver) {
    try {
      await deleteSentPhoto(serverAccess, path, id);
    } catch (error) {
      if (!hasCode(error, 'PHOTO_NOT_FOUND')) throw error;
    }
    // Not a change that other devices must take over.
    updateKeepingTime(database, table, { uploaded_at: null }, 'id = ?', [id]);
  }
}

/** With these the server says that it will never take the photo. */
const finalRefusals = [
  'PHOTO_EXPIRED',
  'PHOTO_NOT_CLOUD',
  'PHOTO_ID_INVALID',
  'FILE_REQUIRED',
  'FILE_TOO_LARGE',
  'FILE_TYPE_INVALID',
];

async function sendWaitingPhotos(services: AppServices, kind: PhotoKind): Promise<void> {
  const { database, photoFiles, serverAccess } = services;
  const { table, refusedKey } = kind;
  for (const { id, path } of await waitingPhotos(services, kind)) {
    const photo = await readStoredPhoto(photoFiles, id).catch(() => null);
    if (!photo) continue;
    try {
      const uploadedAt = await sendPhoto(serverAccess, path, id, photo);
      updateWhere(database, table, { uploaded_at: uploadedAt }, 'id = ?', [id]);
      notePhotoRoom(database, false);
    } catch (error) {
      if (hasCode(error, 'PHOTO_QUOTA_FULL')) notePhotoRoom(database, true);
      if (!hasCode(error, ...finalRefusals)) throw error;
      writeMeta(database, refusedKey, [...readMetaList(database, refusedKey), id].join(','));
    }
  }
}

const checkedTo = (table: string) => `photos_checked_${table}`;

/** The server may have gone back to a backup: whoever has a photo that is missing there sends it once more. */
export function checkSentPhotos(database: AppDatabase, kinds: readonly PhotoKind[]): void {
  for (const { table } of kinds) writeMeta(database, checkedTo(table), '');
}

const mostAskedFor = 1000;

/** Looks through the photos of this device in the order of their ids, a page at a time. */
async function sendLostPhotos(services: AppServices, { table, serverPath, mayBeSent }: PhotoKind): Promise<void> {
  const { database, photoFiles, serverAccess } = services;
  const place = readMeta(database, checkedTo(table));
  // By their rows the server knows which photos it has let go itself.
  if (place === null || database.selectOne('SELECT 1 FROM sync_outbox')) return;
  const sent = database.selectAll<SentPhoto>(
    `SELECT id, ${serverPath} AS path FROM ${table} WHERE id > ? AND uploaded_at IS NOT NULL AND deleted_at IS NULL AND (${mayBeSent})
       AND id IN (SELECT value FROM json_each(?))
     ORDER BY id LIMIT ?`,
    [place, JSON.stringify(await storedPhotoIds(photoFiles)), mostAskedFor],
  );
  const missing = new Set<string>();
  for (const [path, photos] of groupBy(sent, (photo) => photo.path)) {
    const ids = photos.map(({ id }) => id);
    for (const id of await findLostPhotos(serverAccess, path, ids)) missing.add(id);
  }
  const lost = sent.filter(({ id }) => missing.has(id));
  for (const { id, path } of lost.slice(0, mostPerRun)) {
    const photo = await readStoredPhoto(photoFiles, id);
    if (photo) await sendPhoto(serverAccess, path, id, photo);
    writeMeta(database, checkedTo(table), id);
  }
  if (lost.length > mostPerRun) return;
  const last = sent.length === mostAskedFor ? sent.at(-1) : undefined;
  if (last) writeMeta(database, checkedTo(table), last.id);
  else deleteMeta(database, checkedTo(table));
}

/** A row that has yet to be synced stays back: the server must know it before its photo comes. */
async function waitingPhotos(
  { database, photoFiles }: AppServices,
  { table, serverPath, mayBeSent, keptUntil, refusedKey }: PhotoKind,
): Promise<SentPhoto[]> {
  const rows = database.selectAll<SentPhoto>(
    `SELECT id, ${serverPath} AS path FROM ${table}
     WHERE uploaded_at IS NULL AND deleted_at IS NULL AND (${mayBeSent}) AND (${keptUntil} <= ?) IS NOT TRUE
       AND NOT EXISTS (SELECT 1 FROM sync_outbox WHERE table_name = '${table}' AND row_id = ${table}.id)
       AND id NOT IN (SELECT value FROM json_each(?))
     ORDER BY taken_at, id`,
    [nowIso(), JSON.stringify(readMetaList(database, refusedKey))],
  );
  // Asked for every minute: the files are only looked through when something waits.
  if (rows.length === 0) return [];
  const stored = new Set(await storedPhotoIds(photoFiles));
  return rows.filter(({ id }) => stored.has(id)).slice(0, mostPerRun);
}
