import * as v from 'valibot';
import type { AppDatabase } from './database/database.ts';
import { explainStorageError } from './database/storage-errors.ts';
import { AppError, errorText } from './errors.ts';
import { openObject, orNull, orUndefined } from './json.ts';
import { hasBusinessProfile, readMetaList, readSetting, writeSetting } from './settings.ts';
import { isRecent, nowIso } from './time.ts';

export const mostRowsAtOnce = 500;

/** What the device remembers of its syncing between runs. */
const syncShape = openObject({
  /** Only a stored true counts as on. */
  enabled: v.fallback(v.boolean(), false),
  /** The server's id of the store that these data are shared in. Unlike the device's own, it stays in backups. */
  storeId: orNull(v.string()),
  /** The server's id of this device. */
  deviceId: orNull(v.string()),
  /** The device's part of document numbers, such as "H2". */
  deviceCode: orNull(v.string()),
  deviceName: orNull(v.string()),
  role: v.fallback(v.string(), 'POS'),
  locationId: orNull(v.string()),
  /** Up to where the server's changes have been pulled. */
  cursor: v.fallback(v.number(), 0),
  /** The server's mark of this device's own changes. */
  ownMark: orNull(v.number()),
  /** How far the server's log reached when it last told this device; null until that one has heard everything once. */
  heardUpTo: orNull(v.number()),
  /** The same when it first did: from there on the device remembers what it exchanges. */
  firstHeardUpTo: orNull(v.number()),
  /** Whether the server lets the shop in also without this device; null until it has said so. */
  hasWayBack: orNull(v.boolean()),
  /** When the server had lost something, and so has to hear again what it is told besides rows. */
  lostThereAt: orNull(v.string()),
  lastPushAt: orNull(v.string()),
  lastPullAt: orNull(v.string()),
  lastError: orNull(v.object({ code: v.string(), message: v.string(), at: v.string() })),
  /** Pulled rows that the database refused in the last run. */
  lastSkipped: v.fallback(v.number(), 0),
  /** How many rows may go out in one request: fewer on a weak line. */
  rowsAtOnce: v.fallback(v.number(), mostRowsAtOnce),
  /** Sent rows that the server could not take, such as "items:TOO_LARGE". */
  lastIgnored: orUndefined(v.array(v.string())),
  /** True once somebody has said for which outlet the device works. */
  branchChosen: v.fallback(v.boolean(), false),
  /** The device came to a store that others had begun. */
  joined: orUndefined(v.boolean()),
  /** The server has heard that sync was turned off. */
  isOffTold: v.fallback(v.boolean(), false),
});

export type SyncSettings = v.InferOutput<typeof syncShape>;

export const loadSyncSettings = (database: AppDatabase): SyncSettings => readSetting(database, 'sync', syncShape);

export function updateSyncSettings(database: AppDatabase, patch: Partial<SyncSettings>): SyncSettings {
  const settings = { ...loadSyncSettings(database), ...patch };
  writeSetting(database, 'sync', settings);
  return settings;
}

type SyncProgress = Pick<
  SyncSettings,
  | 'cursor'
  | 'ownMark'
  | 'heardUpTo'
  | 'firstHeardUpTo'
  | 'hasWayBack'
  | 'lastPushAt'
  | 'lastPullAt'
  | 'lastError'
  | 'lastSkipped'
  | 'lastIgnored'
  | 'rowsAtOnce'
>;

/**
 * How far a run has come and how it went. One comes every half minute: screens read again only when the device has lost
 * the server, or found it again, or when that one knows another way into the store, or none any more.
 */
export function noteSyncProgress(database: AppDatabase, progress: Partial<SyncProgress>): void {
  const known = loadSyncSettings(database);
  const { lastError, hasWayBack } = { ...known, ...progress };
  if ((lastError === null) !== (known.lastError === null) || hasWayBack !== known.hasWayBack) database.noteChange();
  database.executeQuietly(
    "UPDATE settings SET value_json = json_patch(value_json, ?), updated_at = ? WHERE key = 'sync'",
    [JSON.stringify(progress), nowIso()],
  );
}

/** Whether other devices may have the same data; those from before `storeId` was kept tell it by their times. */
export const wasShared = ({ storeId, lastPushAt, lastPullAt }: SyncSettings): boolean =>
  (storeId ?? lastPushAt ?? lastPullAt) !== null;

export const syncEnabled = ({ enabled }: SyncSettings): boolean => enabled;

/** Whether the device has heard within the hour what others do. */
export const hasHeardLately = ({ lastPullAt }: SyncSettings): boolean => isRecent(lastPullAt, 60 * 60_000);

/** The code that keeps this device's document numbers apart from those of other devices. */
export function syncDeviceCode(database: AppDatabase): string | null {
  const settings = loadSyncSettings(database);
  return (syncEnabled(settings) && settings.deviceCode) || null;
}

export function syncErrorRecord(failure: unknown): SyncSettings['lastError'] {
  const error = explainStorageError(failure);
  const code = error instanceof AppError ? error.code : 'SYNC_ERROR';
  return { code, message: errorText(error), at: nowIso() };
}

/** The change triggers read the first two, and `sent_at`: the latest time that this device has sent. */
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

/**
 * Writes what no other device needs to hear of: the change triggers rest. It belongs into a transaction, so that they
 * don't rest for ever when it fails.
 */
export function writeSilently<Result>(database: AppDatabase, write: () => Result): Result {
  const before = readSyncFlag(database, 'applying');
  setSyncFlag(database, 'applying', '1');
  const result = write();
  setSyncFlag(database, 'applying', before === '1' ? '1' : '0');
  return result;
}

/** True while the device downloads the store that it joins. */
export const isJoining = (database: AppDatabase): boolean => readSyncFlag(database, 'joining') === '1';

/** Whether the device has a store to work with: one that it has only half downloaded is none yet. */
export const hasStore = (database: AppDatabase): boolean => hasBusinessProfile(database) && !isJoining(database);

/** The tables that the next sync run pulls again from the start. */
export const repullTables = (database: AppDatabase): string[] => readMetaList(database, 'repull_tables');

export function clearRepull(database: AppDatabase): void {
  database.execute("DELETE FROM mobile_meta WHERE key IN ('repull_tables', 'repull_cursor')");
}
