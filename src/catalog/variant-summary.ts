import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isModuleOn } from '../core/settings.ts';
import { isUndividedSql } from '../inventory/whole-units.ts';
import { isStockedGood } from './product-records.ts';
import { fullVariantName } from './variant-rows.ts';

/** What a document says of a variant. */
interface VariantSummary {
  itemId: string;
  itemType: string;
  /** "Oli mesin - 1 L" */
  label: string;
  /** The base unit's. */
  unitCode: string | null;
  /** There are no parts of one. */
  isUndivided: boolean;
  trackLot: boolean;
  trackSerial: boolean;
}

/** Old documents name deleted variants too. */
export function loadVariantSummary(database: AppDatabase, variantId: string): VariantSummary | null {
  const row = database.selectOne<
    Pick<Row<'items'>, 'name' | 'item_type' | 'track_lot' | 'track_serial'> & {
      item_id: string;
      variant_name: string;
      unit_code: string | null;
      isUndivided: boolean;
    }
  >(
    `SELECT i.id AS item_id, i.name, v.name AS variant_name, i.item_type, i.track_lot, i.track_serial, u.code AS unit_code,
       ${isUndividedSql} AS isUndivided
     FROM item_variants v JOIN items i ON i.id = v.item_id LEFT JOIN units u ON u.id = i.unit_id WHERE v.id = ?`,
    [variantId],
  );
  if (!row) return null;
  const isStocked = isStockedGood(row.item_type);
  return {
    itemId: row.item_id,
    itemType: row.item_type,
    label: fullVariantName(row.name, row.variant_name),
    unitCode: row.unit_code,
    isUndivided: row.isUndivided,
    trackLot: isStocked && row.track_lot === 1,
    trackSerial: isStocked && row.track_serial === 1,
  };
}

export const lotTrackingAvailable = ({ database }: RequestContext): boolean =>
  hasTable(database, 'stock_lots') && isModuleOn(database, 'inventory_advanced');
