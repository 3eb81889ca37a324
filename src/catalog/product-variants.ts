import { fail, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { defaultVariantFirst, findItem } from './product-records.ts';

/** What is needed to save a product's list of variants anew. */
export interface ProductVariants {
  unitId: string | null;
  favorite: boolean;
  /** The default variant first, archived ones included. */
  variants: { id: string; name: string; archived: boolean }[];
}

export function loadProductVariants(context: RequestContext, itemId: string): ProductVariants {
  const { database } = context;
  const item = findItem(database, itemId) ?? fail(notFoundError('Produk'));
  const variants = database.selectAll<Pick<Row<'item_variants'>, 'id' | 'name' | 'archived'>>(
    `SELECT v.id, v.name, v.archived FROM item_variants v WHERE v.item_id = ? AND v.deleted_at IS NULL ORDER BY ${defaultVariantFirst}`,
    [itemId],
  );
  return {
    unitId: item.unit_id,
    favorite: item.favorite === 1,
    variants: variants.map((variant) => ({ ...variant, archived: variant.archived === 1 })),
  };
}
