import { catalogConditions, selectCatalogRows } from '../catalog/catalog-search.ts';
import { matchingText, orUnitBarcode, selectCategories, type VariantCondition } from '../catalog/variant-query.ts';
import type { CatalogVariantRow } from '../catalog/variant-rows.ts';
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
  const sources = orUnitBarcode(matchingText(context.database, search), search);
  const conditions = catalogConditions();
  const chosen: VariantCondition[] = categoryId === null ? [] : [['i.category_id = ?', categoryId]];
  return {
    rows: selectCatalogRows(context, sources, [...conditions, ...chosen], limit),
    categories: selectCategories(context.database, { sources, conditions }),
  };
}
