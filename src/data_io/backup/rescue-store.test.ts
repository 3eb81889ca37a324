import { beforeEach, expect, test, vi } from 'vitest';
import { finishWork } from '../../core/long-work.ts';
import { openWorkshop, startRestored, type TestStore } from '../../testing/test-store.ts';
import { findLastBackup, giveUpStore, requireNoLostStore, rescueStore } from './rescue-store.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-07T02:05:03Z');
  store = openWorkshop();
});

test('a device that had a store is offered the newest backup that is whole, and no new beginning', async () => {
  const { services, storeFile, backupFiles } = store;
  await expect(requireNoLostStore(services)).resolves.toBeUndefined();
  storeFile.isThere = false;
  await expect(requireNoLostStore(services)).resolves.toBeUndefined();
  const name = await store.call.dataIo.makeBackup();
  backupFiles.files.set('kovani-20260307-090504-rusak.sqlite', new Blob(['what is left']));
  await expect(requireNoLostStore(services)).rejects.toMatchObject({ code: 'STORE_LOST' });
  expect(await finishWork(findLastBackup(services))).toMatchObject({ name, businessName: 'Bengkel Maju' });
  await expect(finishWork(rescueStore(services, name))).rejects.toMatchObject({ code: 'STARTED_AGAIN' });
  expect(await startRestored(store).call.app.loadRootState()).toMatchObject({ businessName: 'Bengkel Maju' });
});

test('without a lost store the device is as new, and its backups are still there', async () => {
  const name = await store.call.dataIo.makeBackup();
  await expect(finishWork(giveUpStore(store.services))).rejects.toMatchObject({ code: 'STARTED_AGAIN' });
  const { call } = startRestored(store);
  expect(await call.app.loadRootState()).toMatchObject({ setupComplete: false });
  expect([...store.backupFiles.files.keys()]).toEqual([name, 'kovani-20260307-090503-rusak.sqlite']);
});
