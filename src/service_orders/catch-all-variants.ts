import { insertHiddenVariant } from '../catalog/hidden-variant.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { stableTextId } from '../core/ids.ts';

/** As what a store sells things that nobody keeps in its catalogue. */
const catchAlls = {
  /** Work and parts that somebody writes down on an order. */
  SERVICE: { sku: 'SYS-JASA-SERVIS', name: 'Jasa servis lain-lain', itemType: 'SERVICE' },
  PART: { sku: 'SYS-PART-LAIN', name: 'Part lain-lain', itemType: 'NON_STOCKED' },
  /** Lines without any variant, such as findings. */
  NONE: { sku: 'SYS-JASA-LAIN', name: 'Jasa lain-lain', itemType: 'NON_STOCKED' },
} as const;

/** Lines "l" of sales that are work. Bills sell what a mechanic found under a variant that is no service. */
export const isLabourSql = `(l.item_type = 'SERVICE' OR l.sku IS '${catchAlls.NONE.sku}')`;

/**
 * The variant that stands for such things; made when the first one is needed. Devices know it by its SKU, and give it
 * the same id, so that two of them that make it at once have made one.
 */
export function catchAllVariantId(database: AppDatabase, kind: keyof typeof catchAlls): string {
  const { sku } = catchAlls[kind];
  const known = database.selectOne<{ id: string }>(
    'SELECT id FROM item_variants WHERE sku = ? ORDER BY created_at, id LIMIT 1',
    [sku],
  );
  if (known) return known.id;
  const ids = { id: stableTextId(sku), itemId: stableTextId(`${sku}|item`) };
  return runInTransaction(database, () => insertHiddenVariant(database, { ...catchAlls[kind], ...ids }));
}

/** The variants whose lines tell by their own text what they are. Stores of earlier versions may have several. */
export const catchAllVariantIds = (database: AppDatabase): Set<string> =>
  new Set(
    database
      .selectAll<{ id: string }>('SELECT id FROM item_variants WHERE sku IN (?, ?)', [
        catchAlls.SERVICE.sku,
        catchAlls.PART.sku,
      ])
      .map(({ id }) => id),
  );
