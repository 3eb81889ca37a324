import { type AppError, validationError } from '../../../core/errors.ts';
import { underWay } from '../../../core/files/rows.ts';
import type { LongWork, Progress, Steps } from '../../../core/long-work.ts';
import { dateOfCell, fewestDigits, isDateFormat, normalizeNumberCell } from './cell-values.ts';
import { isBlank, mostColumns, mostTitleRows, piecesAtOnce, type SheetRow } from './sheet.ts';
import { decodeCellText, parseXmlAttributes, RichText, type XmlTag, xmlTags } from './xml.ts';
import { ZipReader } from './zip-reader.ts';

/** What cells of the data sheet refer to. */
interface Workbook {
  sharedStrings: readonly string[];
  styles: readonly CellStyle[];
  date1904: boolean;
}

/** How the numbers of a cell are shown. */
interface CellStyle {
  isDate: boolean;
  /** A barcode keeps the zeros that people see before it. */
  fewestDigits: number;
}

/** All cells of a sheet together: many can refer to one long text, and each becomes a text of its own. */
const mostText = 20_000_000;

/** The sheet with the data, its blank rows included. */
interface DataSheet {
  rows: Iterable<SheetRow | null>;
  sheetNote: string | null;
}

/** Of several sheets that people see, the first with known titles is read. */
export async function* readXlsxRows(
  bytes: Uint8Array<ArrayBuffer>,
  hasTitles: (rows: readonly SheetRow[]) => boolean,
): LongWork<DataSheet> {
  const zip = new ZipReader(bytes);
  const workbookXml = await zip.text('xl/workbook.xml');
  if (workbookXml === '') throw noWorkbook(zip.names);
  const workbook = {
    sharedStrings: yield* readSharedStrings(await zip.text('xl/sharedStrings.xml')),
    styles: yield* readStyles(await zip.text('xl/styles.xml')),
    date1904: /date1904\s*=\s*"(1|true)"/.test(workbookXml),
  };
  const sheets = sheetsOf(workbookXml, await zip.text('xl/_rels/workbook.xml.rels'));
  const visible = sheets.filter(({ isHidden }) => !isHidden);
  let found = { name: '', xml: '', hasRows: false };
  for (const { name, path } of visible.length > 0 ? visible : [{ name: '', path: firstSheetPath(zip) }]) {
    const xml = await zip.text(path);
    const firstRows = yield* readFirstRows(xml, workbook);
    const isKnown = hasTitles(firstRows);
    // Without any known titles it is the first that isn't empty.
    if (isKnown || !found.hasRows) found = { name, xml, hasRows: firstRows.length > 0 };
    if (isKnown) break;
  }
  if (found.xml === '') throw validationError('File .xlsx tidak berisi lembar data');
  const { name, xml } = found;
  const others = sheets.filter((sheet) => sheet.name !== name).map((sheet) => `"${sheet.name}"`);
  const sheetNote = others.length > 0 ? `Lembar "${name}" dibaca. Yang tidak dibaca: ${others.join(', ')}.` : null;
  return { rows: sheetRows(xml, workbook), sheetNote };
}

/** What else an archive may be that somebody takes for a workbook. */
function noWorkbook(names: readonly string[]): AppError {
  const has = (end: string) => names.some((name) => name.toLowerCase().endsWith(end));
  if (has('.xlsx') || has('.csv')) {
    return validationError('Ini file .zip. Buka (ekstrak) dulu, lalu pilih file .xlsx atau .csv di dalamnya');
  }
  const other = has('content.xml') ? '.ods (LibreOffice)' : has('workbook.bin') ? '.xlsb' : has('.iwa') && '.numbers';
  if (!other) return validationError('File .xlsx rusak (workbook tidak ada)');
  return validationError(`File ${other} belum bisa dibaca. Buka di programnya, lalu simpan sebagai .xlsx atau .csv`);
}

