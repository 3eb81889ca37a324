/*
 * Checks how reports leave the device: how many errors go along, what happens after a refusal,
 * when the next one is due and what is taken out of a sync error. Each test gets a fresh store and
 * scripts the server's answer.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { updateSyncSettings } from '../core/sync-settings.ts';
import { answerWith } from '../testing/scripted-server.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { buildTelemetryReport, reportWhenDue, sendDeviceReport } from './device-report.ts';
import { loadTelemetrySettings, saveTelemetrySettings } from './telemetry-settings.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
  // Without a token sendDeviceReport ends with notConnected before it asks the server anything.
  writeSetting(store.database, 'server.access', { token: 'secret' });
});

/**
 * Each message is one letter longer than the last, so that no two errors are alike and 80 calls
 * leave 80 pending.
 */
const noteErrors = (count: number) => {
  for (let index = 0; index < count; index++) {
    store.services.errorLog.recordError(new Error(`failed ${'x'.repeat(index)}`), null, 'app');
  }
};

test('a report takes at most fifty errors along, and gives back what it could not deliver', async () => {
  noteErrors(80);
  const { services, database } = store;
  answerWith(store, { report: () => 'FULL' });
  expect(await sendDeviceReport(services)).toMatchObject({ status: 'failed' });
  // The fifty errors that were taken are back among the pending ones, and the failed attempt
  // doesn't count as sent.
  expect([services.errorLog.pendingErrorCount, loadTelemetrySettings(database).lastSentAt]).toEqual([80, null]);
  // With lastSentAt still null the report is due again at once. It fails with the same message,
  // which must not be written a second time.
  const changes = database.totalChangeCount();
  await reportWhenDue(services);
  expect(database.totalChangeCount()).toBe(changes);

  const asked = answerWith(store, { report: () => ({}) });
  // The first call marks the services as busy before it waits for the server, so the second finds
  // the mark and sends nothing.
  const [first, second] = await Promise.all([sendDeviceReport(services), sendDeviceReport(services)]);
  expect([first, second]).toEqual([
    { status: 'sent', count: 50 },
    { status: 'failed', message: 'Laporan sedang dikirim' },
  ]);
  // One request took 50 of the 80 errors, which leaves 30.
  expect([asked.length, services.errorLog.pendingErrorCount]).toEqual([1, 30]);
  expect(loadTelemetrySettings(database)).toMatchObject({ lastSentAt: expect.any(String), lastError: null });
});

test('reports go out every quarter of an hour, and none when the store wants none', async () => {
  vi.setSystemTime('2026-01-05T02:00:00Z');
  const { services, database } = store;
  const asked = answerWith(store, { report: () => ({}) });
  const reportsAfter = async (time: string) => {
    vi.setSystemTime(time);
    await reportWhenDue(services);
    return asked.length;
  };
  expect(await reportsAfter('2026-01-05T02:00:00Z')).toBe(1);
  // A second short of fifteen minutes is still too early; exactly fifteen minutes is enough.
  expect(await reportsAfter('2026-01-05T02:14:59Z')).toBe(1);
  expect(await reportsAfter('2026-01-05T02:15:00Z')).toBe(2);
  // The clock was ahead, and somebody has put it right.
  expect(await reportsAfter('2026-01-03T02:00:00Z')).toBe(3);
  // The last report is dated 3 January, so by time another would be due: only the switch holds it
  // back.
  saveTelemetrySettings(database, { enabled: false });
  expect(await reportsAfter('2026-01-05T03:00:00Z')).toBe(3);
  // No error was recorded in this test, hence a count of 0.
  expect(await sendDeviceReport(services, { force: true })).toEqual({ status: 'sent', count: 0 });
});

test('a sync error is reported without what it names', () => {
  // The 400 letters at the end keep the message longer than 300 even after the address has been
  // replaced.
  const message = `token=abc ditolak untuk budi@contoh.id ${'x'.repeat(400)}`;
  updateSyncSettings(store.database, { lastError: { code: 'X', message, at: '' } });
  const { lastSyncError } = buildTelemetryReport(store.services).health;
  expect(lastSyncError).toMatch(/ditolak untuk <email> x+$/);
  expect(lastSyncError).toHaveLength(300);
});
