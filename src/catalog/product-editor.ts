import { hasPermission } from '../core/access.ts';
import { costsRight } from '../core/config/roles.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, notFoundError } from '../core/errors.ts';
import { amountFieldText, formatQtyMilli } from '../core/formats.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { inWorkMilli, takenGoods } from '../inventory/shelf-stock.ts';
import { setItemArchived } from './item-archive.ts';
import { loadComponentsWithStock } from './package-components.ts';
import { type ProductForm, productFromForm } from './product-form.ts';
import { costFollowsStock, findDefaultVariant, findItem, hasStockHistory } from './product-records.ts';
import { saveProduct } from './product-save.ts';
import { loadVariantUnits } from './variant-units.ts';

export type UnitChoice = Pick<Row<'units'>, 'id' | 'code' | 'name' | 'fractional'>;
type CategoryChoice = Pick<Row<'categories'>, 'id' | 'name'>;

export interface ProductEditor {
  form: ProductForm;
  units: UnitChoice[];
  categories: CategoryChoice[];
  /** Whether the user may know what goods cost. */
  showsCost: boolean;
  /** For vehicles on which somebody works, where the opening stock is still to be said: it holds what is fitted already. */
  inWorkMilli: number;
}

/** All that the editor of a product or package shows when it opens; without an item id it is a new one. */
export function loadProductEditor(context: RequestContext, itemId: string | null, isPackage: boolean): ProductEditor {
  const units = listUnitChoices(context);
  const categories = listCategoryChoices(context);
  const form: ProductForm = {
    itemId,
    isPackage,
    name: '',
    sku: '',
    barcode: '',
    sellPrice: '',
    costPrice: '',
    minStock: '',
    initialStock: '',
    categoryId: categories.find(({ name }) => name === 'Umum')?.id ?? null,
    unitId: units.find(({ code }) => code === 'pcs')?.id ?? null,
    taxable: true,
    favorite: false,
    archived: false,
    hasStockHistory: false,
    costFollowsStock: false,
    units: [],
    components: [],
  };
  return {
    form: itemId === null ? form : { ...form, ...storedFields(context, itemId) },
    units,
    categories,
    showsCost: hasPermission(context, costsRight),
    inWorkMilli: itemId === null ? 0 : inWorkBeforeStock(context, itemId),
  };
}

function inWorkBeforeStock({ database }: RequestContext, itemId: string): number {
  const locationId = currentLocationId(database);
  const variant = findDefaultVariant(database, itemId);
  if (!variant || hasStockHistory(database, variant.id, locationId)) return 0;
  return inWorkMilli(takenGoods(database, locationId, nowIso()), variant.id);
}

const listUnitChoices = ({ database }: RequestContext): UnitChoice[] =>
  database.selectAll(
    'SELECT id, code, name, fractional FROM units WHERE deleted_at IS NULL ORDER BY name COLLATE NOCASE',
  );

const listCategoryChoices = ({ database }: RequestContext): CategoryChoice[] =>
  database.selectAll('SELECT id, name FROM categories WHERE deleted_at IS NULL ORDER BY name COLLATE NOCASE');

/** All that is stored of a product: a field that was left out would be emptied by the next save. */
function storedFields(
  context: RequestContext,
  itemId: string,
): Omit<ProductForm, 'itemId' | 'isPackage' | 'initialStock'> {
  const { database } = context;
  const item = findItem(database, itemId) ?? fail(notFoundError('Produk'));
  const variant = findDefaultVariant(database, itemId) ?? fail(notFoundError('Varian'));
  return {
    name: item.name,
    sku: variant.sku ?? '',
    barcode: variant.barcode ?? '',
    sellPrice: amountFieldText(variant.sell_price),
    costPrice: amountFieldText(variant.cost_price),
    minStock: quantityFieldText(item.min_stock_milli),
    categoryId: item.category_id,
    unitId: item.unit_id,
    taxable: item.taxable === 1,
    favorite: item.favorite === 1,
    archived: item.archived === 1,
    hasStockHistory: hasStockHistory(database, variant.id, currentLocationId(database)),
    costFollowsStock: costFollowsStock(database, variant),
    units: loadVariantUnits(context, variant.id).map(({ id, unitId, factorMilli, sellPrice, barcode }) => ({
      id,
      unitId,
      factor: formatQtyMilli(factorMilli),
      price: amountFieldText(sellPrice),
      barcode: barcode ?? '',
    })),
    components: loadComponentsWithStock(context, variant.id).map(
      ({ componentVariantId, name, unitCode, qtyMilli }) => ({
        componentVariantId,
        label: name,
        unitCode,
        qty: formatQtyMilli(qtyMilli),
      }),
    ),
  };
}

const quantityFieldText = (qtyMilli: number): string => (qtyMilli === 0 ? '' : formatQtyMilli(qtyMilli));

/** Saves what the editor holds, with its switch for hiding the item, and gives the item id. */
export const saveProductForm = (context: RequestContext, form: ProductForm): string =>
  runInTransaction(context.database, () => {
    const itemId = saveProduct(context, productFromForm(form));
    if (form.itemId !== null) setItemArchived(context, itemId, form.archived);
    return itemId;
  });
