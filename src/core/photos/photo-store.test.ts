/*
 * Stores two photos one millisecond apart, on either side of midnight, and moves the clock to see
 * when cleaning takes the older one.
 */
import { expect, test, vi } from 'vitest';
import { openFreshDevice } from '../../testing/test-store.ts';
import { cleanOldPhotos, storePhoto } from './photo-store.ts';

test('photos are kept for 180 days, and until the next day', async () => {
  const { services, photoFiles } = openFreshDevice();
  for (const [id, writtenAt] of [
    ['old', '2025-12-31T23:59:59.999Z'],
    ['kept', '2026-01-01T00:00:00.000Z'],
  ] as const) {
    vi.setSystemTime(writtenAt);
    await storePhoto(photoFiles, id, new Uint8Array(1));
  }
  // From 1 January this is 180 days on, and both stay. A day later only the one written before
  // midnight goes.
  vi.setSystemTime('2026-06-30T00:00:00.000Z');
  await cleanOldPhotos(services, []);
  expect(await photoFiles.names()).toEqual(['old.jpg', 'kept.jpg']);
  vi.setSystemTime('2026-07-01T00:00:00.000Z');
  await cleanOldPhotos(services, []);
  expect(await photoFiles.names()).toEqual(['kept.jpg']);
});
