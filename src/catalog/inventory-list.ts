import { hasPermission } from '../core/access.ts';
import { costsRight } from '../core/config/roles.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { ownOutletName } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { arrivalRights, hasOpenTransfers, transferDestinations } from '../inventory/transfer-records.ts';
import { selectCatalogRows } from './catalog-search.ts';
import { isLow, type StockTotals, sold, stocked, stockTotals } from './stock-totals.ts';
import {
  costColumn,
  matchingText,
  orUnitBarcode,
  selectVariants,
  type VariantCondition,
  type VariantSource,
  variantColumns,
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
  /** For those who may bring them back, hidden goods follow the others. */
  goods: InventoryVariantRow[];
  /** They stand below the goods, so there are none before the limit reaches beyond the last of those. */
  packages: CatalogVariantRow[];
  summary: InventorySummary;
  mayAddProduct: boolean;
  canTransferStock: boolean;
  /** Whose stock it is; null where the store has one outlet. */
  outletName: string | null;
}

export function loadInventoryList(context: RequestContext, wanted: InventorySearch): InventoryList {
  const { search, lowStockOnly, limit } = wanted;
  const sources = matchingText(context.database, search);
  const mayAddProduct = hasPermission(context, 'catalog.manage');
  const goods = selectInventoryRows(context, sources, lowStockOnly ? isLow : sold, limit);
  const packages: CatalogVariantRow[] = [];
  if (!lowStockOnly) {
    if (mayAddProduct) goods.push(...selectInventoryRows(context, sources, hidden, limit - goods.length));
    if (hasPermission(context, 'catalog.view')) {
      const composite: VariantCondition = ["i.item_type = 'COMPOSITE'"];
      packages.push(...selectCatalogRows(context, orUnitBarcode(sources, search), [composite], limit - goods.length));
    }
  }
  return {
    wanted,
    goods,
    packages,
    summary: summarizeInventory(context),
    mayAddProduct,
    canTransferStock: arrivalRights.some((right) => hasPermission(context, right)) && hasTransfers(context.database),
    outletName: ownOutletName(context.database),
  };
}

const hasTransfers = (database: AppDatabase): boolean =>
  transferDestinations(database).length > 0 || hasOpenTransfers(database);

const hidden = 'i.archived = 1';

/** Stocked goods with their stock at the current outlet. */
export const selectInventoryRows = (
  context: RequestContext,
  sources: readonly VariantSource[],
  condition: string,
  limit: number,
): InventoryVariantRow[] =>
  selectVariants(context, {
    columns: `${variantColumns}, i.name AS itemName, coalesce(l.on_hand_milli, 0) AS onHandMilli, ${isLow} AS isLow,
      ${costColumn(context, 'coalesce(l.avg_cost, v.cost_price)')} AS avgCost`,
    sources,
    conditions: [[stocked], [condition]],
    order: 'i.name, v.name, v.rowid',
    limit,
  });

/** The stock value is null for those who may not see what goods cost. */
export type InventorySummary = Omit<StockTotals, 'stockValue'> & { stockValue: number | null };

function summarizeInventory(context: RequestContext): InventorySummary {
  const totals = stockTotals(context.database);
  return hasPermission(context, costsRight) ? totals : { ...totals, stockValue: null };
}
