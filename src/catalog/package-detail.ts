import { requirePermission } from '../core/access.ts';
import type { RequestContext } from '../core/request-context.ts';
import { selectCatalogRows } from './catalog-search.ts';
import { type ComponentWithStock, loadComponentsWithStock } from './package-components.ts';
import type { CatalogVariantRow } from './variant-rows.ts';

/** Everything that the page of a package shows, hidden packages included; null when there is no such package. */
export function loadPackageDetail(
  context: RequestContext,
  itemId: string,
): { row: CatalogVariantRow; components: ComponentWithStock[] } | null {
  requirePermission(context, 'catalog.view');
  const [row] = selectCatalogRows(context, [['i.id = ?', itemId], ["i.item_type = 'COMPOSITE'"]], 1);
  return row ? { row, components: loadComponentsWithStock(context, row.variant_id) } : null;
}
