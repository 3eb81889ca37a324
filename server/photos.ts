import { keptDays } from '../src/core/kept-days.ts';
import { closedStatuses, statusesSql } from '../src/core/order-statuses.ts';
import type {
  MissingPhotosAnswer,
  MissingPhotosRequest,
  PhotoAnswer,
  PhotoUsageAnswer,
} from '../src/core/server-api/photos.ts';
import { daysAgo, nowIso } from '../src/core/time.ts';
import type { Device, DeviceContext } from './context.ts';
import { Refusal } from './refusal.ts';
import { writeCounted } from './room.ts';

const mostBytes = 8 * 1024 * 1024;
/** Some ten thousand photos, more than a busy workshop takes in the months that it keeps them. */
const quotaBytes = 2 * 1024 ** 3;

/** Where devices find the photos of each kind. */
export const photoPaths = {
  workshop: '/v1/workshop/photos',
  laundry: '/v1/photos/laundry',
  payment: '/v1/photos/payment',
  receipt: '/v1/storefront/assets',
};

interface PhotoName {
  kind: string;
  id: string;
}

export function photoName(kind: string, id: string): PhotoName {
  if (/^[\w-]{1,100}$/.test(id)) return { kind, id };
  throw new Refusal(400, 'PHOTO_ID_INVALID', 'Nama foto ini tidak bisa dipakai.');
}

/** Once it has arrived it stays as it is, whatever comes under its name. */
export async function storePhoto(
  context: DeviceContext,
  { kind, id }: PhotoName,
  photo: Uint8Array,
): Promise<PhotoAnswer> {
  const [known] = await context.database.query<PhotoAnswer>(
    'SELECT uploaded_at AS "uploadedAt" FROM photos WHERE store_id = $1 AND kind = $2 AND id = $3',
    [context.device.storeId, kind, id],
  );
  if (known) return known;
  if (photo.length === 0) throw new Refusal(400, 'FILE_REQUIRED', 'Foto kosong');
  if (photo.length > mostBytes) throw new Refusal(413, 'FILE_TOO_LARGE', 'Foto terlalu besar (maks. 8 MB)');
  const type = imageType(photo);
  if (type === null) throw new Refusal(415, 'FILE_TYPE_INVALID', 'File ini bukan foto JPEG atau PNG.');
  await removeOldPhotos(context);
  const { usedBytes } = await photoUsage(context);
  if (usedBytes + photo.length > quotaBytes) {
    throw new Refusal(409, 'PHOTO_QUOTA_FULL', 'Ruang foto toko di server sudah penuh.');
  }
  const uploadedAt = nowIso();
  await writeCounted(
    context.database,
    `INSERT INTO photos (store_id, kind, id, type, photo, bytes, uploaded_at) VALUES ($1, $2, $3, $4, $5, $6, $7)
     ON CONFLICT (store_id, kind, id) DO NOTHING RETURNING bytes`,
    [context.device.storeId, kind, id, type, photo, photo.length, uploadedAt],
  );
  return { uploadedAt };
}

/**
 * SQL that tells of a photo whether its order is over for some time. It looks each one up: joined with them, Postgres may read
 * all orders of the shop. Photos of payments are deleted by the devices.
 */
const isOver = (photoId: string) => `(
  SELECT data->>'status' IN ${statusesSql(closedStatuses)}
    AND coalesce(data->>'picked_up_at', data->>'updated_at') < $2
    AND coalesce(data->>'details_json', '') NOT LIKE '%"keepPhotos":true%'
  FROM changes WHERE store_id = $1 AND table_name = 'service_orders' AND row_id = (
    SELECT data->>'order_id' FROM changes
    WHERE store_id = $1 AND table_name = 'service_order_photos' AND row_id = ${photoId}))`;

async function removeOldPhotos({ database, device }: DeviceContext): Promise<void> {
  await writeCounted(
    database,
    `DELETE FROM photos WHERE store_id = $1 AND kind = 'workshop' AND uploaded_at < $2 AND ${isOver('photos.id')}
     RETURNING -bytes AS bytes`,
    [device.storeId, daysAgo(keptDays.orderPhoto)],
  );
}

/** Of photos that were once sent, those that a server has lost which went back to a backup. */
export async function listMissingPhotos(
  { database, device }: DeviceContext,
  kind: string,
  { ids }: MissingPhotosRequest,
): Promise<MissingPhotosAnswer> {
  const missing = await database.query<{ id: string }>(
    `SELECT id FROM unnest($4::text[]) AS sent (id)
     WHERE NOT EXISTS (SELECT 1 FROM photos WHERE store_id = $1 AND kind = $3 AND photos.id = sent.id)
       AND ${isOver('sent.id')} IS NOT TRUE`,
    [device.storeId, daysAgo(keptDays.orderPhoto), kind, ids],
  );
  return { ids: missing.map(({ id }) => id) };
}

/** What a browser might take for anything else than an image doesn't get in. */
export function imageType(file: Uint8Array): 'image/jpeg' | 'image/png' | null {
  const beginsWith = (...bytes: number[]) => bytes.every((byte, index) => file[index] === byte);
  if (beginsWith(0xff, 0xd8, 0xff)) return 'image/jpeg';
  return beginsWith(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a) ? 'image/png' : null;
}

export async function readPhoto(
  { database, device }: Pick<DeviceContext, 'database'> & { device: Pick<Device, 'storeId'> },
  { kind, id }: PhotoName,
): Promise<{ type: string; photo: Uint8Array<ArrayBuffer> }> {
  const [found] = await database.query<{ type: string; photo: Uint8Array<ArrayBuffer> }>(
    'SELECT type, photo FROM photos WHERE store_id = $1 AND kind = $2 AND id = $3',
    [device.storeId, kind, id],
  );
  return found ?? refuseMissing();
}

export async function deletePhoto({ database, device }: DeviceContext, { kind, id }: PhotoName): Promise<void> {
  const deleted = await writeCounted(
    database,
    'DELETE FROM photos WHERE store_id = $1 AND kind = $2 AND id = $3 RETURNING -bytes AS bytes',
    [device.storeId, kind, id],
  );
  if (deleted.length === 0) refuseMissing();
}

function refuseMissing(): never {
  throw new Refusal(404, 'PHOTO_NOT_FOUND', 'Foto tidak ditemukan');
}

export async function photoUsage({ database, device }: DeviceContext): Promise<PhotoUsageAnswer> {
  const [used] = await database.query<{ photos: number; usedBytes: number }>(
    'SELECT count(*) AS photos, coalesce(sum(bytes), 0)::bigint AS "usedBytes" FROM photos WHERE store_id = $1',
    [device.storeId],
  );
  const { photos, usedBytes } = used ?? { photos: 0, usedBytes: 0 };
  return { photos, usedBytes, quotaBytes, warn: usedBytes > quotaBytes * 0.9 };
}
