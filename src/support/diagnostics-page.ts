/*
 * Serves the page on which a user sees what a health report says, switches reports on or off and
 * sends one by hand. The example line comes from the same builder as the real report, so the two
 * agree on their values.
 */
import { formatBytes } from '../core/formats.ts';
import type { RequestContext } from '../core/request-context.ts';
import { buildTelemetryReport, type DeviceReportResult, sendDeviceReport } from './device-report.ts';
import { loadTelemetrySettings, saveTelemetrySettings, type TelemetrySettings } from './telemetry-settings.ts';

export interface DiagnosticsPage {
  settings: TelemetrySettings;
  pendingErrors: number;
  /** What a report says, in a line. */
  example: string;
}

export function loadDiagnostics({ database, services }: RequestContext): DiagnosticsPage {
  // Built without errors, so that looking at the page takes none from the log.
  const { appVersion, osRelease, model, health } = buildTelemetryReport(services);
  const example = [
    `v${appVersion}`,
    osRelease ?? 'Android',
    model,
    `sinkron ${health.syncEnabled ? 'aktif' : 'mati'}`,
    `antrean ${health.outboxCount}`,
    `database ${formatBytes(health.dbSizeBytes)}`,
  ];
  return {
    settings: loadTelemetrySettings(database),
    pendingErrors: services.errorLog.pendingErrorCount,
    example: example.filter(Boolean).join(' · '),
  };
}

export const setTelemetryEnabled = ({ database }: RequestContext, enabled: boolean): void =>
  saveTelemetrySettings(database, { enabled });

/**
 * Forced, so it goes out even when the switch is off.
 */
export const sendHealthReport = ({ services }: RequestContext): Promise<DeviceReportResult> =>
  sendDeviceReport(services, { force: true });
