import * as v from 'valibot';
import { expect, test } from 'vitest';
import { openFreshDevice } from '../testing/test-store.ts';
import { AppError } from './errors.ts';
import { readSetting, writeMeta, writeSetting } from './settings.ts';
import {
  clearRepull,
  loadSyncSettings,
  repullTables,
  syncDeviceCode,
  syncErrorRecord,
  updateSyncSettings,
} from './sync-settings.ts';

test('stored settings lie over the defaults, and what is unknown stays', () => {
  const { database } = openFreshDevice();
  writeSetting(database, 'sync', { cursor: 3, later: 'x' });
  expect(loadSyncSettings(database)).toMatchObject({ enabled: false, role: 'POS', cursor: 3 });
  updateSyncSettings(database, { cursor: 7, locationId: null });
  expect(readSetting(database, 'sync', v.unknown())).toMatchObject({
    role: 'POS',
    cursor: 7,
    locationId: null,
    later: 'x',
  });
});

test.each([
  [{ enabled: true, deviceCode: 'H2' }, 'H2'],
  [{ enabled: true, deviceCode: '' }, null],
  [{ enabled: 1, deviceCode: 'H2' }, null],
  [{ enabled: 'true', deviceCode: 'H2' }, null],
])('%j gives the device code %s', (stored, code) => {
  const { database } = openFreshDevice();
  writeSetting(database, 'sync', stored);
  expect(syncDeviceCode(database)).toBe(code);
});

test('tables wait to be pulled again until that is done', () => {
  const { database } = openFreshDevice();
  writeMeta(database, 'repull_tables', 'items,,sales,');
  expect(repullTables(database)).toEqual(['items', 'sales']);
  clearRepull(database);
  expect(repullTables(database)).toEqual([]);
});

test('an error is kept with its code, or with a general one', () => {
  expect(syncErrorRecord(new AppError('SYNC_UNREACHABLE', 'x'))).toMatchObject({
    code: 'SYNC_UNREACHABLE',
    message: 'x',
  });
  const full = Object.assign(new Error('disk is full'), { resultCode: 13 });
  expect(syncErrorRecord(full)).toMatchObject({ message: expect.stringContaining('Penyimpanan HP penuh') });
  expect(syncErrorRecord(new Error('y'))).toMatchObject({ code: 'SYNC_ERROR', message: 'y' });
});
