import { hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { beforeEach, expect, test, vi } from 'vitest';
import { findRow, insertRow, updateWhere } from '../../core/database/rows.ts';
import { clearAwayPhotos, sendNewPhotos } from '../../core/photos/photo-housekeeping.ts';
import { cleanOldPhotos } from '../../core/photos/photo-store.ts';
import type { NewRow } from '../../core/schema/contract.ts';
import { writeSetting } from '../../core/settings.ts';
import { updateSyncSettings } from '../../core/sync-settings.ts';
import type { HttpRequest } from '../../platform/http.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { paymentProofPhotos } from './proof-photos.ts';

const now = '2026-04-01T00:00:00.000Z';
const later = '2026-06-30T00:00:00.000Z';
const earlier = '2026-03-31T00:00:00.000Z';

let store: TestStore;
/** What reached the server, such as "PUT a". */
let requests: string[];
let lastRequest: HttpRequest;
/** The codes with which the server refuses; "" is an answer without one. */
let refusals: Record<string, string>;

beforeEach(() => {
  vi.setSystemTime(now);
  store = openWorkshop();
  writeSetting(store.database, 'server.access', { token: 'secret' });
  updateSyncSettings(store.database, { enabled: true });
  requests = [];
  refusals = {};
  store.server.answer = async (address, request) => {
    const call = address.replace('https://server.test/api/v1/photos/payment/', `${request.method} `);
    requests.push(call);
    lastRequest = request;
    const code = refusals[call];
    return code === undefined ? Response.json({ uploadedAt: earlier }) : Response.json({ code }, { status: 400 });
  };
});

async function addProof(id: string, change: Partial<NewRow<'payment_proofs'>> = {}, photo = utf8ToBytes(id)) {
  insertRow(store.database, 'payment_proofs', {
    id,
    payment_id: 'payment',
    sale_id: 'sale',
    source: 'CAMERA',
    taken_at: earlier,
    cloud: true,
    purge_at: later,
    created_at: earlier,
    updated_at: earlier,
    ...change,
  });
  await store.photoFiles.write(`${id}.jpg`, photo);
}

const proof = (id: string) => findRow(store.database, 'payment_proofs', id);
const storedFiles = () => [...store.photoFiles.files.keys()];
async function run(): Promise<void> {
  await clearAwayPhotos(store.services, [paymentProofPhotos]);
  await sendNewPhotos(store.services, [paymentProofPhotos]);
}

test('what had expired on an earlier day goes from the device and the server', async () => {
  await addProof('expired', { purge_at: now, version: 4, uploaded_at: earlier });
  await addProof('deleted', { deleted_at: earlier, uploaded_at: earlier });
  await addProof('live', { uploaded_at: earlier });
  refusals = { 'DELETE deleted': 'PHOTO_NOT_FOUND' };
  await run();
  expect(proof('deleted')).toMatchObject({ deleted_at: earlier, version: 1, uploaded_at: null });
  expect(storedFiles()).toEqual(['expired.jpg', 'live.jpg']);

  const nextDay = '2026-04-02T00:00:00.000Z';
  vi.setSystemTime(nextDay);
  await run();
  expect(proof('expired')).toMatchObject({ deleted_at: nextDay, version: 5, uploaded_at: null });
  expect(proof('live')).toMatchObject({ deleted_at: null, uploaded_at: earlier });
  expect(storedFiles()).toEqual(['live.jpg']);
  expect(requests).toEqual(['DELETE deleted', 'DELETE expired']);
});

test('a clock that stands a year ahead for a day costs no photo', async () => {
  await addProof('a');
  for (const time of [
    now,
    '2027-04-01T00:00:00Z',
    '2027-04-01T05:00:00Z',
    '2026-04-01T06:00:00Z',
    '2026-04-02T06:00:00Z',
  ]) {
    vi.setSystemTime(time);
    await run();
    await cleanOldPhotos(store.services, [paymentProofPhotos]);
  }
  expect(proof('a')).toMatchObject({ deleted_at: null });
  expect(storedFiles()).toEqual(['a.jpg']);
});

test('without a connection to a server only the device is tidied', async () => {
  updateSyncSettings(store.database, { enabled: false });
  await addProof('deleted', { deleted_at: earlier, uploaded_at: earlier });
  await addProof('waiting');
  await run();
  expect(requests).toEqual([]);
  expect(storedFiles()).toEqual(['waiting.jpg']);
});

test('only photos that are here and whose row the server knows are sent', async () => {
  await addProof('sent');
  await addProof('only-here', { cloud: false });
  await addProof('elsewhere');
  await store.photoFiles.remove('elsewhere.jpg');
  await addProof('unsynced');
  insertRow(store.database, 'sync_outbox', { table_name: 'payment_proofs', row_id: 'unsynced', op: 'U', at: now });
  await run();
  expect(requests).toEqual(['PUT sent']);
  expect(lastRequest).toMatchObject({
    headers: { authorization: 'Bearer secret', 'content-type': 'image/jpeg', accept: 'application/json' },
    body: utf8ToBytes('sent'),
    timeoutSeconds: 60,
  });
  expect(proof('sent')).toMatchObject({ uploaded_at: earlier, updated_at: now, version: 2 });

  store.database.execute('DELETE FROM sync_outbox');
  await run();
  expect(requests).toEqual(['PUT sent', 'PUT unsynced']);
});

test.each([
  ['89504e47', 'image/png'],
  ['89504e', 'image/jpeg'],
])('a photo that begins with %s is sent as %s', async (start, contentType) => {
  await addProof('a', {}, hexToBytes(start));
  await run();
  expect(lastRequest.headers['content-type']).toBe(contentType);
});

test('one run sends the ten oldest', async () => {
  for (let number = 12; number > 0; number--) {
    await addProof(`p${number}`, { taken_at: `2026-03-01T00:00:${String(number).padStart(2, '0')}.000Z` });
  }
  await run();
  expect(requests).toEqual(Array.from({ length: 10 }, (_, index) => `PUT p${index + 1}`));
  await run();
  expect(requests.slice(10)).toEqual(['PUT p11', 'PUT p12']);
});

test('a photo that the server will never take is not offered again', async () => {
  for (const id of ['a', 'b', 'c']) await addProof(id);
  refusals = { 'PUT a': 'FILE_TOO_LARGE', 'PUT b': 'PHOTO_EXPIRED' };
  await run();
  await run();
  expect(requests).toEqual(['PUT a', 'PUT b', 'PUT c']);
  expect(proof('a')).toMatchObject({ deleted_at: null, uploaded_at: null });
});

test.each(['PHOTO_QUOTA_FULL', ''])('after the refusal "%s" the photos wait for the next run', async (code) => {
  await addProof('gone', { deleted_at: earlier, uploaded_at: earlier, updated_at: earlier });
  await addProof('gone-too', { deleted_at: earlier, uploaded_at: earlier, updated_at: now });
  await addProof('a');
  await addProof('b');
  refusals = { 'DELETE gone': code, 'PUT a': code };
  await run();
  expect(requests).toEqual(['DELETE gone', 'PUT a']);
  expect(proof('gone')).toMatchObject({ uploaded_at: earlier });
  refusals = {};
  await run();
  expect(requests.slice(2)).toEqual(['DELETE gone', 'DELETE gone-too', 'PUT a', 'PUT b']);
});

test('while the server is full a photo is sent ever more seldom, and each hour in the end', async () => {
  await addProof('a');
  refusals = { 'PUT a': 'PHOTO_QUOTA_FULL' };
  const triedAt: number[] = [];
  const runEachMinute = async (from: number, to: number) => {
    for (let minute = from; minute < to; minute++) {
      vi.setSystemTime(Date.parse(now) + minute * 60_000);
      const before = requests.length;
      await run();
      if (requests.length > before) triedAt.push(minute);
    }
  };
  await runEachMinute(0, 200);
  expect(triedAt).toEqual([0, 1, 3, 7, 15, 31, 63, 123, 183]);
  // The clock is put right.
  await runEachMinute(-60, -59);
  expect(triedAt.at(-1)).toBe(-60);
  refusals = {};
  await runEachMinute(0, 1);
  expect(proof('a')).toMatchObject({ uploaded_at: earlier });
});

test('a proof deleted while its photo is on the way stays deleted', async () => {
  await addProof('a');
  const { answer } = store.server;
  store.server.answer = (...request) => {
    updateWhere(store.database, 'payment_proofs', { deleted_at: now }, '1', []);
    return answer(...request);
  };
  await run();
  expect(proof('a')).toMatchObject({ deleted_at: now, uploaded_at: earlier, version: 3 });
});
