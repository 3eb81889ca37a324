import type { RequestContext } from '../core/request-context.ts';
import { paymentSettings, updatePaymentSettings } from './payment-settings.ts';

/** The picture that customers scan to pay; null while there is none on this device. */
export async function readQrisPicture({ database, services }: RequestContext): Promise<Uint8Array | null> {
  const { qrisImagePath } = paymentSettings(database);
  // A backup from another device names a file that lies there.
  return qrisImagePath && /^qris_\d+\.jpg$/.test(qrisImagePath) ? services.storePictures.read(qrisImagePath) : null;
}

/** Puts a picture in the place of the former one; null leaves none. */
export async function saveQrisPicture(context: RequestContext, picture: Uint8Array | null): Promise<void> {
  const { database, services } = context;
  const { qrisImagePath: former } = paymentSettings(database);
  const path = picture && `qris_${Date.now()}.jpg`;
  if (path) await services.storePictures.write(path, picture);
  updatePaymentSettings(context, { qrisImagePath: path });
  // What can't be deleted is in nobody's way.
  if (former && former !== path) await services.storePictures.remove(former).catch(() => undefined);
}
