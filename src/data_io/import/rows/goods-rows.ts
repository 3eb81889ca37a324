import { requireFreeCodes } from '../../../catalog/product-codes.ts';
import type { ProductWithVariants, VariantInput } from '../../../catalog/product-input.ts';
import { costFollowsStock, hasStockHistory, offeredVariants } from '../../../catalog/product-records.ts';
import { saveProduct } from '../../../catalog/product-save.ts';
import { sharedVariantId } from '../../../catalog/product-writes.ts';
import { wholeProductWithVariants } from '../../../catalog/whole-product.ts';
import type { AppDatabase } from '../../../core/database/database.ts';
import { formatQtyMilliText, formatRupiah } from '../../../core/formats.ts';
import { currentLocationId } from '../../../core/location.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import { stockLevelRow } from '../../../inventory/ledger.ts';
import { isBroken } from '../../../inventory/whole-units.ts';
import type { CatalogueRow, FoundItem } from './catalogue-importer.ts';
import type { CatalogueNames, Category, Unit } from './catalogue-names.ts';
import { CellProblem, parseQuantity, parseRupiah, parseText } from './cell-parsers.ts';
import { type CheckedRow, type ImportRow, noteValue, type RowCells, SeenValues } from './import-row.ts';
import { newImportedId } from './imported-ids.ts';

/** A product as the file will leave it. Several rows may each bring one of its variants. */
interface Draft {
  product: ProductWithVariants;
  category: Category | null;
  unit: Unit | null;
  /** What the first of its rows gave, and where that stands. */
  first: { line: number; nama: string | null; kategori: Category | null; satuan: Unit | null } | null;
  /** The variants that a row has brought or changed. */
  seen: Set<VariantInput>;
  isSaved: boolean;
}

/** Parts with their stock, and the dishes of a restaurant. */
export function goodsRows(
  context: RequestContext,
  names: CatalogueNames,
  kind: 'part' | 'menu',
): (row: CatalogueRow) => CheckedRow {
  const seen = new SeenValues();
  const drafts = new Map<string, Draft>();

  const draftOf = (found: FoundItem | null, name: string | null, hasVariants: boolean): Draft => {
    // Rows of one new product are told by its name, where they can say how they differ.
    const key = found?.id ?? (hasVariants && name !== null ? `new ${name.toLowerCase()}` : null);
    const draft = (key && drafts.get(key)) || draftFor(context, names, found?.id ?? null, kind);
    if (key) drafts.set(key, draft);
    return draft;
  };

  return ({ row, cells, name, nameInFile, sku, barcode, category: kategori, found }) => {
    const draft = draftOf(found, name, cells.has('varian'));
    const { product } = draft;
    const variantName = cells.read('varian', (cell) => parseText(cell, 60));
    const variant = cells.attempt(() => variantOf(context, draft, found, variantName, kind));
    if (!variant) return row;
    if (variant.id === null && draft.seen.has(variant)) row.errors.push(repeatedName(product, variant));
    draft.seen.add(variant);
    // Rows of one product share its name, and each has a variant of its own.
    if (!draft.first) seen.note(row, 'nama', (name ?? product.name).toLowerCase());
    seen.note(row, 'SKU', sku);
    seen.note(row, 'barcode', barcode);
    if (row.errors.length === 0) seen.note(row, 'produk', variant.id);
    requireCodesFree(context, cells, { sku, barcode }, product);

    const satuan = cells.read('satuan', names.unit);
    requireAgreement(row, draft, { nama: name, kategori, satuan });
    const sellPrice = cells.read('harga_jual', parseRupiah);
    if (variant.id === null && sellPrice === null && row.errors.length === 0) {
      row.errors.push(`harga jual wajib diisi untuk ${kind} baru`);
    }
    const stock = readStock(context, row, cells, variant, satuan ?? draft.unit);
    // A variant that was found by its name has it, and one that was renamed here keeps that when the list comes again.
    const keepsVariantName =
      (cells.ownId === null && variant.id === sharedVariantId(product.id ?? '', variantName ?? '')) ||
      (!found?.variantId && variant.name !== '');
    const formerName = product.name;
    const former = variant.id === null ? null : { ...variant };
    const changed = [
      change(product, 'name', name) && 'nama',
      kategori && kategori !== draft.category && 'kategori',
      satuan && satuan !== draft.unit && 'satuan',
      change(variant, 'name', keepsVariantName ? null : variantName) && 'nama varian',
      change(variant, 'sku', sku) && 'SKU',
      change(variant, 'barcode', barcode) && 'barcode',
      change(variant, 'sellPrice', sellPrice) && 'harga jual',
      change(variant, 'costPrice', stock.costPrice) && 'harga modal',
      change(variant, 'initialStockMilli', stock.initialStockMilli) && 'stok awal',
    ].filter((field) => typeof field === 'string');
    if (found) noteValue(row, 'nama', formerName, product.name);
    noteValue(row, 'harga jual', former ? formatRupiah(former.sellPrice) : '', formatRupiah(variant.sellPrice));
    if (stock.costPrice !== null) {
      noteValue(row, 'harga modal', former ? formatRupiah(former.costPrice) : '', formatRupiah(variant.costPrice));
    }
    draft.category = kategori ?? draft.category;
    draft.unit = satuan ?? draft.unit;
    if (kategori?.id === null) row.warnings.push(`kategori baru "${kategori.name}" dibuat`);
    if (satuan?.id === null) row.warnings.push(`satuan baru "${satuan.code}" dibuat`);
    if (variant.id === null && product.variants.length > 1) row.warnings.push('varian baru');
    else if (found) row.action = changed.length > 0 ? 'update' : 'unchanged';
    if (row.action === 'update') row.warnings.push(`diubah: ${changed.join(', ')}`);
    if (row.action !== 'unchanged') row.errors.push(...problemsOfWhole(draft));
    return { ...row, save: () => saveDraft(context, names, draft, nameInFile) };
  };
}

