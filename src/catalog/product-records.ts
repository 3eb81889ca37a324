import type { AppDatabase } from '../core/database/database.ts';
import type { Row } from '../core/schema/contract.ts';

/** Goods with stock, packages made of such goods, work, and goods whose stock nobody counts. */
export const itemTypes = ['STOCKED_GOOD', 'COMPOSITE', 'SERVICE', 'NON_STOCKED'] as const;
export type ItemType = (typeof itemTypes)[number];

export const isStockedGood = (itemType: string): boolean => itemType === 'STOCKED_GOOD';

/** For queries that call `items` "i" and `item_variants` "v". What is archived still counts. */
export const liveVariant = 'i.deleted_at IS NULL AND v.deleted_at IS NULL';

/** Puts an item's default variant first. */
export const defaultVariantFirst = 'v.is_default DESC, v.created_at, v.rowid';

export const findItem = (database: AppDatabase, itemId: string): Row<'items'> | null =>
  database.selectOne('SELECT * FROM items WHERE id = ? AND deleted_at IS NULL', [itemId]);

export const findDefaultVariant = (database: AppDatabase, itemId: string): Row<'item_variants'> | null =>
  database.selectOne(
    `SELECT v.* FROM item_variants v WHERE v.item_id = ? AND v.deleted_at IS NULL ORDER BY ${defaultVariantFirst} LIMIT 1`,
    [itemId],
  );

/** The default one first, without those that were taken out of sale. */
export const offeredVariants = (database: AppDatabase, itemId: string): Row<'item_variants'>[] =>
  database.selectAll(
    `SELECT * FROM item_variants v WHERE item_id = ? AND deleted_at IS NULL AND archived = 0 ORDER BY ${defaultVariantFirst}`,
    [itemId],
  );

export const findUnit = (database: AppDatabase, unitId: string): Row<'units'> | null =>
  database.selectOne('SELECT * FROM units WHERE id = ? AND deleted_at IS NULL', [unitId]);

/** Who has counted what the books said has moved nothing. Each outlet has an opening stock of its own. */
export const hasStockHistory = (database: AppDatabase, variantId: string, locationId: string | null = null): boolean =>
  database.selectOne(
    'SELECT 1 FROM stock_movements WHERE variant_id = ?1 AND location_id = coalesce(?2, location_id) AND qty_milli <> 0 LIMIT 1',
    [variantId, locationId],
  ) !== null;

/** Whether its cost follows from its stock. Until more than the opening stock has moved, it is what somebody has typed. */
export const costFollowsStock = (
  database: AppDatabase,
  { id, cost_price }: Pick<Row<'item_variants'>, 'id' | 'cost_price'>,
): boolean =>
  cost_price !== 0 &&
  database.selectOne(
    "SELECT 1 FROM stock_movements WHERE variant_id = ? AND qty_milli <> 0 AND ref_type IS NOT 'item' LIMIT 1",
    [id],
  ) !== null;
