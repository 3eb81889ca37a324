/*
 * Checks that a platform id wins over the stored one, and that a generated id is stored, so the
 * second call finds it again. An empty platform id counts as none.
 */
import { expect, test } from 'vitest';
import { openMemoryDatabase } from '../testing/test-store.ts';
import { loadDeviceIdentity, loadDeviceInfo } from './device.ts';

test('a device without an id of its own gets one that stays', () => {
  const database = openMemoryDatabase();
  const { id, model } = loadDeviceIdentity(database, { androidId: '' });
  expect(id).toMatch(/^ZD(-[0-9A-F]{4}){4}$/);
  expect(model).toBe('Android');
  expect(loadDeviceIdentity(database, {}).id).toBe(id);
  expect(loadDeviceIdentity(database, { androidId: 'a1', model: 'M1' })).toMatchObject({ id: 'a1', model: 'M1' });
});

// The API level only supplements a release, so alone it yields null.
test.each([
  [{ release: '14', sdk: '34' }, 'Android 14 (API 34)'],
  [{ release: '14' }, 'Android 14'],
  [{ sdk: '34' }, null],
])('%j is described as %s', (platform, os) => {
  expect(loadDeviceInfo({ ...platform, abi: '' })).toMatchObject({ os, abi: null });
});
