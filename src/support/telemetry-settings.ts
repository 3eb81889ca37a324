import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { orNull } from '../core/json.ts';
import { readSetting, writeSetting } from '../core/settings.ts';

const settingsShape = v.object({
  /** Only a stored false counts as off. */
  enabled: v.fallback(v.boolean(), true),
  /** When a report last arrived. */
  lastSentAt: orNull(v.string()),
  /** Why the last one didn't; null when it did. */
  lastError: orNull(v.string()),
});

/** Whether the device tells the maker how it is, and how that went lately. */
export type TelemetrySettings = v.InferOutput<typeof settingsShape>;

export const loadTelemetrySettings = (database: AppDatabase): TelemetrySettings =>
  readSetting(database, 'telemetry', settingsShape);

export function saveTelemetrySettings(database: AppDatabase, change: Partial<TelemetrySettings>): void {
  writeSetting(database, 'telemetry', { ...loadTelemetrySettings(database), ...change });
}
