/*
 * Builds a report on the state of the device and its latest errors, and sends it to the server.
 * The timed way in checks the switch and the pause, then uses the same sending function as a
 * report on request. Errors are taken from the log before sending and are either forgotten after
 * delivery or handed back after a failure. The time and the last error are kept in the telemetry
 * settings, which decide when the next report is due.
 */
import { tellServer } from '../core/api-client.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { type ErrorRecord, errorRecordToJson } from '../core/diagnostics/error-log.ts';
import { redactSensitiveText } from '../core/diagnostics/redact.ts';
import { errorText } from '../core/errors.ts';
import { appIdentity } from '../core/identity.ts';
import type { DeviceReport } from '../core/server-api/support.ts';
import type { AppServices } from '../core/services.ts';
import { readMeta } from '../core/settings.ts';
import { loadSyncSettings, syncDeviceCode, syncEnabled } from '../core/sync-settings.ts';
import { firstLetters } from '../core/texts.ts';
import { isRecent, nowIso } from '../core/time.ts';
import { pendingOutboxCount } from '../sync/outbox.ts';
import { loadTelemetrySettings, saveTelemetrySettings } from './telemetry-settings.ts';

const mostErrors = 50;
const pauseMs = 15 * 60_000;

export type DeviceReportResult =
  /** How many errors the server has taken over. */
  { status: 'sent'; count: number } | { status: 'disabled' | 'notConnected' } | { status: 'failed'; message: string };

/**
 * Holds the services that have a report under way. Being weak, it doesn't keep them alive.
 */
const sending = new WeakSet<AppServices>();

/** Tells the maker how the device is, every quarter of an hour while somebody uses the app. */
export async function reportWhenDue(services: AppServices): Promise<void> {
  // A failed report leaves lastSentAt as it was, so the next call tries again without waiting for
  // the pause.
  const { enabled, lastSentAt } = loadTelemetrySettings(services.database);
  if (enabled && !isRecent(lastSentAt, pauseMs)) await sendDeviceReport(services);
}

/** With force it is sent although the store has switched reports off: somebody has asked for it. */
export async function sendDeviceReport(
  services: AppServices,
  { force = false }: { force?: boolean } = {},
): Promise<DeviceReportResult> {
  const { database, errorLog, serverAccess } = services;
  // Force passes over this check only: a missing token or a report under way still stops the call.
  if (!force && !loadTelemetrySettings(database).enabled) return { status: 'disabled' };
  if (serverAccess.apiToken() === null) return { status: 'notConnected' };
  if (sending.has(services)) return { status: 'failed', message: 'Laporan sedang dikirim' };

  // Nothing is awaited between the check above and this line, so two calls can't both get through.
  sending.add(services);
  // What is beyond the fifty stays pending for a later report: of 80 errors, 30 remain.
  const errors = errorLog.takePendingErrors(mostErrors);
  try {
    // The report is built inside the try, so that the errors are handed back if building it fails
    // too.
    const json = buildTelemetryReport(services, errors);
    await tellServer(serverAccess, { method: 'POST', path: '/api/v1/devices/report', json, timeoutSeconds: 15 });
    // This has to wait until the server has answered, for after it the errors can't be handed
    // back.
    errorLog.forgetDelivered();
    saveTelemetrySettings(database, { lastSentAt: nowIso(), lastError: null });
    return { status: 'sent', count: errors.length };
  } catch (error) {
    errorLog.mergeEventCounts();
    const message = errorText(error);
    // The text is cut before it is compared with the stored one, which was cut as well. Compared
    // whole, a longer message would differ each time and be written again.
    const lastError = firstLetters(message, 300);
    // Without a connection it fails every minute, and screens read again after each change.
    if (loadTelemetrySettings(database).lastError !== lastError) saveTelemetrySettings(database, { lastError });
    return { status: 'failed', message };
  } finally {
    sending.delete(services);
  }
}

/**
 * Without errors it gives the state of the device alone, so a caller can show it and leave the
 * log's pending errors untouched.
 */
export function buildTelemetryReport(
  { database, deviceInfo }: AppServices,
  errors: readonly ErrorRecord[] = [],
): DeviceReport {
  const sync = loadSyncSettings(database);
  // The sync error is redacted before it is cut: a cut through the middle of an address could
  // leave a piece that is no longer recognised.
  return {
    appVersion: appIdentity.version,
    platform: deviceInfo.platform,
    arch: deviceInfo.abi,
    osRelease: deviceInfo.os,
    app: deviceInfo.appId,
    model: deviceInfo.model,
    health: {
      deviceCode: syncDeviceCode(database),
      syncEnabled: syncEnabled(sync),
      lastSyncAt: sync.lastPullAt,
      lastSyncError: sync.lastError && firstLetters(redactSensitiveText(sync.lastError.message), 300),
      outboxCount: pendingOutboxCount(database),
      dbSizeBytes: databaseBytes(database),
      lastBackupAt: readMeta(database, 'lastBackupAt'),
      // Since the data worker has started, and with it the app.
      uptimeSec: Math.floor(performance.now() / 1000),
    },
    errors: errors.map(errorRecordToJson),
  };
}

function databaseBytes({ connection }: AppDatabase): number {
  // The name becomes part of the SQL text, so pass only fixed names, as below.
  const pragma = (name: string) => Number(connection.selectValue(`PRAGMA ${name}`) ?? 0);
  // For example, 1000 pages of 4096 bytes make 4096000 bytes.
  return pragma('page_count') * pragma('page_size');
}
