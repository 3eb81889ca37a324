import type { PhotoKind } from '../../core/photos/photo-kind.ts';
import { getVisibleOrder } from '../order-guards.ts';

/** What the server keeps of photos for a workshop, and how much of all. */
export const workshopPhotos = '/api/v1/workshop/photos';

const ofOrder = 'WHERE o.id = service_order_photos.order_id';

export const orderPhotoKind: PhotoKind<'service_order_photos'> = {
  table: 'service_order_photos',
  serverPath: `iif((SELECT o.kind FROM service_orders o ${ofOrder}) = 'LAUNDRY', '/api/v1/photos/laundry', '${workshopPhotos}')`,
  // The server must know the order before its photos come.
  mayBeSent: "NOT EXISTS (SELECT 1 FROM sync_outbox WHERE table_name = 'service_orders' AND row_id = order_id)",
  // The server lets go of them some time after the pickup, each device after half a year.
  keptUntil: 'NULL',
  mustStay: `(SELECT json_extract(o.details_json, '$.keepPhotos') FROM service_orders o ${ofOrder})`,
  refusedKey: 'photo_upload_skip',
  requireAccess(context, { order_id }) {
    getVisibleOrder(context, order_id);
  },
};
