import { expect, test, vi } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('a new QRIS picture takes the place of the former one', async () => {
  const { call, storePictures } = openWorkshop();
  const shown = async () => (await call.cash.loadPaymentSettings()).qrisPicture;
  expect(await shown()).toBeNull();
  await call.cash.saveQrisPicture(Uint8Array.of(1));
  vi.setSystemTime(Date.now() + 1);
  await call.cash.saveQrisPicture(Uint8Array.of(2));
  expect(await shown()).toEqual(Uint8Array.of(2));
  expect(storePictures.files.size).toBe(1);

  await call.cash.saveQrisPicture(null);
  expect(await shown()).toBeNull();
  expect(storePictures.files.size).toBe(0);
});

test('a picture that a backup brought from another device by name alone is none', async () => {
  const { call, database, storePictures } = openWorkshop();
  const path = '/data/user/0/files/qris_1767225600000.png';
  await storePictures.write(path, Uint8Array.of(1));
  writeSetting(database, 'payments', { qrisImagePath: path });
  expect((await call.cash.loadPaymentSettings()).qrisPicture).toBeNull();
});
