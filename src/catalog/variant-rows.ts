import type { Row } from '../core/schema/contract.ts';
import type { VariantUnitEntry } from './variant-units.ts';

/** What every list tells of a variant. Without its base unit, `unit_code` and `fractional` are null. */
interface VariantRow
  extends Pick<Row<'items'>, 'category_id' | 'min_stock_milli' | 'archived'>,
    Pick<Row<'item_variants'>, 'item_id' | 'is_default' | 'sku' | 'barcode' | 'sell_price'> {
  variant_id: string;
  variant_name: string;
  category_name: string | null;
  unit_code: string | null;
  fractional: number | null;
}

/** A variant as it is picked and sold. */
export interface CatalogVariantRow extends VariantRow, Pick<Row<'items'>, 'name' | 'item_type'> {
  /** Null for those who may not see what goods cost. */
  cost_price: number | null;
  /** At the current outlet, null if it never had any. Of a package: how many its parts suffice for. */
  on_hand_milli: number | null;
  /** The smallest first, whether for sale or for purchase. */
  units: VariantUnitEntry[];
}

/** Stocked goods as they lie at the current outlet. */
export interface InventoryVariantRow extends VariantRow {
  item_name: string;
  on_hand_milli: number;
  /** 1 when the stock has come down to the item's minimum. */
  is_low: number;
  /** Null for those who may not see what goods cost. */
  avg_cost: number | null;
}

export type VariantNames = Pick<InventoryVariantRow, 'item_name' | 'variant_name' | 'is_default'>;

/** "Oli mesin - 1 L" */
export const fullVariantName = (itemName: string, variantName: string): string =>
  variantName === '' ? itemName : `${itemName} - ${variantName}`;

/** The same of an item "i" and its variant "v" in a query. */
export const fullVariantNameSql = "i.name || iif(v.name = '', '', ' - ' || v.name)";

/** The same, but an item's default variant goes by the name of the item. */
export const variantDisplayName = ({ item_name, variant_name, is_default }: VariantNames): string =>
  is_default === 1 ? item_name : fullVariantName(item_name, variant_name);

export const variantLabelOfRow = (row: CatalogVariantRow): string =>
  variantDisplayName({ ...row, item_name: row.name });
