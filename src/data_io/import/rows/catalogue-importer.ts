import { findItem, offeredVariants } from '../../../catalog/product-records.ts';
import type { AppDatabase } from '../../../core/database/database.ts';
import { groupThousands } from '../../../core/formats.ts';
import { groupBy } from '../../../core/group-by.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import type { Row } from '../../../core/schema/contract.ts';
import { plainName, withSingleBlanks } from '../../../core/texts.ts';
import { vehiclePriceKeys } from '../columns/catalogue-columns.ts';
import { laundryRows } from '../other-trades/laundry-rows.ts';
import { menuRows } from '../other-trades/menu-rows.ts';
import { tradeOf } from '../other-trades/trade.ts';
import { type CatalogueKinds, isOfKind, type Kind, kindLabels, kindOfType, kindsOfTrade } from './catalogue-kinds.ts';
import { CatalogueNames, type Category } from './catalogue-names.ts';
import { CellProblem, findChoice, parseChoice, parseProductCode, parseText } from './cell-parsers.ts';
import { goodsRows } from './goods-rows.ts';
import type { Importer, ImportRow, RowCells, TextsOf } from './import-row.ts';
import { importedId } from './imported-ids.ts';
import { notesOnPrices } from './price-notes.ts';
import { serviceRows } from './service-rows.ts';

/** What a row says of itself before it is known whether the store has it. */
export interface CatalogueRow {
  row: ImportRow;
  cells: RowCells;
  name: string | null;
  /** The same with all its blanks. Ids are made of it, as in earlier versions: another phone may bring in the same file. */
  nameInFile: string;
  sku: string | null;
  barcode: string | null;
  category: Category | null;
  /** Null for what is new. */
  found: FoundItem | null;
}

export interface FoundItem {
  id: string;
  name: string;
  type: string;
  archived: number;
  /** Null when only the name led here. */
  variantId: string | null;
  variantName: string;
}

/** Whether "Jenis" tells services from parts. In other lists it tells oil from tyres. */
const tellsKinds = (texts: readonly string[], { choices }: CatalogueKinds): boolean => {
  const named = texts.filter((text) => text !== '').map((text) => findChoice(text, choices));
  return named.includes('part') || !named.includes(null);
};

/** Services, parts and dishes. They are known by their SKU, then by their barcode, then by their name. */
export function catalogueImporter(context: RequestContext, textsOf: TextsOf): Importer {
  const jenis = textsOf('jenis');
  const trade = tradeOf(context.database);
  const kinds = kindsOfTrade[trade];
  const hasKinds = jenis !== null && tellsKinds(jenis, kinds);
  const names = new CatalogueNames(context);
  const checks = {
    jasa: (trade === 'laundry' ? laundryRows : serviceRows)(context, names),
    part: goodsRows(context, names, 'part'),
    menu: menuRows(context, names),
  };
  const items = namedItems(context.database);
  const find = itemFinder(context.database, kinds, items);
  const shownByLetters = groupBy(
    items.filter(({ archived }) => archived === 0),
    ({ name }) => lettersOf(name),
  );
  /** A name for each row of something new. */
  const newNames: string[] = [];

  const check = (row: ImportRow, cells: RowCells) => {
    const nameInFile = cells.read('nama', (cell) => parseText(cell, 120));
    const name = nameInFile && withSingleBlanks(nameInFile);
    const isPricedByVehicle = vehiclePriceKeys.some((key) => cells.read(key, ({ text }) => text !== '0'));
    const namedKind = cells.read('jenis', (cell) =>
      hasKinds ? parseChoice(cell, kinds.choices) : findChoice(cell.text, kinds.choices),
    );
    const kind = namedKind ?? (isPricedByVehicle ? 'jasa' : null);
    const category =
      cells.read('kategori', names.category) ??
      (hasKinds || namedKind !== null ? null : cells.read('jenis', names.category));
    const sku = cells.read('sku', parseProductCode);
    const barcode = cells.read('barcode', parseProductCode);
    row.label = name ?? sku ?? barcode ?? '';
    const found = cells.attempt(() => find({ name: nameInFile, sku, barcode, kind, ownId: cells.ownId }));
    if (!found) cells.require('nama');
    if (!found && hasKinds && kind === null) cells.require('jenis');
    if (row.errors.length > 0) return row;
    const itsKind = kind ?? (found && kindOfType(kinds, found.type)) ?? kinds.usual;
    row.label = name ?? found?.name ?? '';
    const renamed = found ? null : findRenamed(context.database, itsKind, { name: nameInFile, sku, barcode });
    if (renamed) {
      row.action = 'unchanged';
      row.warnings.push(`tidak diubah: kini bernama "${renamed.name}"`);
      return row;
    }
    if (!found) {
      newNames.push(row.label.toLowerCase());
      const alike = shownByLetters
        .get(lettersOf(row.label))
        ?.find(({ item_type: type }) => (kind ? isOfKind(type, kind) : kindOfType(kinds, type)));
      if (alike) row.warnings.push(`sudah ada "${alike.name}": sama? Samakan namanya di file`);
    }
    if (found?.archived) row.warnings.push('produk ini diarsipkan, jadi tidak tampil di kasir');
    const keepsName = cells.ownId === null && found !== null && wasRenamed(found, nameInFile);
    if (keepsName) row.warnings.push(`nama tidak diubah: kini bernama "${found.name}"`);
    // What is stored with more blanks may have a twin without them: both keep their names.
    const itsName = found && withSingleBlanks(found.name) === name ? found.name : name;
    const given = { name: keepsName ? null : itsName, nameInFile: nameInFile ?? '', sku, barcode, category };
    return checks[itsKind]({ row, cells, ...given, found });
  };
  const notes = (rows: readonly ImportRow[]) => [
    ...notesOnPrices(textsOf),
    ...noteOnStock(rows),
    ...noteOnNames(newNames, rows.length),
    ...(hasKinds ? [] : [noteOnKinds(textsOf, kinds)]),
  ];
  return { check, notes };
}

