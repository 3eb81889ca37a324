import { afterEach, expect, test, vi } from 'vitest';
import { MemoryPhotoFiles } from '../../testing/memory-photo-files.ts';
import { cleanOldPhotos, storePhoto } from './photo-store.ts';

afterEach(() => vi.useRealTimers());

test('photos are kept for 180 days', async () => {
  const photoFiles = new MemoryPhotoFiles();
  for (const [id, writtenAt] of [
    ['old', '2025-12-31T23:59:59.999Z'],
    ['kept', '2026-01-01T00:00:00.000Z'],
  ] as const) {
    vi.setSystemTime(writtenAt);
    await storePhoto(photoFiles, id, new Uint8Array(1));
  }
  vi.setSystemTime('2026-06-30T00:00:00.000Z');
  await cleanOldPhotos(photoFiles);
  expect(await photoFiles.names()).toEqual(['kept.jpg']);
});
