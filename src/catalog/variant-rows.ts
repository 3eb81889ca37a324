import { tellingNameSql } from '../inventory/variant-names.ts';
import type { VariantUnitEntry } from './variant-units.ts';

/** What every list tells of a variant. */
interface VariantRow {
  variantId: string;
  itemId: string;
  itemType: string;
  /** Empty for the only one of its item. */
  variantName: string;
  isArchived: boolean;
  sku: string | null;
  barcode: string | null;
  categoryName: string | null;
  /** The base unit's. */
  unitCode: string | null;
  sellPrice: number;
  minStockMilli: number;
}

/** A variant as it is picked and sold. */
export interface CatalogVariantRow extends VariantRow {
  name: string;
  /** Null for those who may not see what goods cost. */
  costPrice: number | null;
  /** Its unit is sold in any part, such as a litre. */
  isFractional: boolean;
  /** At the current outlet, null if it never had any. Of a package: how many its parts suffice for. */
  onHandMilli: number | null;
  /** The smallest first, whether for sale or for purchase. */
  units: VariantUnitEntry[];
}

/** Stocked goods as they lie at the current outlet. */
export interface InventoryVariantRow extends VariantRow {
  itemName: string;
  onHandMilli: number;
  /** The stock has come down to the item's minimum. */
  isLow: boolean;
  /** Null for those who may not see what goods cost. */
  avgCost: number | null;
}

export type VariantNames = Pick<InventoryVariantRow, 'itemName' | 'variantName'>;

/** What `variantDisplayName` needs of an item "i" and its variant "v". */
export const variantNameColumns = `i.name AS itemName, ${tellingNameSql} AS variantName`;

/** "Oli mesin - 1 L" */
export const fullVariantName = (itemName: string, variantName: string): string =>
  variantName === '' ? itemName : `${itemName} - ${variantName}`;

export const variantDisplayName = ({ itemName, variantName }: VariantNames): string =>
  fullVariantName(itemName, variantName);

export const variantLabelOfRow = (row: CatalogVariantRow): string => variantDisplayName({ ...row, itemName: row.name });
