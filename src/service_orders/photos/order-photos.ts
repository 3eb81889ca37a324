import { requirePermission } from '../../core/access.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { insertRow } from '../../core/database/rows.ts';
import { fail, invalidError, notFoundError } from '../../core/errors.ts';
import { fetchPhoto } from '../../core/photos/fetch-photo.ts';
import { deletePhoto, keepPhoto } from '../../core/photos/keep-photo.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { loadSyncSettings } from '../../core/sync-settings.ts';
import { nowIso } from '../../core/time.ts';
import { workshopSettings } from '../../store/workshop-settings.ts';
import { requireNotInTransfer } from '../order-guards.ts';
import { addServiceOrderEvent, getServiceOrderRow } from '../order-records.ts';
import { laundryPhotoNotes } from '../other-trades/laundry-photos.ts';
import { workshopDetails } from '../workshop-details.ts';
import { isPhotoStage, type OrderPhoto, type OrderPhotoStage, orderPhotoLabels } from './order-photo.ts';
import { orderPhotoKind } from './order-photo-kind.ts';

/** In the order in which they were taken. */
export const listOrderPhotos = (database: AppDatabase, orderId: string): OrderPhoto[] =>
  database.selectAll(
    `SELECT id, kind AS stage, note, taken_at AS takenAt, uploaded_at IS NOT NULL AS isOnServer, ? IS NULL AS isServerInReach
     FROM service_order_photos WHERE order_id = ? AND deleted_at IS NULL ORDER BY taken_at, id`,
    [loadSyncSettings(database).lastError?.at ?? null, orderId],
  );

interface PhotoNotes {
  stage?: OrderPhotoStage;
  /** The point of the inspection that the photo belongs to. */
  checkId?: string | null;
  note?: string;
}

export async function addOrderPhoto(
  context: RequestContext,
  orderId: string,
  photo: Uint8Array,
  { stage = 'INTAKE', checkId = null, note = '' }: PhotoNotes = {},
): Promise<void> {
  const { database, session, services } = context;
  if (!isPhotoStage(stage)) throw invalidError('Jenis foto tidak valid');
  if (checkId !== null && stage !== 'CHECK') throw invalidError('Foto titik inspeksi harus berjenis inspeksi');
  if (note.trim().length > 200) throw invalidError('Catatan foto maksimal 200 karakter', 'note');
  await keepPhoto(services, photo, (stored) => {
    const order = getServiceOrderRow(database, orderId);
    requireNotInTransfer(context, order);
    if (order.status === 'CANCELLED') throw invalidError('Order sudah dibatalkan');
    const ofLaundry = order.kind === 'LAUNDRY' && laundryPhotoNotes(database, stage);
    if (!ofLaundry) requirePhotoAllowed(database, orderId, stage);
    const now = nowIso();
    insertRow(database, 'service_order_photos', {
      ...stored,
      order_id: orderId,
      vehicle_id: workshopDetails(order).vehicleId,
      check_id: checkId,
      kind: stage,
      note: note.trim() || null,
      taken_at: now,
      user_id: session.userId,
      created_at: now,
      updated_at: now,
      ...ofLaundry,
    });
    addServiceOrderEvent(context, orderId, { at: now, note: `Foto ${orderPhotoLabels[stage]} ditambahkan` });
    return undefined;
  });
}

function requirePhotoAllowed(database: AppDatabase, orderId: string, stage: OrderPhotoStage): void {
  if (stage === 'PICKUP') throw invalidError('Foto per barang hanya untuk order laundry');
  const { maxPhotos } = workshopSettings(database);
  if (listOrderPhotos(database, orderId).length < maxPhotos) return;
  throw invalidError(`Foto maksimal ${maxPhotos} per order`);
}

export async function deleteOrderPhoto(context: RequestContext, photoId: string): Promise<void> {
  const { database, services } = context;
  const photo =
    database.selectOne<{ order_id: string }>(
      'SELECT order_id FROM service_order_photos WHERE id = ? AND deleted_at IS NULL',
      [photoId],
    ) ?? fail(notFoundError('Foto'));
  const order = getServiceOrderRow(database, photo.order_id);
  if (order.kind === 'LAUNDRY') requirePermission(context, 'services.manage');
  requireNotInTransfer(context, order);
  await deletePhoto(services, orderPhotoKind, photoId, () => {
    addServiceOrderEvent(context, photo.order_id, { at: nowIso(), note: 'Foto dihapus' });
  });
}

export const fetchOrderPhoto = (context: RequestContext, photoId: string): Promise<Uint8Array> =>
  fetchPhoto(context, orderPhotoKind, photoId);
