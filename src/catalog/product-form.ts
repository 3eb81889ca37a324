import { fail, invalidError } from '../core/errors.ts';
import { amountFromField } from '../core/formats.ts';
import type { SingleProductChange } from './product-input.ts';
import { parseQtyMilli } from './quantities.ts';

/** What the product editor shows and changes: texts as they stand in its fields. */
export interface ProductForm {
  /** Null for a new product. */
  itemId: string | null;
  isPackage: boolean;
  name: string;
  sku: string;
  barcode: string;
  sellPrice: string;
  costPrice: string;
  minStock: string;
  initialStock: string;
  categoryId: string | null;
  unitId: string | null;
  taxable: boolean;
  favorite: boolean;
  archived: boolean;
  /** Then there is no opening stock to fill in. */
  hasStockHistory: boolean;
  /** Then nobody fills in the cost either. */
  costFollowsStock: boolean;
  units: ProductFormUnit[];
  components: ProductFormComponent[];
}

export interface ProductFormUnit {
  /** Null for a unit that isn't stored yet. */
  id: string | null;
  unitId: string | null;
  factor: string;
  /** Empty follows the base price. */
  price: string;
  barcode: string;
}

export interface ProductFormComponent {
  componentVariantId: string;
  label: string;
  unitCode: string | null;
  qty: string;
}

/** Reads the fields of the form, or tells which of them can't be read. */
export function productFromForm(form: ProductForm): SingleProductChange {
  const { itemId, isPackage, name, sku, barcode, categoryId, unitId, taxable, favorite } = form;
  const minStockMilli = stockFromField(form, 'minStock');
  const initialStockMilli = stockFromField(form, 'initialStock');
  const units = form.units.map((unit, index) => ({
    id: unit.id,
    unitId: unit.unitId ?? fail(invalidError('Pilih satuan untuk setiap satuan lain', `units.${index}.unitId`)),
    factorMilli:
      parseQtyMilli(unit.factor) || fail(invalidError('Isi jumlah per satuan (mis. 12)', `units.${index}.factor`)),
    barcode: unit.barcode,
    sellPrice: unit.price === '' ? null : amountFromField(unit.price),
  }));
  const components = form.components.map(({ componentVariantId, label, qty }, index) => ({
    componentVariantId,
    qtyMilli: parseQtyMilli(qty) || fail(invalidError(`Isi jumlah ${label} per paket`, `components.${index}.qty`)),
  }));
  return {
    id: itemId,
    name,
    itemType: isPackage ? 'COMPOSITE' : 'STOCKED_GOOD',
    sku,
    barcode,
    categoryId,
    unitId,
    sellPrice: amountFromField(form.sellPrice),
    costPrice: amountFromField(form.costPrice),
    minStockMilli,
    initialStockMilli,
    taxable,
    favorite,
    ...(isPackage ? { components } : { units }),
  };
}

const stockFromField = (form: ProductForm, field: 'minStock' | 'initialStock'): number =>
  form[field].trim() === '' ? 0 : (parseQtyMilli(form[field]) ?? fail(invalidError('Jumlah stok tidak valid', field)));
