import { utf8ToBytes } from '@noble/hashes/utils.js';
import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../../core/database/rows.ts';
import { clearAwayPhotos } from '../../core/photos/photo-housekeeping.ts';
import type { Row } from '../../core/schema/contract.ts';
import { writeSetting } from '../../core/settings.ts';
import { updateSyncSettings } from '../../core/sync-settings.ts';
import type { PickedPhoto } from '../../platform/photos.ts';
import { addOutlet, addStaff, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { takePayment } from '../../testing/test-takings.ts';
import { paymentProofPhotos } from './proof-photos.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-31T23:00:00Z');
  store = openWorkshop();
});

const photo = (text: string): PickedPhoto => ({ bytes: utf8ToBytes(text), source: 'CAMERA' });
const proofs = () => store.database.selectAll<Row<'payment_proofs'>>('SELECT * FROM payment_proofs ORDER BY id');
const audits = () =>
  store.database.selectAll<{ after_json: string; note: string }>(
    "SELECT * FROM audit_logs WHERE action LIKE 'PAYMENT_PROOF_%' ORDER BY id",
  );
const storedFiles = () => [...store.photoFiles.files.keys()];

test('a second photo takes the place of the first', async () => {
  const { call } = store;
  const sale = takePayment(store, { CASH: 20_000, TRANSFER: 30_000 });
  const { payments } = await call.sales.loadSalePaymentProofs(sale);
  expect(payments).toMatchObject([{ method: 'TRANSFER', amount: 30_000, proof: null }]);

  await call.sales.savePaymentProof(sale, photo('first'));
  await call.sales.savePaymentProof(sale, { ...photo('second'), source: 'GALLERY' }, payments[0]?.id);

  const [first, second] = proofs() as [Row<'payment_proofs'>, Row<'payment_proofs'>];
  expect(first).toMatchObject({ deleted_at: second.taken_at, version: 2 });
  expect(second).toMatchObject({
    payment_id: payments[0]?.id,
    sale_id: sale,
    user_id: store.context.session.userId,
    source: 'GALLERY',
    bytes: 6,
    sha256: '16367aacb67a4a017c8da8ab95682ccb390863780f7114dda0a0e0c55644c7c4',
    cloud: 1,
    uploaded_at: null,
    purge_at: '2026-05-01T23:00:00.000Z',
    deleted_at: null,
    version: 1,
  });
  expect(storedFiles()).toEqual([`${second.id}.jpg`]);
  const after = { paymentId: second.payment_id, proofId: second.id, source: 'GALLERY', replaced: first.id };
  expect(audits()).toMatchObject([
    { note: 'Foto bukti bayar' },
    { note: 'Foto bukti bayar diganti', after_json: JSON.stringify(after) },
  ]);
  expect((await call.sales.loadSalePaymentProofs(sale)).payments[0]?.proof).toEqual({
    id: second.id,
    saleId: sale,
    paymentId: second.payment_id,
    photo: utf8ToBytes('second'),
    storage: 'waiting',
    purgeAt: second.purge_at,
  });
});

test('of two photos that are saved at once one stays', async () => {
  const sale = takePayment(store, { TRANSFER: 30_000 });
  await Promise.all([photo('a'), photo('b')].map((taken) => store.call.sales.savePaymentProof(sale, taken)));
  expect(proofs().filter(({ deleted_at }) => deleted_at === null)).toHaveLength(1);
  expect(storedFiles()).toHaveLength(1);
});

test('a deleted photo is gone from the sale and the device', async () => {
  const { call } = store;
  const sale = takePayment(store, { TRANSFER: 30_000 });
  await call.sales.savePaymentProof(sale, photo('proof'));
  const id = String(proofs()[0]?.id);
  await call.sales.deletePaymentProof(id);
  expect(proofs()).toMatchObject([{ deleted_at: '2026-01-31T23:00:00.000Z', version: 2 }]);
  expect(storedFiles()).toEqual([]);
  expect((await call.sales.loadSalePaymentProofs(sale)).payments[0]?.proof).toBeNull();
  expect(audits()[1]).toMatchObject({ note: 'Foto bukti bayar dihapus' });
  await expect(call.sales.deletePaymentProof(id)).rejects.toThrow('Foto bukti tidak ditemukan');
});

const mostBytes = 8_388_608;

test.each<[string, () => string, PickedPhoto, string]>([
  ['no sale', () => '?', photo('x'), 'Transaksi tidak ditemukan'],
  [
    'a voided sale',
    () => takePayment(store, { TRANSFER: 1000 }, { status: 'VOIDED' }),
    photo('x'),
    'Transaksi ini sudah dibatalkan',
  ],
  [
    'cash',
    () => takePayment(store, { CASH: 1000 }),
    photo('x'),
    'Foto bukti hanya untuk pembayaran transfer, QRIS, atau e-wallet',
  ],
  [
    'a photo from nowhere',
    () => takePayment(store, { TRANSFER: 1000 }),
    { ...photo('x'), source: 'SCREEN' as 'CAMERA' },
    'Sumber foto tidak valid',
  ],
  ['an empty photo', () => takePayment(store, { TRANSFER: 1000 }), photo(''), 'Foto kosong'],
  [
    'a huge photo',
    () => takePayment(store, { TRANSFER: 1000 }),
    { bytes: new Uint8Array(mostBytes + 1), source: 'CAMERA' },
    'Foto terlalu besar (maks. 8 MB)',
  ],
])('refused: %s', async (_, makeSale, given, message) => {
  await expect(store.call.sales.savePaymentProof(makeSale(), given)).rejects.toThrow(message);
  expect([proofs(), storedFiles()]).toEqual([[], []]);
});

