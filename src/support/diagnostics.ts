import * as v from 'valibot';
import type { AppServices } from '../core/services.ts';
import { buildTelemetryReport } from './device-report.ts';
import { type Diagnostics, diagnosticsShape } from './diagnostics-shape.ts';

/** Where the user was when the trouble came up, as only the screens know it. */
export interface ReportedPlace {
  lastScreen: string;
  locale: string;
}

export function buildHealthSnapshot(services: AppServices, { lastScreen, locale }: ReportedPlace): Diagnostics {
  const { health, ...device } = buildTelemetryReport(services);
  return v.parse(diagnosticsShape, {
    ...device,
    locale,
    dbSizeBytes: health.dbSizeBytes,
    lastBackupAt: health.lastBackupAt,
    lastScreen,
    sync: {
      enabled: health.syncEnabled,
      lastSyncAt: health.lastSyncAt,
      outboxCount: health.outboxCount,
      lastError: health.lastSyncError,
    },
    errors: services.errorLog.recentErrors(),
  });
}

/** For the user to read before it is sent. */
export const diagnosticsText = (diagnostics: Diagnostics): string =>
  Object.entries(diagnostics)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${name}: ${typeof value === 'object' ? JSON.stringify(value, null, 2) : value}`)
    .join('\n');
