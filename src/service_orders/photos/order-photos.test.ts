import { utf8ToBytes } from '@noble/hashes/utils.js';
import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../../core/database/rows.ts';
import { sendNewPhotos } from '../../core/photos/photo-housekeeping.ts';
import { cleanOldPhotos } from '../../core/photos/photo-store.ts';
import type { Row } from '../../core/schema/contract.ts';
import { writeSetting } from '../../core/settings.ts';
import { updateSyncSettings } from '../../core/sync-settings.ts';
import { addOrder } from '../../testing/test-orders.ts';
import { addOutlet, addStaff, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import type { OrderPhotoStage } from './order-photo.ts';
import { orderPhotoKind } from './order-photo-kind.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-01T03:00:00Z');
  store = openWorkshop();
});

const photo = utf8ToBytes('photo');
const photos = () => store.database.selectAll<Row<'service_order_photos'>>('SELECT * FROM service_order_photos');
const events = () =>
  store.database
    .selectAll<{ note: string }>('SELECT note FROM service_order_events ORDER BY rowid')
    .map(({ note }) => note);

test('a mechanic photographs a vehicle, looks at it again and deletes it', async () => {
  const { call } = store;
  const orderId = addOrder(store, { details: { vehicleId: 'car' } });
  const mechanicId = addStaff(store, 'Joko', 'PETUGAS');
  workAs(store, mechanicId);
  await call.serviceOrders.addOrderPhoto(orderId, photo, { note: '  Lecet di pintu ' });
  const [taken] = photos();
  expect(taken).toMatchObject({
    order_id: orderId,
    vehicle_id: 'car',
    kind: 'INTAKE',
    note: 'Lecet di pintu',
    user_id: mechanicId,
    bytes: 5,
    uploaded_at: null,
  });
  const id = String(taken?.id);
  expect(await call.serviceOrders.fetchOrderPhoto(id)).toEqual(photo);

  await call.serviceOrders.deleteOrderPhoto(id);
  expect(photos()).toMatchObject([{ deleted_at: '2026-03-01T03:00:00.000Z', version: 2 }]);
  expect(store.photoFiles.files.size).toBe(0);
  expect(events()).toEqual(['Foto Saat terima ditambahkan', 'Foto dihapus']);
  await expect(call.serviceOrders.deleteOrderPhoto(id)).rejects.toThrow('Foto tidak ditemukan');
});

test('an order takes as many photos as the workshop has set, and another when one was deleted', async () => {
  const { addOrderPhoto, deleteOrderPhoto } = store.call.serviceOrders;
  writeSetting(store.database, 'workshop', { maxPhotos: 2 });
  const orderId = addOrder(store);
  const results = await Promise.allSettled([1, 2, 3].map(() => addOrderPhoto(orderId, photo)));
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'fulfilled', 'rejected']);
  await expect(addOrderPhoto(orderId, photo)).rejects.toThrow('Foto maksimal 2 per order');
  expect(store.photoFiles.files.size).toBe(2);
  await deleteOrderPhoto(String(photos()[0]?.id));
  await addOrderPhoto(orderId, photo);
});

test.each<[string, () => string, { stage?: OrderPhotoStage; checkId?: string; note?: string }, string]>([
  ['a cancelled order', () => addOrder(store, { status: 'CANCELLED' }), {}, 'Order sudah dibatalkan'],
  [
    "another outlet's order",
    () => addOrder(store, { location_id: addOutlet(store, 'Depok') }),
    {},
    'Order ini milik cabang Depok. Perubahan, pengambilan, dan pembayaran hanya bisa di cabang Depok.',
  ],
  ['a long note', () => addOrder(store), { note: 'x'.repeat(201) }, 'Catatan foto maksimal 200 karakter'],
  ['a stage of laundries', () => addOrder(store), { stage: 'PICKUP' }, 'Foto per barang hanya untuk order laundry'],
  ['an unknown stage', () => addOrder(store), { stage: 'X' as 'DONE' }, 'Jenis foto tidak valid'],
  [
    'a point of the inspection at the intake',
    () => addOrder(store),
    { checkId: 'brakes' },
    'Foto titik inspeksi harus berjenis inspeksi',
  ],
])('refused: %s', async (_, makeOrder, notes, message) => {
  await expect(store.call.serviceOrders.addOrderPhoto(makeOrder(), photo, notes)).rejects.toThrow(message);
  expect(photos()).toEqual([]);
  expect(store.photoFiles.files.size).toBe(0);
});