function noteOnStock(rows: readonly ImportRow[]): string[] {
  const count = rows.filter(({ losesStock }) => losesStock).length;
  if (count === 0) return [];
  return [
    `Stok ${groupThousands(count)} barang di file tidak dipakai: stoknya sudah tercatat di sini. Ubah lewat Stok opname.`,
  ];
}

/** A list that is mostly known comes again: what is new in it may only be written in another way, and would double its stock. */
function noteOnNames(newNames: readonly string[], rowCount: number): string[] {
  if (newNames.length === 0 || newNames.length > rowCount / 2) return [];
  const count = groupThousands(new Set(newNames).size);
  return [
    `${count} nama belum ada di sini dan masuk sebagai data baru. Ada yang hanya ditulis lain? Samakan namanya di file.`,
  ];
}

/** What new rows become whose kind isn't said. */
function noteOnKinds(textsOf: TextsOf, { usual }: CatalogueKinds): string {
  const label = kindLabels[usual];
  if (textsOf('jenis')) {
    const rows = usual === 'jasa' ? 'Data' : 'Selain jasa, data';
    return `Isi kolom jenis dibaca sebagai kategori. ${rows} baru dicatat sebagai ${label}.`;
  }
  return vehiclePriceKeys.some(textsOf)
    ? 'Tanpa kolom jenis: data baru dengan harga per jenis kendaraan dicatat sebagai jasa, lainnya sebagai part (sparepart).'
    : `Tanpa kolom jenis: data baru dicatat sebagai ${label}.`;
}

const isCalled = (item: Pick<FoundItem, 'name'>, name: string | null): boolean =>
  plainName(item.name) === plainName(name ?? '');

const idUnderName = (isService: boolean, name: string | null): string =>
  importedId(isService ? 'service' : 'item', name ?? '');

/** Whether an earlier file brought it under this name, and somebody has given it another one here. */
const wasRenamed = (item: FoundItem, name: string | null): boolean =>
  !isCalled(item, name) && item.id === idUnderName(isOfKind(item.type, 'jasa'), name);

/**
 * What an earlier file brought under this name, and somebody has renamed since. With another code it is something else that
 * got the name.
 */
function findRenamed(
  database: AppDatabase,
  kind: Kind,
  { name, sku, barcode }: Pick<CatalogueRow, 'name' | 'sku' | 'barcode'>,
): Row<'items'> | null {
  const item = findItem(database, idUnderName(kind === 'jasa', name));
  const codes = item ? offeredVariants(database, item.id) : [];
  const isOther = codes.some((own) => (sku !== null && own.sku !== null) || (barcode !== null && own.barcode !== null));
  return isOther ? null : item;
}

