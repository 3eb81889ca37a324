import { hasPermission } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { currentLocationId } from '../core/location.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { selectCatalogRows } from './catalog-search.ts';
import {
  costColumn,
  currentVariant,
  matchingText,
  selectVariants,
  type VariantCondition,
  type VariantSource,
} from './variant-query.ts';
import type { CatalogVariantRow, InventoryVariantRow } from './variant-rows.ts';

export interface InventorySearch {
  search: string;
  lowStockOnly: boolean;
  /** How many rows the screen wants by now. */
  limit: number;
}

/** Everything that the list of goods and stock shows. */
export interface InventoryList {
  /** What this answers. While somebody types, the screen is already waiting for the next answer. */
  wanted: InventorySearch;
  goods: InventoryVariantRow[];
  /** They stand below the goods, so there are none before the limit reaches beyond the last of those. */
  packages: CatalogVariantRow[];
  summary: InventorySummary;
  mayAddProduct: boolean;
  canTransferStock: boolean;
}

export function loadInventoryList(context: RequestContext, wanted: InventorySearch): InventoryList {
  const { search, lowStockOnly, limit } = wanted;
  const goods = listInventoryVariants(context, wanted);
  const showsPackages = !lowStockOnly && hasPermission(context, 'catalog.view');
  return {
    wanted,
    goods,
    packages: showsPackages ? findPackages(context, search, limit - goods.length) : [],
    summary: summarizeInventory(context),
    mayAddProduct: hasPermission(context, 'catalog.manage'),
    canTransferStock: hasMultipleStores(context.database) && hasPermission(context, 'branches.manage'),
  };
}

const findPackages = (context: RequestContext, search: string, limit: number): CatalogVariantRow[] =>
  selectCatalogRows(context, matchingText(search, { unitBarcodes: true }), [["i.item_type = 'COMPOSITE'"]], limit);

const stockedAndSold = "i.item_type = 'STOCKED_GOOD' AND i.archived = 0";
const isLow = '(i.min_stock_milli > 0 AND coalesce(l.on_hand_milli, 0) <= i.min_stock_milli)';

/** Stocked goods with their stock at the current outlet. */
function listInventoryVariants(
  context: RequestContext,
  { search, lowStockOnly, limit }: InventorySearch,
): InventoryVariantRow[] {
  return selectInventoryRows(context, matchingText(search), limit, lowStockOnly ? [[isLow]] : []);
}

export const selectInventoryRows = (
  context: RequestContext,
  sources: readonly VariantSource[],
  limit: number,
  conditions: readonly VariantCondition[] = [],
): InventoryVariantRow[] =>
  selectVariants(context, {
    columns: `v.id AS variant_id, i.id AS item_id, i.name AS item_name, v.name AS variant_name, v.is_default, v.sku,
      v.barcode, i.category_id, c.name AS category_name, u.code AS unit_code, u.fractional, i.min_stock_milli,
      v.sell_price, coalesce(l.on_hand_milli, 0) AS on_hand_milli, ${isLow} AS is_low,
      ${costColumn(context, 'coalesce(l.avg_cost, v.cost_price)')} AS avg_cost`,
    sources,
    conditions: [[stockedAndSold], ...conditions],
    order: 'i.name, v.name, v.rowid',
    limit,
  });

/** How all goods of the current outlet stand together. */
export interface InventorySummary {
  lowStockCount: number;
  negativeCount: number;
  /** Null for those who may not see what goods cost. */
  stockValue: number | null;
}

function summarizeInventory(context: RequestContext): InventorySummary {
  const totals = stockTotals(context.database);
  return hasPermission(context, 'purchasing.view') ? totals : { ...totals, stockValue: null };
}

type StockTotals = InventorySummary & { stockValue: number };

const lastTotals = new WeakMap<AppDatabase, { key: string; totals: StockTotals }>();

/** Reads all stock, so the totals are kept until something is written: they don't change while somebody types. */
function stockTotals(database: AppDatabase): StockTotals {
  const locationId = currentLocationId(database);
  const key = `${locationId} ${database.totalChangeCount()}`;
  const last = lastTotals.get(database);
  if (last?.key === key) return last.totals;
  const totals = database.selectOne<StockTotals>(
    `SELECT total(${isLow}) AS lowStockCount, total(l.on_hand_milli < 0) AS negativeCount,
       total(round(max(l.on_hand_milli, 0) * l.avg_cost / 1000.0)) AS stockValue
     FROM item_variants v JOIN items i ON i.id = v.item_id
       LEFT JOIN stock_levels l ON l.variant_id = v.id AND l.location_id = ?
     WHERE ${currentVariant} AND ${stockedAndSold}`,
    [locationId],
  ) as StockTotals;
  lastTotals.set(database, { key, totals });
  return totals;
}
