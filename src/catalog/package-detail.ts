import { hasPermission } from '../core/access.ts';
import type { RequestContext } from '../core/request-context.ts';
import { selectCatalogRows } from './catalog-search.ts';
import { type ComponentWithStock, loadComponentsWithStock } from './package-components.ts';
import type { CatalogVariantRow } from './variant-rows.ts';

/** Everything that the page of a package shows. */
export interface PackageDetail {
  row: CatalogVariantRow;
  components: ComponentWithStock[];
  mayEditProduct: boolean;
}

/** Hidden packages included; null when there is no such package. */
export function loadPackageDetail(context: RequestContext, itemId: string): PackageDetail | null {
  const item = { through: 'items', condition: ['i.id = ?', itemId] } as const;
  const [row] = selectCatalogRows(context, [item], [["i.item_type = 'COMPOSITE'"]], 1);
  if (!row) return null;
  return {
    row,
    components: loadComponentsWithStock(context, row.variantId),
    mayEditProduct: hasPermission(context, 'catalog.manage'),
  };
}
