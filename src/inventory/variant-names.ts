/** "Oli mesin - 1 L", in queries that call the item "i" and its variant "v". */
export const fullVariantNameSql = "i.name || iif(v.name = '', '', ' - ' || v.name)";

/** What tells "v" from the other variants of its item. The only one has the name of the item. */
export const tellingNameSql = `iif(v.is_default = 0 OR EXISTS (SELECT 1 FROM item_variants other
  WHERE other.item_id = v.item_id AND other.rowid <> v.rowid AND other.archived = 0 AND other.deleted_at IS NULL), v.name, '')`;

/** The name of such a variant in lists, in carts and on paper. */
export const variantLabelSql = `i.name || coalesce(' - ' || nullif(${tellingNameSql}, ''), '')`;
