import type { AppDatabase } from '../core/database/database.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import type { Row } from '../core/schema/contract.ts';

/** An outlet or a warehouse with all that is known of it, unless it was deleted. */
export const findOutletRow = (database: AppDatabase, locationId: string): Row<'locations'> | null =>
  database.selectOne('SELECT * FROM locations WHERE id = ? AND deleted_at IS NULL', [locationId]);

export const requireOutletRow = (database: AppDatabase, locationId: string, what = 'Lokasi'): Row<'locations'> =>
  findOutletRow(database, locationId) ?? fail(notFoundError(what));

/** For whatever can't be done at a closed outlet. */
export function requireActiveLocation(database: AppDatabase, locationId: string): Row<'locations'> {
  const outlet = requireOutletRow(database, locationId);
  if (outlet.active !== 1) throw invalidError(`Lokasi "${outlet.name}" tidak aktif`);
  return outlet;
}
