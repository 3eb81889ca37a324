import * as v from 'valibot';
import type { AppDatabase } from './database/database.ts';
import { AppError, fail } from './errors.ts';
import { orNull } from './json.ts';
import { readSetting } from './settings.ts';
import { loadSyncSettings, syncEnabled } from './sync-settings.ts';

/** The outlet that somebody manages from this device for a while; it goes before the device's own. */
const managedOutlets = new WeakMap<AppDatabase, string>();

export function manageOutlet(database: AppDatabase, locationId: string): void {
  managedOutlets.set(database, locationId);
  database.noteChange();
}

export function clearManagedOutlet(database: AppDatabase): void {
  if (managedOutlets.delete(database)) database.noteChange();
}

const deviceLocation = v.object({ locationId: orNull(v.string()) });

/**
 * The outlet that this device is tied to, if any. A tied outlet counts even when it was closed since, and a device that
 * has stopped syncing still stands where it stood.
 */
export function deviceLocationId(database: AppDatabase): string | null {
  const sync = loadSyncSettings(database);
  const own =
    syncEnabled(sync) || sync.branchChosen ? null : readSetting(database, 'device.location', deviceLocation).locationId;
  const tied = own || sync.locationId;
  if (!tied) return null;
  return database.selectOne<{ id: string }>('SELECT id FROM locations WHERE id = ?', [tied])?.id ?? null;
}

/** The outlet to work in: sales, shifts, stock and numbers carry it. */
export const currentLocationId = (database: AppDatabase): string =>
  currentLocationIdOrNull(database) ?? fail(new AppError('SETUP_REQUIRED', 'Lokasi toko belum diatur'));

/** For callers that can work before any outlet exists. */
export const currentLocationIdOrNull = (database: AppDatabase): string | null =>
  liveManagedOutlet(database) ?? deviceOutletIdOrNull(database);

/** The outlet in which this device stands, whichever is managed from it. */
export const deviceOutletIdOrNull = (database: AppDatabase): string | null =>
  deviceLocationId(database) ?? mainLocationId(database);

function liveManagedOutlet(database: AppDatabase): string | null {
  const managed = managedOutlets.get(database);
  if (managed === undefined) return null;
  const row = database.selectOne<{ id: string }>(
    'SELECT id FROM locations WHERE id = ? AND deleted_at IS NULL AND active = 1 AND archived_at IS NULL',
    [managed],
  );
  return row?.id ?? null;
}

/** The default outlet, or else the oldest. */
function mainLocationId(database: AppDatabase): string | null {
  // Asked by nearly every operation, so the statement stays prepared.
  const row = database.selectOne<{ id: string }>(
    'SELECT id FROM locations WHERE deleted_at IS NULL ORDER BY is_default DESC, created_at LIMIT 1',
    [],
    true,
  );
  return row?.id ?? null;
}