test('laundries show their customers what came out clean', async () => {
  const orderId = addOrder(store, { kind: 'LAUNDRY' });
  await store.call.serviceOrders.addOrderPhoto(orderId, photo, { stage: 'DONE' });
  await store.call.serviceOrders.addOrderPhoto(orderId, photo);
  expect(photos().map(({ show_on_link }) => show_on_link)).toEqual([1, 0]);

  workAs(store, addStaff(store, 'Joko', 'PETUGAS'));
  const [first] = photos();
  await expect(store.call.serviceOrders.deleteOrderPhoto(String(first?.id))).rejects.toMatchObject({
    code: 'FORBIDDEN',
  });
});

test('the server keeps photos of laundry apart from those of vehicles', async () => {
  for (const kind of ['LAUNDRY', 'WORKSHOP']) {
    await store.call.serviceOrders.addOrderPhoto(addOrder(store, { kind }), photo);
  }
  writeSetting(store.database, 'server.access', { token: 'secret' });
  updateSyncSettings(store.database, { enabled: true });
  const asked: string[] = [];
  store.server.answer = async (address, { method }) => {
    asked.push(`${method} ${new URL(address).pathname.replace('/api/v1', '')}`);
    return method === 'GET' ? new Response(photo) : Response.json({});
  };
  await sendNewPhotos(store.services, [orderPhotoKind]);
  store.photoFiles.files.clear();
  const [shirt, car] = photos().map(({ id }) => id);
  await store.call.serviceOrders.fetchOrderPhoto(String(shirt));
  expect(asked).toEqual([
    `PUT /photos/laundry/${shirt}`,
    `PUT /workshop/photos/${car}`,
    `GET /photos/laundry/${shirt}`,
  ]);
});

test('half a year later only the photos that somebody wants to keep, and that are nowhere else, are still here', async () => {
  const { addOrderPhoto } = store.call.serviceOrders;
  const kept = addOrder(store, { details: { keepPhotos: true } });
  for (const orderId of [addOrder(store), kept, kept]) await addOrderPhoto(orderId, photo);
  const ids = photos().map(({ id }) => id);
  updateWhere(store.database, 'service_order_photos', { uploaded_at: '2026-03-02T00:00:00Z' }, 'id = ?', [
    String(ids[2]),
  ]);
  for (const day of ['2026-11-01', '2026-11-02']) {
    vi.setSystemTime(`${day}T03:00:00Z`);
    await cleanOldPhotos(store.services, [orderPhotoKind]);
  }
  expect([...store.photoFiles.files.keys()]).toEqual([`${ids[1]}.jpg`]);
});

test('an owner sees what the photos take, here and on the server', async () => {
  const { addOrderPhoto, fetchPhotoUsage, loadPhotoStorage } = store.call.serviceOrders;
  const orderId = addOrder(store);
  for (const taken of [photo, photo]) await addOrderPhoto(orderId, taken);
  expect(await loadPhotoStorage()).toEqual({ localBytes: 10, isFull: false, isShared: false });

  writeSetting(store.database, 'server.access', { token: 'secret' });
  updateSyncSettings(store.database, { enabled: true });
  store.server.answer = async (address) =>
    address.endsWith('/usage')
      ? Response.json({ photos: 2, quotaBytes: 100, usedBytes: 99.5, warn: true })
      : Response.json({ code: 'PHOTO_QUOTA_FULL' }, { status: 400 });
  await sendNewPhotos(store.services, [orderPhotoKind]);
  expect(await loadPhotoStorage()).toEqual({ localBytes: 10, isFull: true, isShared: true });
  expect(await fetchPhotoUsage()).toEqual({ photos: 2, quotaBytes: 100, usedBytes: 99, warn: true });
  store.server.answer = async () => Response.json({});
  await sendNewPhotos(store.services, [orderPhotoKind]);
  expect(await loadPhotoStorage()).toMatchObject({ isFull: false });
});
