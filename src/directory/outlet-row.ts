/*
 * Reads one outlet by its id, passing over deleted ones; a missing outlet is null for one caller
 * and an error for the other.
 */
import type { AppDatabase } from '../core/database/database.ts';
import { fail, notFoundError } from '../core/errors.ts';
import type { Row } from '../core/schema/contract.ts';

export const findOutletRow = (database: AppDatabase, locationId: string): Row<'locations'> | null =>
  database.selectOne('SELECT * FROM locations WHERE id = ? AND deleted_at IS NULL', [locationId]);

export const requireOutletRow = (database: AppDatabase, locationId: string): Row<'locations'> =>
  findOutletRow(database, locationId) ?? fail(notFoundError('Outlet'));
