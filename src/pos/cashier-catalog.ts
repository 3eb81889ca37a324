import { catalogConditions, selectCatalogRows } from '../catalog/catalog-search.ts';
import { currentVariant, type VariantCondition } from '../catalog/variant-query.ts';
import type { CatalogVariantRow } from '../catalog/variant-rows.ts';
import { requirePermission } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';

export interface CashierCatalogSearch {
  search: string;
  categoryId: string | null;
  /** How many rows the screen wants by now. */
  limit: number;
}

type Category = Pick<Row<'categories'>, 'id' | 'name'>;

interface CashierCatalog {
  rows: CatalogVariantRow[];
  /** Those of everything that matches the search, whatever category is chosen. */
  categories: Category[];
}

/** The goods and packages that a cashier can tap on. */
export function loadCashierCatalog(
  context: RequestContext,
  { search, categoryId, limit }: CashierCatalogSearch,
): CashierCatalog {
  requirePermission(context, 'catalog.view');
  const found = catalogConditions({ query: search });
  const chosen: VariantCondition[] = categoryId === null ? found : [...found, ['i.category_id = ?', categoryId]];
  return {
    rows: selectCatalogRows(context, chosen, limit),
    categories: categoriesOf(context.database, found),
  };
}

const categoriesOf = (database: AppDatabase, conditions: readonly VariantCondition[]): Category[] =>
  database.selectAll(
    `SELECT c.id, c.name FROM categories c
     WHERE c.deleted_at IS NULL AND EXISTS (
       SELECT 1 FROM items i JOIN item_variants v ON v.item_id = i.id
       WHERE i.category_id = c.id AND ${[currentVariant, ...conditions.map(([sql]) => sql)].join(' AND ')})
     ORDER BY c.name COLLATE NOCASE`,
    conditions.flatMap(([, ...values]) => values),
  );
