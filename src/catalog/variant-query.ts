import { hasPermission } from '../core/access.ts';
import type { SqlValue } from '../core/database/database.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { liveVariant } from './product-records.ts';

/** A piece of SQL that must hold, and its values. It calls the item "i", the variant "v" and its stock here "l". */
export type VariantCondition = [sql: string, ...values: SqlValue[]];

/** A variant that is neither deleted nor archived. */
export const currentVariant = `${liveVariant} AND v.archived = 0`;

interface VariantSelection {
  columns: string;
  conditions: readonly VariantCondition[];
  order: string;
  /** -1 for all. */
  limit: number;
}

/**
 * Lists current variants. The inner query finds and sorts them with as few tables as it can; what the list shows
 * besides is looked up for the chosen ones alone.
 */
export function selectVariants<Result extends object>(
  { database }: RequestContext,
  { columns, conditions, order, limit }: VariantSelection,
): Result[] {
  const locationId = currentLocationId(database);
  const where = [currentVariant, ...conditions.map(([sql]) => sql)].join(' AND ');
  const values = conditions.flatMap(([, ...rest]) => rest);
  return database.selectAll(
    `SELECT ${columns}
     FROM item_variants v JOIN items i ON i.id = v.item_id
       LEFT JOIN units u ON u.id = i.unit_id
       LEFT JOIN categories c ON c.id = i.category_id
       LEFT JOIN stock_levels l ON l.variant_id = v.id AND l.location_id = ?
     WHERE v.rowid IN (
       SELECT v.rowid FROM item_variants v JOIN items i ON i.id = v.item_id
         LEFT JOIN stock_levels l ON l.variant_id = v.id AND l.location_id = ?
       WHERE ${where} ORDER BY ${order} LIMIT ?)
     ORDER BY ${order}`,
    [locationId, locationId, ...values, limit],
  );
}

/**
 * The variants whose item, name or SKU contains the text, or whose barcode it is; an empty text asks for nothing.
 * Each table is searched by itself: to join all variants with their items first would take longer.
 */
export function matchingText(typed: string, { unitBarcodes = false } = {}): VariantCondition[] {
  const text = typed.trim();
  if (text === '') return [];
  const sources = [
    'SELECT x.rowid FROM items y CROSS JOIN item_variants x ON x.item_id = y.id WHERE y.name LIKE ?',
    'SELECT rowid FROM item_variants WHERE name LIKE ? OR sku LIKE ? OR barcode = ?',
  ];
  const values = [`%${text}%`, `%${text}%`, `%${text}%`, text];
  if (unitBarcodes) {
    sources.push(
      'SELECT x.rowid FROM variant_units y JOIN item_variants x ON x.id = y.variant_id WHERE y.barcode = ? AND y.deleted_at IS NULL',
    );
    values.push(text);
  }
  return [[`v.rowid IN (${sources.join(' UNION ALL ')})`, ...values]];
}

/** What goods cost is for those who deal with purchases; for others the column is empty. */
export const costColumn = (context: RequestContext, sql: string): string =>
  hasPermission(context, 'purchasing.view') ? sql : 'NULL';