test('a photo as large as allowed is kept', async () => {
  const sale = takePayment(store, { TRANSFER: 1000 });
  await store.call.sales.savePaymentProof(sale, { bytes: new Uint8Array(mostBytes), source: 'CAMERA' });
  expect(proofs()).toMatchObject([{ bytes: mostBytes }]);
});

test('when the rows cannot be written, the earlier photo stays and the new one leaves no file', async () => {
  const sale = takePayment(store, { TRANSFER: 1000 });
  await store.call.sales.savePaymentProof(sale, photo('first'));
  const before = [proofs(), storedFiles()];
  store.database.execute(
    "CREATE TRIGGER full BEFORE INSERT ON audit_logs BEGIN SELECT RAISE(ABORT, 'disk is full'); END",
  );
  await expect(store.call.sales.savePaymentProof(sale, photo('second'))).rejects.toThrow('disk is full');
  expect([proofs(), storedFiles()]).toEqual(before);
});

test('cashiers see to the photos of their own sales only', async () => {
  const { call } = store;
  const ownersSale = takePayment(store, { TRANSFER: 1000 });
  await call.sales.savePaymentProof(ownersSale, photo('owner'));
  const budi = addStaff(store, 'Budi', 'CASHIER');
  workAs(store, budi);
  const ownSale = takePayment(store, { TRANSFER: 2000 });
  await call.sales.savePaymentProof(ownSale, photo('Budi'));

  expect((await call.sales.loadSalePaymentProofs(ownSale)).mayChange).toBe(true);
  expect(await call.sales.loadSalePaymentProofs(ownersSale)).toMatchObject({
    mayChange: false,
    payments: [{ proof: { photo: utf8ToBytes('owner') } }],
  });
  const refusal = 'Anda tidak memiliki akses untuk tindakan ini';
  await expect(call.sales.savePaymentProof(ownersSale, photo('x'))).rejects.toThrow(refusal);
  await expect(call.sales.deletePaymentProof(String(proofs()[0]?.id))).rejects.toThrow(refusal);

  updateWhere(store.database, 'roles', { permissions_json: '[]' }, "system_role = 'CASHIER'", []);
  workAs(store, budi);
  await expect(call.sales.savePaymentProof(ownSale, photo('x'))).rejects.toThrow(refusal);
});

test('photos of other outlets stay closed, also for who verifies payments', async () => {
  const { call } = store;
  const sale = takePayment(store, { TRANSFER: 1000 });
  await call.sales.savePaymentProof(sale, photo('proof'));
  const id = String(proofs()[0]?.id);
  const outlets = JSON.stringify([addOutlet(store, 'Cabang Timur')]);
  workAs(store, addStaff(store, 'Dewi', 'ADMIN', { location_ids_json: outlets }));
  for (const refused of [
    call.sales.loadSalePaymentProofs(sale),
    call.sales.fetchPaymentProofPhoto(id),
    call.sales.savePaymentProof(sale, photo('x')),
    call.sales.deletePaymentProof(id),
  ]) {
    await expect(refused).rejects.toMatchObject({ code: 'OTHER_OUTLET' });
  }
});

test('a photo of another device is fetched from the server once', async () => {
  const { call, database, photoFiles, server } = store;
  const sale = takePayment(store, { TRANSFER: 1000 });
  await call.sales.savePaymentProof(sale, photo('proof'));
  const id = String(proofs()[0]?.id);
  photoFiles.files.clear();
  const fetched = () => call.sales.fetchPaymentProofPhoto(id);

  await expect(fetched()).rejects.toMatchObject({ code: 'NOT_FOUND', message: 'Foto ada di HP lain' });
  updateWhere(database, 'payment_proofs', { uploaded_at: '2026-02-01T00:00:00.000Z' }, '1', []);
  await expect(fetched()).rejects.toMatchObject({ code: 'SYNC_REQUIRED' });

  writeSetting(database, 'server.access', { token: 'secret' });
  updateSyncSettings(database, { enabled: true });
  await expect(fetched()).rejects.toMatchObject({ code: 'SERVER_UNREACHABLE' });
  expect(storedFiles()).toEqual([]);
  const answer = vi.fn(async () => new Response('proof'));
  server.answer = answer;
  expect([await fetched(), await fetched()]).toEqual([utf8ToBytes('proof'), utf8ToBytes('proof')]);
  expect(answer.mock.calls).toMatchObject([
    [`https://server.test/api/v1/photos/payment/${id}`, { method: 'GET', headers: { authorization: 'Bearer secret' } }],
  ]);
  expect(storedFiles()).toEqual([`${id}.jpg`]);
});

test('an id that would lead out of the folder has no photo', async () => {
  const { call, database, photoFiles, server } = store;
  const sale = takePayment(store, { TRANSFER: 1000 });
  await call.sales.savePaymentProof(sale, photo('proof'));
  const id = '../kovani';
  updateWhere(database, 'payment_proofs', { id, uploaded_at: '2026-02-01T00:00:00.000Z' }, '1', []);
  await photoFiles.write(`${id}.jpg`, utf8ToBytes('not a photo'));
  writeSetting(database, 'server.access', { token: 'secret' });
  updateSyncSettings(database, { enabled: true });
  server.answer = vi.fn();

  expect((await call.sales.loadSalePaymentProofs(sale)).payments[0]?.proof?.photo).toBeNull();
  await expect(call.sales.fetchPaymentProofPhoto(id)).rejects.toMatchObject({ code: 'PHOTO_NOT_FOUND' });
  await call.sales.deletePaymentProof(id);
  await clearAwayPhotos(store.services, [paymentProofPhotos]);
  expect(proofs()).toMatchObject([{ uploaded_at: null }]);
  expect(storedFiles()).toContain(`${id}.jpg`);
  expect(server.answer).not.toHaveBeenCalled();
});
