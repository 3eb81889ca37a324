/*
 * Plays out a race between two devices that share a store: one deletes a photo that the other has
 * taken but not yet sent. The same steps run for payment proofs and for photos of service orders,
 * each row giving its table, a way to take a photo and a way to delete it.
 */
import { hexToBytes } from '@noble/hashes/utils.js';
import { expect, test } from 'vitest';
import { clearAwayPhotos, sendNewPhotos } from '../core/photos/photo-housekeeping.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addOrder } from '../testing/test-orders.ts';
import type { TestStore } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';
import { photoKinds } from './photo-kinds.ts';

const bytes = hexToBytes('ffd8ffe000044a46ffda00021234ffd9');

test.each<[string, (store: TestStore) => Promise<void>, (store: TestStore, id: string) => Promise<void>]>([
  [
    'payment_proofs',
    (store) => store.call.sales.savePaymentProof(takePayment(store, { TRANSFER: 30_000 }), { bytes, source: 'CAMERA' }),
    ({ call }, id) => call.sales.deletePaymentProof(id),
  ],
  [
    'service_order_photos',
    (store) => store.call.serviceOrders.addOrderPhoto(addOrder(store), bytes),
    ({ call }, id) => call.serviceOrders.deleteOrderPhoto(id),
  ],
])('deleted while another phone has yet to send it, a photo is gone everywhere: %s', async (table, take, remove) => {
  const devices = new SyncedDevices();
  const cashier = await devices.begin();
  const owner = await devices.join();
  await devices.on(cashier, take);
  await devices.meet();
  // The owner's device finds the row by itself, which shows that the meeting has brought it there.
  const { id } = owner.store.database.selectOne(`SELECT id FROM ${table}`) as { id: string };
  await devices.on(owner, (store) => remove(store, id));
  await devices.sync(owner);
  // The order matters: the owner's deletion is already synced, while the cashier's device sends
  // before its own next sync. With a meeting in between, this would no longer be the case in
  // question.
  await devices.on(cashier, ({ services }) => sendNewPhotos(services, photoKinds));
  await devices.meet();
  for (const { store } of devices.all) {
    expect(store.database.selectAll(`SELECT id FROM ${table} WHERE deleted_at IS NULL`)).toEqual([]);
    await clearAwayPhotos(store.services, photoKinds);
  }
  expect(await owner.store.call.serviceOrders.fetchPhotoUsage()).toMatchObject({ photos: 0 });
});