/** Takes over what a row gives, and tells whether that is something else than before. */
function change<Values extends object, Name extends keyof Values>(
  values: Values,
  name: Name,
  given: Values[Name] | null,
): boolean {
  if (given === null || given === values[name]) return false;
  values[name] = given;
  return true;
}

function draftFor(
  { database }: RequestContext,
  names: CatalogueNames,
  id: string | null,
  kind: 'part' | 'menu',
): Draft {
  const variants = id === null ? [{ id }] : offeredVariants(database, id).map((variant) => ({ id: variant.id }));
  const isNewDish = id === null && kind === 'menu';
  const product = wholeProductWithVariants(database, {
    ...{ id, variants },
    itemType: isNewDish ? 'NON_STOCKED' : undefined,
  });
  return {
    product,
    category: names.categoryOfId(product.categoryId),
    unit: id === null && !isNewDish ? names.usualUnit : names.unitOfId(product.unitId),
    first: null,
    seen: new Set(),
    isSaved: false,
  };
}

function variantOf(
  { database }: RequestContext,
  { product, seen }: Draft,
  found: FoundItem | null,
  given: string | null,
  kind: 'part' | 'menu',
): VariantInput {
  const { id: productId, name, variants } = product;
  if (given !== null && !found?.variantId) {
    const newId = sharedVariantId(productId ?? '', given);
    const known = variants.find((one) => one.id === newId || isSameName(one.name, given));
    // What had one form only goes on as the first that has a name.
    const plain = variants.length === 1 ? variants.find((one) => one.name === '' && !seen.has(one)) : undefined;
    return known ?? plain ?? addVariant(database, product, given);
  }
  const variant = found?.variantId ? variants.find(({ id }) => id === found.variantId) : variants[0];
  if (!variant)
    throw new CellProblem(
      `varian produk "${name}" dengan kode ini diarsipkan. Aktifkan dulu lewat menu Sparepart & stok`,
    );
  if (found && !found.variantId && variants.length > 1) {
    const columns = kind === 'menu' ? 'kolom varian' : 'SKU atau barcode';
    throw new CellProblem(`produk "${name}" punya beberapa varian. Isi ${columns} agar jelas yang mana`);
  }
  if (!found && seen.has(variant)) throw new CellProblem(namelessText(product));
  return variant;
}

function addVariant(database: AppDatabase, product: ProductWithVariants, name: string): VariantInput {
  const stored = database.selectOne(
    'SELECT 1 FROM item_variants WHERE item_id = ?1 AND (id = ?2 OR lower(name) = lower(?3))',
    [product.id, sharedVariantId(product.id ?? '', name), name],
  );
  if (stored) throw new CellProblem(`varian "${name}" produk "${product.name}" diarsipkan`);
  const codes = { sku: null, barcode: null };
  const variant = { id: null, name, ...codes, sellPrice: 0, costPrice: 0, initialStockMilli: 0 };
  product.variants.push(variant);
  return variant;
}

const isSameName = (one: string, other: string): boolean => one.toLowerCase() === other.toLowerCase();

const repeatedName = (product: ProductWithVariants, { name }: VariantInput): string =>
  `nama varian "${name}" dipakai lebih dari sekali di produk "${product.name}"`;

