import type { AppDatabase } from './database/database.ts';
import { AppError, fail } from './errors.ts';
import { readJson, readStoredJson, type Shape } from './json.ts';
import type { RequestContext } from './request-context.ts';
import type { Row } from './schema/contract.ts';
import type { SharedOrDeviceSettingKey } from './schema/store.ts';
import { nowIso } from './time.ts';

/**
 * Reads a value of the store's settings in the shape that the caller needs. One that is missing or can't be read counts
 * as an empty object, so each part of the shape has its fallback.
 */
export function readSetting<Value>(database: AppDatabase, key: SharedOrDeviceSettingKey, shape: Shape<Value>): Value {
  const row = database.selectOne<{ value_json: string }>('SELECT value_json FROM settings WHERE key = ?', [key]);
  const stored = row && readStoredJson(database, `settings ${key}`, row.value_json, shape);
  return stored ?? readJson('{}', shape) ?? fail(new TypeError(`setting ${key} has no fallback`));
}

export const hasSetting = (database: AppDatabase, key: SharedOrDeviceSettingKey): boolean =>
  database.selectOne('SELECT 1 FROM settings WHERE key = ?', [key]) !== null;

export function writeSetting(
  database: AppDatabase,
  key: SharedOrDeviceSettingKey,
  value: unknown,
  updatedAt = nowIso(),
): void {
  database.execute(
    'INSERT INTO settings(key, value_json, updated_at) VALUES(?, ?, ?) ON CONFLICT(key) DO UPDATE SET value_json = excluded.value_json, updated_at = excluded.updated_at',
    [key, JSON.stringify(value), updatedAt],
  );
}

/** Reads a text that belongs to this device alone. Asked for too rarely to take a place among prepared statements. */
export const readMeta = (database: AppDatabase, key: string): string | null =>
  database.selectOne<{ value: string }>('SELECT value FROM mobile_meta WHERE key = ?', [key], false)?.value ?? null;

/** A text of this device that is a list, such as "sales,payments". */
export const readMetaList = (database: AppDatabase, key: string): string[] =>
  (readMeta(database, key) ?? '').split(',').filter((entry) => entry !== '');

export function writeMeta(database: AppDatabase, key: string, value: string): void {
  database.execute(
    'INSERT INTO mobile_meta(key, value) VALUES(?, ?) ON CONFLICT(key) DO UPDATE SET value = excluded.value',
    [key, value],
    false,
  );
}

export const deleteMeta = (database: AppDatabase, key: string): void =>
  database.execute('DELETE FROM mobile_meta WHERE key = ?', [key], false);

/** True once the store has been set up on this device. */
export function hasBusinessProfile(database: AppDatabase): boolean {
  return database.selectOne('SELECT id FROM business_profile LIMIT 1') !== null;
}

/** The store's tax, rounding and stock policy; whoever needs them can't work before the store is set up. */
export function requireBusinessProfile({ database }: RequestContext): Row<'business_profile'> {
  const profile = database.selectOne<Row<'business_profile'>>(
    'SELECT * FROM business_profile ORDER BY created_at LIMIT 1',
    [],
    true,
  );
  if (!profile) throw new AppError('SETUP_REQUIRED', 'Profil usaha belum diatur');
  return profile;
}

/** Whether goods may leave the stock of which the books know too few. */
export const maySellBelowZero = (context: RequestContext): boolean =>
  requireBusinessProfile(context).allow_negative_stock === 1;

/** Module switches: a module that was never switched counts as on. */
export function isModuleOn(database: AppDatabase, module: string): boolean {
  const row = database.selectOne<{ enabled: number }>('SELECT enabled FROM module_flags WHERE key = ?', [module]);
  return row === null || row.enabled === 1;
}
