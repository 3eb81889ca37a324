import { findDefaultVariant } from '../../../catalog/product-records.ts';
import { findRow } from '../../../core/database/rows.ts';
import { fail } from '../../../core/errors.ts';
import { formatRupiah } from '../../../core/formats.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import type { CatalogueRow, FoundItem } from '../rows/catalogue-importer.ts';
import type { CatalogueNames } from '../rows/catalogue-names.ts';
import { type Cell, CellProblem, parseQuantity, parseRupiah } from '../rows/cell-parsers.ts';
import { type CheckedRow, changedValues, type Given, noteIgnored, noteValue, SeenValues } from '../rows/import-row.ts';
import { newImportedId } from '../rows/imported-ids.ts';
import { checkLaundryService, type LaundryService, saveLaundryService } from './laundry-service.ts';

const words: Readonly<Record<keyof LaundryService, string>> = {
  name: 'nama',
  unitCode: 'satuan',
  price: 'harga jual',
  expressPrice: 'harga express',
  icon: 'ikon',
  minQtyMilli: 'minimum',
  estimateHours: 'estimasi jam',
};

/** What a laundry does by weight or by piece. */
export function laundryRows(context: RequestContext, names: CatalogueNames): (row: CatalogueRow) => CheckedRow {
  const seen = new SeenValues();

  const storedService = ({ id, variantId }: FoundItem) => {
    const item = findRow(context.database, 'items', id);
    const variant = findRow(context.database, 'item_variants', variantId) ?? findDefaultVariant(context.database, id);
    if (!item || !variant) throw new CellProblem('layanan ini tidak punya harga');
    const service: Given<LaundryService> = changedValues(
      {
        name: item.name,
        unitCode: names.unitOfId(item.unit_id)?.code as LaundryService['unitCode'],
        price: variant.sell_price,
        expressPrice: item.express_price,
        icon: item.icon,
        minQtyMilli: item.min_qty_milli ?? 0,
        estimateHours: item.estimate_hours,
      },
      {},
    );
    return { itemId: id, variantId: variant.id, categoryId: item.category_id, service };
  };

  const serviceUnit = (cell: Cell): LaundryService['unitCode'] => {
    const { code } = names.unit(cell);
    return isServiceUnit(code) ? code : fail(new CellProblem(`satuan jasa harus kg atau pcs: "${cell.text}"`));
  };

  return ({ row, cells, name, nameInFile, category, found }) => {
    const stored = found && cells.attempt(() => storedService(found));
    const former = stored?.service ?? {};
    const changed = changedValues(
      {
        name,
        unitCode: cells.read('satuan', serviceUnit),
        price: cells.read('harga_jual', parseRupiah),
        expressPrice: cells.read('harga_express', parseRupiah),
        icon: cells.read('ikon', ({ text }) => text.toLowerCase()),
        minQtyMilli: cells.read('minimum', (cell) => parseQuantity(cell)),
        estimateHours: cells.read('estimasi_jam', (cell) => parseQuantity(cell, { isWhole: true }) / 1000),
      },
      former,
    );
    const { name: itsName = '', unitCode, price, ...others } = { ...former, ...changed };
    seen.note(row, 'nama', `${itsName.toLowerCase()} ${found?.variantName ?? ''}`.trim());
    if (row.errors.length === 0 && price === undefined) cells.refuse('harga jual wajib diisi untuk jasa baru');
    if (row.errors.length === 0 && !isServiceUnit(unitCode)) cells.refuse('satuan jasa harus kg atau pcs');
    if (price === undefined || !isServiceUnit(unitCode)) return row;
    const service: LaundryService = {
      ...{ expressPrice: null, icon: unitCode === 'kg' ? 'kiloan' : 'satuan', minQtyMilli: 0, estimateHours: null },
      ...others,
      ...{ name: itsName, unitCode, price },
    };
    cells.attempt(() => checkLaundryService(service));

    noteValue(row, words.price, former.price === undefined ? '' : formatRupiah(former.price), formatRupiah(price));
    if (former.name !== undefined) noteValue(row, words.name, former.name, itsName);
    noteIgnored(row, cells, found, 'jasa', ['harga_modal', 'sku', 'barcode', 'stok_awal']);
    if (category?.id === null) row.warnings.push(`kategori baru "${category.name}" dibuat`);
    if (stored) {
      const isMoved = category !== null && category !== names.categoryOfId(stored.categoryId);
      const fields = (Object.keys(changed) as (keyof LaundryService)[]).map((key) => words[key]);
      if (isMoved) fields.push('kategori');
      row.action = fields.length > 0 ? 'update' : 'unchanged';
      if (fields.length > 0) row.warnings.push(`diubah: ${fields.join(', ')}`);
    }
    const save = () => {
      const categoryId = category ? names.categoryId(category) : (stored?.categoryId ?? null);
      const place = stored ?? { newId: newImportedId(context.database, 'service', nameInFile) };
      saveLaundryService(context, place, service, categoryId);
      return 0;
    };
    return { ...row, save };
  };
}

const isServiceUnit = (code: string | undefined): code is LaundryService['unitCode'] => code === 'kg' || code === 'pcs';