const namelessText = ({ name }: ProductWithVariants): string =>
  `produk "${name}" punya lebih dari satu varian, jadi setiap varian butuh nama (kolom varian)`;

function requireCodesFree(
  { database }: RequestContext,
  cells: RowCells,
  codes: { sku: string | null; barcode: string | null },
  { variants }: Draft['product'],
): void {
  const ownIds = variants.flatMap(({ id }) => (id === null ? [] : [id]));
  cells.attempt(() => requireFreeCodes(database, [codes], ownIds));
}

/** Rows of one product can't each want something else of it. An empty cell wants nothing. */
function requireAgreement(row: ImportRow, draft: Draft, given: Omit<NonNullable<Draft['first']>, 'line'>): void {
  const { first } = draft;
  if (!first) {
    draft.first = { line: row.line, ...given };
    return;
  }
  for (const field of ['nama', 'kategori', 'satuan'] as const) {
    const isOther = given[field] !== null && first[field] !== null && given[field] !== first[field];
    if (isOther) row.errors.push(`${field} berbeda dengan baris ${first.line} (satu produk)`);
  }
}

/** What would keep the product from being saved, some of it from other times. */
function problemsOfWhole({ product, unit }: Draft): string[] {
  const { name, minStockMilli, variants } = product;
  const nameless = variants.length > 1 ? variants.find((variant) => variant.name === '') : undefined;
  const repeated = variants.find((one, index) =>
    variants.slice(0, index).some((other) => one.name !== '' && isSameName(one.name, other.name)),
  );
  return [
    isBroken(unit?.fractional !== 1, minStockMilli) &&
      `stok minimum produk ini desimal, ${unitText(unit)} tidak boleh desimal`,
    variants.length > 100 && `produk "${name}" punya lebih dari 100 varian`,
    nameless &&
      `${namelessText(product)}${nameless.id === null ? '' : '. Varian lama tanpa nama diberi nama dulu lewat menu Sparepart & stok'}`,
    repeated && repeatedName(product, repeated),
  ].filter((problem) => typeof problem === 'string');
}

const unitText = (unit: Unit | null): string => (unit ? `satuan "${unit.code}"` : 'tanpa satuan');

/**
 * Once goods have a stock at an outlet, it follows from what moves there, and so does their cost once more than that has moved.
 * Only a cost that was forgotten is taken then.
 */
function readStock(
  { database }: RequestContext,
  row: ImportRow,
  cells: RowCells,
  variant: VariantInput,
  unit: Unit | null,
): { costPrice: number | null; initialStockMilli: number | null } {
  const costPrice = cells.read('harga_modal', parseRupiah);
  const initialStockMilli = cells.read('stok_awal', (cell) => {
    const stock = parseQuantity(cell);
    if (!isBroken(unit?.fractional !== 1, stock)) return stock;
    throw new CellProblem(`stok awal harus bilangan bulat: "${cell.text}" (${unitText(unit)} tidak boleh desimal)`);
  });
  const id = variant.id ?? '';
  const hasMoved = (locationId?: string) => hasStockHistory(database, id, locationId);
  const keepsCost =
    costPrice === 0
      ? variant.costPrice !== 0 && hasMoved()
      : costFollowsStock(database, { id, cost_price: variant.costPrice });
  if (keepsCost && costPrice !== null && costPrice !== variant.costPrice) {
    row.warnings.push(`harga modal diabaikan (mengikuti rata-rata stok ${formatRupiah(variant.costPrice)})`);
  }
  const locationId = currentLocationId(database);
  const keepsStock = hasMoved(locationId);
  if (initialStockMilli) {
    row.losesStock = keepsStock && stockLevelRow(database, id, locationId)?.on_hand_milli !== initialStockMilli;
    row.warnings.push(
      keepsStock
        ? 'stok awal diabaikan (barang sudah punya riwayat stok; ubah lewat Stok opname)'
        : `stok awal ${formatQtyMilliText(initialStockMilli)} masuk sebagai "Stok awal"`,
    );
  }
  return { costPrice: keepsCost ? null : costPrice, initialStockMilli: keepsStock ? null : initialStockMilli };
}

/** The first of its rows saves the whole product. */
function saveDraft(context: RequestContext, names: CatalogueNames, draft: Draft, nameInFile: string): number {
  const { product, category, unit } = draft;
  if (!draft.isSaved) {
    saveProduct(context, {
      ...product,
      newId: product.id ?? newImportedId(context.database, 'item', nameInFile),
      categoryId: category ? names.categoryId(category) : null,
      unitId: unit ? names.unitId(unit) : null,
    });
  }
  draft.isSaved = true;
  return 0;
}