/** All but the guides of our templates, in the order of the workbook. */
function sheetsOf(workbookXml: string, relationshipsXml: string) {
  const targets = new Map(
    startsOf(relationshipsXml, 'Relationship').map((attributes) => [attributes.get('Id'), attributes.get('Target')]),
  );
  return startsOf(workbookXml, 'sheet').flatMap((sheet) => {
    const name = (sheet.get('name') ?? '').trim();
    const path = targets.get(sheet.get('r:id') ?? sheet.get('id') ?? '')?.replace(/^\//, '');
    if (!path || ['petunjuk', 'panduan'].includes(name.toLowerCase())) return [];
    const isHidden = (sheet.get('state') ?? 'visible') !== 'visible';
    return [{ name, path: path.startsWith('xl/') ? path : `xl/${path}`, isHidden }];
  });
}

const firstSheetPath = (zip: ZipReader): string =>
  zip.names.filter((name) => /^xl\/worksheets\/sheet\d+\.xml$/.test(name)).sort()[0] ?? '';

/** Those among which the titles are. */
function* readFirstRows(xml: string, workbook: Workbook): Steps<SheetRow[]> {
  const rows: SheetRow[] = [];
  for (const row of sheetRows(xml, workbook)) {
    if (!row) yield underWay;
    else if (!isBlank(row)) rows.push(row);
    if (rows.length === mostTitleRows) break;
  }
  return rows;
}

/** No workbook has more sheets or formats of its own; a hostile one could fill the memory with them. */
const mostElements = 1000;

/** The attributes of every element of this name. */
function startsOf(xml: string, name: string): Map<string, string>[] {
  const found = [];
  for (const tag of xmlTags(xml)) {
    if (tag.name === name && tag.kind !== 'end') found.push(parseXmlAttributes(xml, tag));
    if (found.length === mostElements) break;
  }
  return found;
}

/** An empty entry counts too: cells name a text by its place in the list. */
function* readSharedStrings(xml: string): Generator<Progress, string[], void> {
  const texts: string[] = [];
  const text = new RichText();
  let seen = 0;
  for (const tag of xmlTags(xml)) {
    if (seen++ % piecesAtOnce === 0) yield underWay;
    if (tag.name !== 'si') text.see(xml, tag);
    else if (tag.kind !== 'start') texts.push(text.take());
  }
  return texts;
}

/** Cells name their format by its place among those for cells. */
function* readStyles(xml: string): Steps<CellStyle[]> {
  const codes = new Map(
    startsOf(xml, 'numFmt').map((format) => [Number(format.get('numFmtId')), format.get('formatCode') ?? '']),
  );
  const styles: CellStyle[] = [];
  let isInCells = false;
  let seen = 0;
  for (const tag of xmlTags(xml)) {
    if (seen++ % piecesAtOnce === 0) yield underWay;
    if (tag.name === 'cellXfs') isInCells = tag.kind === 'start';
    if (tag.name !== 'xf' || tag.kind === 'end' || !isInCells) continue;
    const format = Number(parseXmlAttributes(xml, tag).get('numFmtId') ?? 0);
    styles.push({ isDate: isDateFormat(format, codes), fewestDigits: fewestDigits(codes.get(format)) });
  }
  return styles;
}

/** A row while it is being read. */
interface OpenRow extends SheetRow {
  cells: string[];
  numberColumns: Set<number>;
  dateColumns: Set<number>;
}

interface OpenCell {
  column: number;
  type: string;
  style: number;
  /** As it stands in the file. */
  value: string | null;
  isFormula: boolean;
}

function* sheetRows(xml: string, workbook: Workbook): Generator<SheetRow | null> {
  const inlineText = new RichText();
  let row: OpenRow | null = null;
  let cell: OpenCell | null = null;
  let valueStart = 0;
  let line = 0;
  let column = -1;
  let textLeft = mostText;
  let seen = 0;

  for (const tag of xmlTags(xml)) {
    if (seen++ % piecesAtOnce === 0) yield null;
    const { name, kind } = tag;
    if (name === 'row') {
      if (kind !== 'end') {
        line = wholeAttribute(parseXmlAttributes(xml, tag).get('r')) ?? line + 1;
        column = -1;
        row = { line, cells: [], numberColumns: new Set(), dateColumns: new Set() };
      }
      if (kind !== 'start' && row) {
        yield row;
        row = null;
      }
    } else if (name === 'c' && row) {
      if (kind !== 'end') {
        cell = openCell(xml, tag, column + 1);
        column = cell.column;
        inlineText.take();
      }
      if (kind !== 'start' && cell) {
        textLeft -= addCell(row, cell, inlineText, workbook);
        if (textLeft < 0) throw validationError('Isi file .xlsx terlalu besar. Bagi menjadi beberapa file');
        cell = null;
      }
    } else if (name === 'v' && cell) {
      if (kind === 'start') valueStart = tag.end;
      else if (kind === 'end') cell.value ??= xml.slice(valueStart, tag.start);
    } else if (name === 'f' && cell) cell.isFormula = true;
    else if (cell) inlineText.see(xml, tag);
  }
}

function openCell(xml: string, tag: XmlTag, nextColumn: number): OpenCell {
  const attributes = parseXmlAttributes(xml, tag);
  const reference = attributes.get('r');
  return {
    column: reference === undefined ? nextColumn : columnOf(reference),
    type: attributes.get('t') ?? 'n',
    style: wholeAttribute(attributes.get('s')) ?? -1,
    value: null,
    isFormula: false,
  };
}

const wholeAttribute = (text: string | undefined): number | null =>
  text && /^\d{1,9}$/.test(text) ? Number(text) : null;

/** "A1" is column 0 and "AA1" column 26; without letters it is -1. */
function columnOf(reference: string): number {
  const [letters = ''] = /^[A-Z]{0,4}/.exec(reference.slice(0, 4).toUpperCase()) ?? [];
  return Array.from(letters).reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1;
}

/** Puts a cell into its row and tells how long its text is. */
function addCell({ cells, numberColumns, dateColumns }: OpenRow, cell: OpenCell, inline: RichText, workbook: Workbook) {
  const { column, type, style } = cell;
  if (column < 0 || column >= mostColumns || cells.length >= mostColumns) return 0;
  while (cells.length < column) cells.push('');
  const place = cells.length;
  const value = cell.value ?? '';
  const textOf = (): string => {
    if (type === 's') return workbook.sharedStrings[wholeAttribute(value.trim()) ?? -1] ?? '';
    if (type === 'inlineStr') return inline.take();
    if (type === 'str' || type === 'e') return decodeCellText(value);
    if (type === 'b') return value === '1' ? 'ya' : 'tidak';
    if (value.trim() === '') {
      // Other apps write formulas and leave it to Excel to work them out.
      if (!cell.isFormula) return '';
      throw validationError(
        'File ini berisi rumus yang belum dihitung. Buka di Excel / Google Sheets, simpan, lalu pilih lagi',
      );
    }
    const shown = workbook.styles[style];
    const date = shown?.isDate ? dateOfCell(value, workbook.date1904) : null;
    (date === null ? numberColumns : dateColumns).add(place);
    const text = date ?? normalizeNumberCell(value);
    return /^\d+$/.test(text) ? text.padStart(shown?.fewestDigits ?? 0, '0') : text;
  };
  const text = textOf();
  cells.push(text);
  return text.length;
}
