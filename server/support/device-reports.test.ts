/*
 * Runs device reports through a test server and then reads the device_errors table directly. The
 * clock is set by hand, because the time of a report decides both what is stored and what is
 * deleted.
 */
import { expect, test, vi } from 'vitest';
import type { DeviceReport, ReportedError } from '../../src/core/server-api/support.ts';
import { database } from '../testing/test-database.ts';
import { openStore, startServer } from '../testing/test-server.ts';

const error: ReportedError = {
  hash: 'e1',
  at: '2026-01-05T02:00:00.000Z',
  level: 'ERROR',
  source: 'printer',
  message: 'no paper',
  stack: null,
  count: 2,
};
const report = (...errors: ReportedError[]): DeviceReport => ({
  appVersion: '1',
  platform: 'android',
  arch: null,
  osRelease: null,
  app: 'workshop',
  model: null,
  health: {
    deviceCode: null,
    syncEnabled: true,
    lastSyncAt: null,
    lastSyncError: null,
    outboxCount: 0,
    dbSizeBytes: 1,
    lastBackupAt: null,
    uptimeSec: 1,
  },
  errors,
});

test('an error is counted over all reports, and forgotten a month after it last happened', async () => {
  vi.setSystemTime('2026-01-06T00:00:00Z');
  const device = await openStore(startServer());
  const storedCounts = async () =>
    (await database.query<{ count: number }>('SELECT count FROM device_errors WHERE device_id = $1', [device.id])).map(
      ({ count }) => count,
    );
  await device.ask('POST', 'devices/report', report(error));
  // Same hash, so the counts add up: 2 + 3 = 5. The time in 2030 is cut to the server's own,
  // 2026-01-06T00:00:00.
  await device.ask('POST', 'devices/report', report({ ...error, count: 3, at: '2030-01-01T00:00:00.000Z' }));
  expect(await storedCounts()).toEqual([5]);

  // Thirty days and one second after that stored time. Had 2030 been kept, the error would still
  // be there.
  vi.setSystemTime('2026-02-05T00:00:01Z');
  const other = await openStore(startServer());
  await other.ask('POST', 'devices/report', report());
  expect(await storedCounts()).toEqual([]);
});
