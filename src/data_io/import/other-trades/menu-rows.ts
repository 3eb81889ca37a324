import type { RequestContext } from '../../../core/request-context.ts';
import type { CatalogueRow } from '../rows/catalogue-importer.ts';
import type { CatalogueNames } from '../rows/catalogue-names.ts';
import { goodsRows } from '../rows/goods-rows.ts';
import { type CheckedRow, noteIgnored } from '../rows/import-row.ts';
import { goodsOnly } from '../rows/service-rows.ts';

/** Dishes and drinks, whose stock nobody counts: a file says only how they are called and what they cost. */
export function menuRows(context: RequestContext, names: CatalogueNames): (row: CatalogueRow) => CheckedRow {
  const check = goodsRows(context, names, 'menu');
  return ({ row, cells, ...others }) => {
    noteIgnored(row, cells, others.found, 'menu', goodsOnly);
    return check({ ...others, row, cells: cells.without(goodsOnly), sku: null, barcode: null });
  };
}
