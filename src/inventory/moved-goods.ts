import type { AppDatabase } from '../core/database/database.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import { fullVariantNameSql } from './variant-names.ts';
import { isUndividedSql } from './whole-units.ts';

/** What the way from one outlet to another asks of a variant. */
export interface MovedGoods {
  name: string;
  /** The base unit's. */
  unitCode: string | null;
  isUndivided: boolean;
  isStocked: boolean;
  /** By lot or by serial number. */
  isTracked: boolean;
  isDeleted: boolean;
}

/** Finds deleted goods too: what is on its way has to arrive. */
export const findMovedGoods = (database: AppDatabase, variantId: string): MovedGoods =>
  database.selectOne<MovedGoods>(
    `SELECT ${fullVariantNameSql} AS name, u.code AS unitCode, ${isUndividedSql} AS isUndivided,
       i.item_type = 'STOCKED_GOOD' AS isStocked, i.track_lot = 1 OR i.track_serial = 1 AS isTracked,
       v.deleted_at IS NOT NULL AS isDeleted
     FROM item_variants v JOIN items i ON i.id = v.item_id LEFT JOIN units u ON u.id = i.unit_id WHERE v.id = ?`,
    [variantId],
  ) ?? fail(notFoundError('Barang'));

/** For goods that are still to set out. */
export function requireMovable({ name, isTracked, isDeleted }: MovedGoods): void {
  if (isDeleted) throw notFoundError('Barang');
  if (isTracked) throw invalidError(`"${name}" dilacak per lot / nomor seri — transfer dari desktop`);
}
