import { hasPermission } from '../core/access.ts';
import { costsRight } from '../core/config/roles.ts';
import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import { rowsWithText } from '../core/database/text-index.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { variantTexts } from './catalog-indexes.ts';
import { liveVariant } from './product-records.ts';
import { variantNameColumns } from './variant-rows.ts';

/** A piece of SQL that must hold, and its values. It calls the item "i", the variant "v" and its stock here "l". */
export type VariantCondition = readonly [sql: string, ...values: SqlValue[]];

/** A variant that is neither deleted nor archived. */
export const currentVariant = `${liveVariant} AND v.archived = 0`;

const joins = {
  /** In the order of the list, until the list is full. */
  items: 'items i CROSS JOIN item_variants v ON v.item_id = i.id',
  /** For what few variants have. */
  variants: 'item_variants v CROSS JOIN items i ON i.id = v.item_id',
};

/** Variants that meet a condition, and the way to them: SQLite can't know which one is short. */
export interface VariantSource {
  through: keyof typeof joins;
  condition: VariantCondition;
}

/**
 * The variants that have each typed word somewhere in their names or SKU, or whose barcode was typed; an empty text asks for
 * nothing.
 */
export function matchingText(database: AppDatabase, typed: string): VariantSource[] {
  const text = typed.trim();
  if (text === '') return [{ through: 'items', condition: ['1'] }];
  // SQLite takes no condition of a thousand words, such as a pasted chat, and no name has as many as these.
  const words = [...new Set(text.split(/\s+/))].slice(0, 50);
  const contains = words.map(() => '(i.name LIKE ? OR v.name LIKE ? OR v.sku LIKE ?)').join(' AND ');
  const parts = words.flatMap((word) => {
    // One or two letters stand in many a SKU by chance: there the whole text has to.
    const isTelling = Array.from(word).length > 2;
    return [word, word, isTelling ? word : text].map((part) => `%${part}%`);
  });
  const rows = rowsWithText(database, variantTexts, [words]);
  return [
    rows === null
      ? { through: 'items', condition: [contains, ...parts] }
      : {
          through: 'variants',
          condition: [`v.rowid IN (SELECT value FROM json_each(?)) AND ${contains}`, rows, ...parts],
        },
    { through: 'variants', condition: ['v.barcode = ?', text] },
  ];
}

/** The same, and the variants that have another unit with this barcode. */
export const orUnitBarcode = (sources: readonly VariantSource[], typed: string): VariantSource[] => [
  ...sources,
  {
    through: 'variants',
    condition: [
      'v.id IN (SELECT variant_id FROM variant_units WHERE barcode = ? AND deleted_at IS NULL)',
      typed.trim(),
    ],
  },
];

interface VariantSelection {
  columns: string;
  /** A variant needs to be in one of them. */
  sources: readonly VariantSource[];
  conditions: readonly VariantCondition[];
  order: string;
  /** -1 for all. */
  limit: number;
}

/**
 * Lists current variants. Each source gives its first ones, found with as few tables as possible; what the list shows
 * besides is looked up for these alone.
 */
export function selectVariants<Result extends object>(
  { database }: RequestContext,
  { columns, sources, conditions, order, limit }: VariantSelection,
): Result[] {
  const locationId = currentLocationId(database);
  const stockHere = 'LEFT JOIN stock_levels l ON l.variant_id = v.id AND l.location_id = ?';
  const first = sources.map(({ through, condition }) => {
    const { sql, values } = allOf([...conditions, condition]);
    return {
      sql: `SELECT * FROM (SELECT v.rowid FROM ${joins[through]} ${stockHere} WHERE ${sql} ORDER BY ${order} LIMIT ?)`,
      values: [locationId, ...values, limit],
    };
  });
  return database.selectAll(
    `SELECT ${columns}
     FROM item_variants v JOIN items i ON i.id = v.item_id
       LEFT JOIN units u ON u.id = i.unit_id
       LEFT JOIN categories c ON c.id = i.category_id
       ${stockHere}
     WHERE v.rowid IN (${first.map(({ sql }) => sql).join(' UNION ALL ')}) ORDER BY ${order} LIMIT ?`,
    [locationId, ...first.flatMap(({ values }) => values), limit],
  );
}

/** The categories to which such variants belong. */
export function selectCategories(
  database: AppDatabase,
  { sources, conditions }: Pick<VariantSelection, 'sources' | 'conditions'>,
): Pick<Row<'categories'>, 'id' | 'name'>[] {
  const belongs = sources.map(({ through, condition }) => {
    const { sql, values } = allOf([...conditions, condition]);
    // A category has its items at hand, and the first match is enough. All variants are looked through once.
    return through === 'items'
      ? { sql: `EXISTS (SELECT 1 FROM ${joins.items} WHERE i.category_id = c.id AND ${sql})`, values }
      : { sql: `c.id IN (SELECT i.category_id FROM ${joins.variants} WHERE ${sql})`, values };
  });
  return database.selectAll(
    `SELECT c.id, c.name FROM categories c
     WHERE c.deleted_at IS NULL AND (${belongs.map(({ sql }) => sql).join(' OR ')}) ORDER BY c.name COLLATE NOCASE`,
    belongs.flatMap(({ values }) => values),
  );
}

const allOf = (conditions: readonly VariantCondition[]): { sql: string; values: SqlValue[] } => ({
  sql: [currentVariant, ...conditions.map(([sql]) => sql)].join(' AND '),
  values: conditions.flatMap(([, ...values]) => values),
});

/** What every list shows of a variant, as a `VariantRow` names it. */
export const variantColumns = `v.id AS variantId, i.id AS itemId, i.item_type AS itemType,
  ${variantNameColumns}, i.archived AS isArchived, v.sku, v.barcode, c.name AS categoryName, u.code AS unitCode, v.sell_price AS sellPrice,
  i.min_stock_milli AS minStockMilli`;

/** Empty for who may not see costs. */
export const costColumn = (context: RequestContext, sql: string): string =>
  hasPermission(context, costsRight) ? sql : 'NULL';
