import { type TextIndex, textIndexSchema } from '../core/database/text-index.ts';

/** Goods before packages before services. */
export const typeRank = (itemType: string): string =>
  `CASE ${itemType} WHEN 'STOCKED_GOOD' THEN 0 WHEN 'COMPOSITE' THEN 1 ELSE 2 END`;

/** What a variant is searched for by. */
export const variantTexts: TextIndex = {
  name: 'variant_texts',
  table: 'item_variants',
  texts: `SELECT v.rowid AS row, concat_ws(' ', i.name, v.name, v.sku) AS words
    FROM item_variants v LEFT JOIN items i ON i.id = v.item_id`,
  sources: {
    item_variants: { columns: ['item_id', 'name', 'sku'], rows: 'NEW.rowid' },
    items: { columns: ['name'], rows: 'SELECT rowid FROM item_variants WHERE item_id = NEW.id' },
  },
};

/**
 * Let the lists of goods be read in their own order. The indexes hold all that a search compares, so that it opens no
 * record in vain.
 */
export const catalogIndexes = `
  CREATE INDEX IF NOT EXISTS items_catalog_idx ON items (archived, ${typeRank('item_type')}, favorite DESC, name COLLATE NOCASE, id, item_type, category_id, deleted_at);
  CREATE INDEX IF NOT EXISTS items_stock_idx ON items (archived, item_type, name, id, deleted_at, min_stock_milli);
  CREATE INDEX IF NOT EXISTS items_category_search_idx ON items (category_id, archived, item_type, deleted_at, name, id);
  CREATE INDEX IF NOT EXISTS variants_search_idx ON item_variants (item_id, archived, deleted_at, name, sku, barcode);
  CREATE INDEX IF NOT EXISTS variants_any_case_sku_idx ON item_variants (sku COLLATE NOCASE);
  CREATE INDEX IF NOT EXISTS sale_items_promotion_idx ON sale_items (promotion_id, sale_id) WHERE promotion_id IS NOT NULL;
  ${textIndexSchema(variantTexts)}
`;
