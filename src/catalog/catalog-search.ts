import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import { validationError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { typeRank } from './catalog-indexes.ts';
import { defaultVariantFirst, isStockedGood } from './product-records.ts';
import {
  costColumn,
  matchingText,
  orUnitBarcode,
  selectVariants,
  type VariantCondition,
  type VariantSource,
  variantColumns,
} from './variant-query.ts';
import { type CatalogVariantRow, variantLabelOfRow } from './variant-rows.ts';
import { loadUnitsOfVariants, type VariantUnitEntry } from './variant-units.ts';

export interface CatalogSearch {
  query?: string;
  includeServices?: boolean;
  includeArchived?: boolean;
  /** How many rows are wanted; all of them by default, which takes its time in a large store. */
  limit?: number;
}

/** What can be sold or picked: goods before packages before services, favourites first. */
export function searchCatalogVariants(context: RequestContext, search: CatalogSearch = {}): CatalogVariantRow[] {
  const { query = '' } = search;
  const sources = orUnitBarcode(matchingText(context.database, query), query);
  return selectCatalogRows(context, sources, catalogConditions(search), search.limit);
}

export function catalogConditions({
  includeServices = false,
  includeArchived = false,
}: Pick<CatalogSearch, 'includeServices' | 'includeArchived'> = {}): VariantCondition[] {
  const types: VariantCondition = [
    `i.item_type IN ('STOCKED_GOOD', 'COMPOSITE'${includeServices ? ", 'SERVICE'" : ''})`,
  ];
  return includeArchived ? [types] : [types, ['i.archived = 0']];
}

/** A variant by its code, with the other unit if the code was that unit's. */
export interface FoundCode {
  row: CatalogVariantRow;
  unit: VariantUnitEntry | null;
}

/** Finds what was scanned, or typed in full. A variant's own code goes before that of a selling unit. */
export function findVariantByCode(context: RequestContext, code: string): FoundCode | null {
  const wanted = code.trim();
  if (wanted === '') return null;
  const conditions = catalogConditions({ includeServices: true });
  const own: VariantCondition = [
    'v.rowid IN (SELECT rowid FROM item_variants WHERE barcode = ? UNION ALL SELECT rowid FROM item_variants WHERE sku = ? COLLATE NOCASE)',
    wanted,
    wanted,
  ];
  const [row] = selectCatalogRows(context, [{ through: 'variants', condition: own }], conditions, 1);
  return row ? { row, unit: null } : findByUnitBarcode(context, wanted, 'forSale', conditions);
}

/** Finds goods as they are delivered: also by the code of a unit in which they are bought and never sold. */
export function lookupPurchaseBarcode(context: RequestContext, code: string): FoundCode | null {
  const found = findVariantByCode(context, code);
  if (!found) return findByUnitBarcode(context, code.trim(), 'forPurchase', [["i.item_type = 'STOCKED_GOOD'"]]);
  const { row, unit } = found;
  if (!isStockedGood(row.itemType)) {
    throw validationError(`${variantLabelOfRow(row)} bukan barang berstok (jasa/paket), tidak dicatat di barang masuk`);
  }
  return { row, unit: unit?.forPurchase ? unit : null };
}

function findByUnitBarcode(
  context: RequestContext,
  barcode: string,
  use: 'forSale' | 'forPurchase',
  conditions: readonly VariantCondition[],
): FoundCode | null {
  const column = use === 'forSale' ? 'for_sale' : 'for_purchase';
  const owners = `SELECT variant_id FROM variant_units WHERE barcode = ? AND ${column} = 1 AND deleted_at IS NULL`;
  const condition: VariantCondition = [`v.id IN (${owners})`, barcode];
  const [row] = selectCatalogRows(context, [{ through: 'variants', condition }], conditions, 1);
  const unit = row?.units.find((other) => other[use] && other.barcode === barcode);
  return row && unit ? { row, unit } : null;
}

const catalogOrder = `i.archived, ${typeRank('i.item_type')}, i.favorite DESC, i.name COLLATE NOCASE, i.id,
  ${defaultVariantFirst}`;

/** Rows of the catalogue under the caller's own conditions. */
export function selectCatalogRows(
  context: RequestContext,
  sources: readonly VariantSource[],
  conditions: readonly VariantCondition[],
  limit = -1,
): CatalogVariantRow[] {
  const { database } = context;
  const rows = selectVariants<Omit<CatalogVariantRow, 'units'>>(context, {
    columns: `${variantColumns}, i.name,
      coalesce(u.fractional, 0) AS isFractional, l.on_hand_milli AS onHandMilli,
      ${costColumn(context, 'v.cost_price')} AS costPrice`,
    sources,
    conditions: [...conditions, ...exceptPrepaidPackages(database)],
    order: catalogOrder,
    limit,
  });
  const packages = rows.filter((row) => row.itemType === 'COMPOSITE');
  const buildable = packageBuildableStock(database, idsOf(packages));
  const units = loadUnitsOfVariants(database, idsOf(rows));
  return rows.map((row) => ({
    ...row,
    onHandMilli: row.itemType === 'COMPOSITE' ? (buildable.get(row.variantId) ?? 0) : row.onHandMilli,
    units: row.itemType === 'SERVICE' ? [] : (units.get(row.variantId) ?? []),
  }));
}

const idsOf = (rows: readonly { variantId: string }[]): string[] => rows.map((row) => row.variantId);

/** Prepaid packages have a sale of their own. Only some builds know them. */
const exceptPrepaidPackages = (database: AppDatabase): VariantCondition[] =>
  hasTable(database, 'laundry_packages')
    ? [['v.id NOT IN (SELECT sale_variant_id FROM laundry_packages WHERE sale_variant_id IS NOT NULL)']]
    : [];

/** How many whole packages the stock of their parts suffices for, in thousandths like any stock. */
function packageBuildableStock(database: AppDatabase, packageVariantIds: readonly string[]): Map<string, number> {
  const rows = database.selectAll<{ id: string; buildable: number }>(
    `SELECT c.parent_variant_id AS id, max(min(coalesce(l.on_hand_milli, 0) / c.qty_milli), 0) * 1000 AS buildable
     FROM item_components c
       LEFT JOIN stock_levels l ON l.variant_id = c.component_variant_id AND l.location_id = ?
     WHERE c.parent_variant_id IN (SELECT value FROM json_each(?)) AND c.deleted_at IS NULL
     GROUP BY c.parent_variant_id`,
    [currentLocationId(database), JSON.stringify(packageVariantIds)],
  );
  return new Map(rows.map((row) => [row.id, row.buildable]));
}
