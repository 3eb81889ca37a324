import { invalidError, validationError } from '../core/errors.ts';
import { trimOrNull } from '../core/texts.ts';
import type { BundleComponent } from './package-components.ts';
import { codeLengthRule, isCodeTooLong } from './product-codes.ts';
import { type ItemType, itemTypes } from './product-records.ts';
import type { VariantUnitInput } from './variant-units.ts';

interface ProductFields {
  /** Null for a new product. */
  id: string | null;
  /** For a new product that two devices may make, or one that they may give the same new variants: these are there once. */
  newId?: string;
  name: string;
  itemType: ItemType;
  categoryId: string | null;
  /** The base unit, in which stock is counted. */
  unitId: string | null;
  minStockMilli: number;
  taxable: boolean;
  favorite: boolean;
}

/** Goods or a package that come in one form only. */
export interface SingleProduct extends ProductFields {
  sku: string | null;
  barcode: string | null;
  sellPrice: number;
  costPrice: number;
  initialStockMilli: number;
  /** What a package holds. */
  components?: BundleComponent[];
  /** The other units. */
  units?: VariantUnitInput[];
}

export interface VariantInput {
  /** Null for a new variant. */
  id: string | null;
  name: string;
  sku: string | null;
  barcode: string | null;
  sellPrice: number;
  costPrice: number;
  initialStockMilli: number;
}

/** Anything with a list of variants, the default one first. Services always come this way. */
export interface ProductWithVariants extends ProductFields {
  /** Minutes of work. */
  durationMin?: number | null;
  variants: VariantInput[];
}

export type ProductInput = SingleProduct | ProductWithVariants;

/** What is left out stays as it is stored; null empties a field. */
type Change<Values extends { id: string | null }> = Pick<Values, 'id'> & Partial<Values>;
export type SingleProductChange = Change<SingleProduct>;
export type VariantChange = Change<VariantInput>;
/** Variants that aren't listed are taken out of sale. */
export interface ProductWithVariantsChange extends Change<Omit<ProductWithVariants, 'variants'>> {
  variants: VariantChange[];
}
export type ProductChange = SingleProductChange | ProductWithVariantsChange;

const longestProductName = 120;

/** The product with its texts trimmed, or the first thing that is wrong with it. */
export function checkSingleProduct(typed: SingleProduct): SingleProduct {
  const product = trimTexts(typed);
  const { name, itemType, units } = product;
  if (name === '') throw invalidError('Nama produk wajib diisi', 'name');
  if (name.length > longestProductName) throw invalidError('Nama produk terlalu panjang', 'name');
  if (itemType !== 'STOCKED_GOOD' && itemType !== 'COMPOSITE') throw invalidError('Jenis produk tidak valid');
  if (product.sellPrice < 0) throw invalidError('Harga jual tidak boleh negatif');
  if (product.costPrice < 0) throw invalidError('Harga modal tidak boleh negatif');
  if (product.minStockMilli < 0 || product.initialStockMilli < 0) {
    throw invalidError('Jumlah stok tidak boleh negatif');
  }
  if (isCodeTooLong(product.sku)) throw invalidError(codeLengthRule, 'sku');
  if (isCodeTooLong(product.barcode)) throw invalidError(codeLengthRule, 'barcode');
  if (units && units.length > 10) throw invalidError('Maksimal 10 satuan lain');
  return product;
}

export function checkProductWithVariants(typed: ProductWithVariants): ProductWithVariants {
  const name = typed.name.trim();
  const { durationMin } = typed;
  if (name === '') throw validationError('Nama produk wajib diisi');
  if (name.length > longestProductName) throw validationError('Nama produk maksimal 120 karakter');
  if (!itemTypes.includes(typed.itemType)) throw validationError('Jenis produk tidak valid');
  if (typed.minStockMilli < 0) throw validationError('Stok minimum tidak boleh negatif');
  if (typed.variants.length === 0) throw validationError('Minimal satu varian');
  if (typed.variants.length > 100) throw validationError('Maksimal 100 varian');
  if (durationMin && (durationMin < 5 || durationMin > 1440)) throw validationError('Lama pengerjaan 5–1440 menit');
  return { ...typed, name, variants: typed.variants.map(checkVariant) };
}

function checkVariant(typed: VariantInput): VariantInput {
  const variant = trimTexts(typed);
  if (variant.name.length > 60) throw validationError('Nama varian maksimal 60 karakter');
  if (isCodeTooLong(variant.sku) || isCodeTooLong(variant.barcode)) throw validationError(codeLengthRule);
  if (variant.sellPrice < 0) throw validationError('Harga jual tidak boleh negatif');
  if (variant.costPrice < 0) throw validationError('Harga modal tidak boleh negatif');
  if (variant.initialStockMilli < 0) throw validationError('Stok awal tidak boleh negatif');
  return variant;
}

const trimTexts = <Typed extends Pick<VariantInput, 'name' | 'sku' | 'barcode'>>(typed: Typed): Typed => ({
  ...typed,
  name: typed.name.trim(),
  sku: trimOrNull(typed.sku),
  barcode: trimOrNull(typed.barcode),
});