interface Wanted {
  name: string | null;
  sku: string | null;
  barcode: string | null;
  kind: Kind | null;
  ownId: string | null;
}

const namedItems = (database: AppDatabase): Row<'items'>[] =>
  database.selectAll(
    `SELECT * FROM items WHERE deleted_at IS NULL
       AND NOT EXISTS (SELECT 1 FROM item_variants WHERE item_id = items.id AND sku LIKE 'SYS-%')`,
  );

/** "C7-HSA" may be "C7HSA" written in another way. Between two numbers a hyphen says something: "1-5" isn't "15". */
const lettersOf = (name: string): string =>
  plainName(name)
    .replace(/[\s\p{Pd}]+/gu, ' ')
    .replace(/(?<!\d) | (?!\d)/g, '');

function itemFinder(
  database: AppDatabase,
  kinds: CatalogueKinds,
  items: readonly Row<'items'>[],
): (wanted: Wanted) => FoundItem | null {
  const variantBy = (column: 'id' | 'sku' | 'barcode', code: string | null): FoundItem | null =>
    database.selectOne(
      `SELECT i.id, i.name, i.item_type AS type, i.archived, v.id AS variantId, v.name AS variantName FROM item_variants v JOIN items i ON i.id = v.item_id
       WHERE v.${column} = ? AND v.deleted_at IS NULL AND i.deleted_at IS NULL LIMIT 1`,
      [code],
    );
  const byName = groupBy(items, ({ name }) => plainName(name));

  return ({ name, sku, barcode, kind, ownId }) => {
    const own = variantBy('id', ownId);
    const [bySku, byBarcode] = [variantBy('sku', sku), variantBy('barcode', barcode)];
    if (!own && bySku && byBarcode && bySku.variantId !== byBarcode.variantId) {
      throw new CellProblem(`SKU milik produk "${bySku.name}", tetapi barcode milik produk "${byBarcode.name}"`);
    }
    const ofName = byName.get(plainName(name ?? '')) ?? [];
    // What was entered twice has a hidden twin.
    const shown = ofName.filter(({ archived }) => archived === 0);
    const named = shown.length > 0 ? shown : ofName;
    const ofKind = named.filter(({ item_type: type }) => kind === null || isOfKind(type, kind));
    const byCodes = own ?? bySku ?? byBarcode;
    const getsName = byCodes && !isCalled(byCodes, name) && (own !== null || !wasRenamed(byCodes, name));
    // In our own export, what is known has an ID: a copied row without one makes nothing else of it.
    if (getsName && name !== null && ownId === '') throw new CellProblem(`kode sudah dipakai produk "${byCodes.name}"`);
    if (getsName && ofKind.some(({ id, archived }) => archived === 0 && id !== byCodes.id)) {
      throw new CellProblem(`nama "${name}" sudah dipakai produk lain`);
    }
    const found = byCodes ?? itemNamed(ofKind.length > 0 ? ofKind : named, name);
    const stored = found && kindOfType(kinds, found.type);
    if (found && (!stored || (kind !== null && !isOfKind(found.type, kind)))) {
      if (!stored && kinds.choices.menu) throw new CellProblem('Jenis menu tidak dikenal');
      throw new CellProblem(
        `"${found.name}" sudah ada sebagai ${stored ?? 'paket atau barang tanpa stok'}. Pakai nama atau kode lain`,
      );
    }
    return found;
  };
}

function itemNamed(items: readonly Row<'items'>[], name: string | null): FoundItem | null {
  const exactly = items.filter((one) => one.name.toLowerCase() === name?.toLowerCase());
  const [item, ...others] = exactly.length > 0 ? exactly : items;
  if (!item) return null;
  if (others.length > 0) {
    throw new CellProblem(`ada beberapa produk bernama "${item.name}". Isi SKU atau barcode agar jelas yang mana`);
  }
  return {
    id: item.id,
    name: item.name,
    type: item.item_type,
    archived: item.archived,
    variantId: null,
    variantName: '',
  };
}
