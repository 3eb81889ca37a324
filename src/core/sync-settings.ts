import type { AppDatabase } from './database/database.ts';
import { AppError, errorText } from './errors.ts';
import { readMetaList, readSetting, writeSetting } from './settings.ts';
import { nowIso } from './time.ts';

interface SyncErrorRecord {
  code: string;
  message: string;
  at: string;
}

/** What the device remembers of its syncing between runs. */
interface SyncSettings {
  enabled: boolean;
  /** The server's id of this device. */
  deviceId: string | null;
  /** The device's part of document numbers, such as "H2". */
  deviceCode: string | null;
  deviceName: string | null;
  role: string;
  locationId: string | null;
  /** Up to where the server's changes have been pulled. */
  cursor: number;
  /** The server's mark of this device's own changes. */
  ownMark: number | null;
  lastPushAt: string | null;
  lastPullAt: string | null;
  lastError: SyncErrorRecord | null;
  /** Pulled rows that the database refused in the last run. */
  lastSkipped: number;
  lastIgnored?: string[];
  /** True once somebody has said for which outlet the device works. */
  branchChosen?: boolean;
}

const unsynced: SyncSettings = {
  enabled: false,
  deviceId: null,
  deviceCode: null,
  deviceName: null,
  role: 'POS',
  locationId: null,
  cursor: 0,
  ownMark: null,
  lastPushAt: null,
  lastPullAt: null,
  lastError: null,
  lastSkipped: 0,
};

export function loadSyncSettings(database: AppDatabase): SyncSettings {
  return { ...unsynced, ...readSetting<Partial<SyncSettings>>(database, 'sync') };
}

export function updateSyncSettings(database: AppDatabase, patch: Partial<SyncSettings>): SyncSettings {
  const settings = { ...loadSyncSettings(database), ...patch };
  writeSetting(database, 'sync', settings);
  return settings;
}

/** Only a stored true counts as on. */
export const syncEnabled = (settings: SyncSettings): boolean => settings.enabled === true;

/** The code that keeps this device's document numbers apart from those of other devices. */
export function syncDeviceCode(database: AppDatabase): string | null {
  const settings = loadSyncSettings(database);
  return (syncEnabled(settings) && settings.deviceCode) || null;
}

export function syncErrorRecord(error: unknown): SyncErrorRecord {
  const code = error instanceof AppError ? error.code : 'SYNC_ERROR';
  return { code, message: errorText(error), at: nowIso() };
}

/** The change triggers read the first two. */
type SyncFlag = 'enabled' | 'applying' | 'joining';

export function readSyncFlag(database: AppDatabase, flag: SyncFlag): string | null {
  return database.selectOne<{ value: string }>('SELECT value FROM sync_flags WHERE key = ?', [flag])?.value ?? null;
}

export function setSyncFlag(database: AppDatabase, flag: SyncFlag, value: '0' | '1'): void {
  database.execute(
    'INSERT INTO sync_flags(key, value) VALUES(?, ?) ON CONFLICT(key) DO UPDATE SET value = excluded.value',
    [flag, value],
  );
}

/** True while the device downloads the store that it joins. */
export const isJoining = (database: AppDatabase): boolean => readSyncFlag(database, 'joining') === '1';

/** The tables that the next sync run pulls again from the start. */
export const repullTables = (database: AppDatabase): string[] => readMetaList(database, 'repull_tables');

export function clearRepull(database: AppDatabase): void {
  database.execute("DELETE FROM mobile_meta WHERE key IN ('repull_tables', 'repull_cursor')");
}
