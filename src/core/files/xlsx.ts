/*
 * Writes spreadsheet workbooks as zip archives of XML parts, in steps between which the caller can
 * do other work. The rows of a report run through textPieces straight into deflatedData, while
 * tables to fill in are written by tableXml and stay uncompressed. Both ways meet in packWorkbook,
 * which adds the parts that describe the sheets and hands everything to storedZip. Cells name
 * their format by number, so the lists given to packWorkbook must keep the order that rowXml and
 * tableXml count on.
 */
import { utf8ToBytes } from '@noble/hashes/utils.js';
import type { FileContent } from '../../platform/share.ts';
import type { LongWork, Progress } from '../long-work.ts';
import { type FileWork, type Row, textPieces, underWay, wholeFile } from './rows.ts';
import { deflatedData, storedZip, type ZipData } from './zip.ts';

/** A sheet that people fill in or mend: its header row stays in sight. */
interface SheetTable {
  name: string;
  /**
   * A list and not just an iterable, as tableXml goes through it twice: once for the longest row,
   * once for the text.
   */
  rows: readonly Row[];
  /** Counted from 0. What is typed there stays as it is, such as a phone number with its first 0. */
  textColumns: ReadonlySet<number>;
  /** In characters, column by column. */
  widths: readonly number[];
}

/** A workbook of one sheet, whose first row is bold. However long it is, little of it is in memory at a time. */
export async function* xlsxSheetXml(
  sheetName: string,
  rows: Iterable<Row>,
  progress = underWay,
): LongWork<FileContent> {
  const noColumns = new Set<number>();
  const textOf = (row: Row, index: number) => rowXml(row, index, noColumns, '<t>');
  // Nothing is written yet: deflatedData draws the pieces one by one.
  const pieces = textPieces({ head: `${sheetStart}<sheetData>`, end: sheetEnd }, rows, textOf);
  const sheet = yield* deflatedData(pieces, progress);
  // Without text columns rowXml names no format beyond 1, so two are enough.
  return yield* packWorkbook([{ name: sheetName, ...sheet }], [plainFormat, boldFormat], progress);
}

export function* buildWorkbook(tables: readonly SheetTable[]): FileWork {
  const sheets = [];
  for (const table of tables) sheets.push({ name: table.name, data: yield* tableXml(table) });
  // The text format must stand third, as style 2 means the third entry.
  return yield* packWorkbook(sheets, [plainFormat, boldFormat, textFormat], underWay);
}

function tableXml({ rows, textColumns, widths }: SheetTable): FileWork {
  const columns = Array.from({ length: Math.max(0, ...rows.map((row) => row.length)) }, (_, column) => {
    // The column's style is for cells that are still empty. Cells already written carry their own
    // from rowXml.
    const style = textColumns.has(column) ? ' style="2"' : '';
    return `<col min="${column + 1}" max="${column + 1}" width="${widths[column] ?? 18}" customWidth="1"${style}/>`;
  });
  // The file format prescribes this order: views, columns, then data. It allows no empty column
  // list, so that is left out.
  const head = [
    sheetStart,
    '<sheetViews><sheetView workbookViewId="0">',
    '<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>',
    '</sheetView></sheetViews>',
    columns.length > 0 ? `<cols>${columns.join('')}</cols>` : '',
    '<sheetData>',
  ];
  // Without the attribute, programs may drop blanks at the ends of a text.
  const textOf = (row: Row, index: number) => rowXml(row, index, textColumns, '<t xml:space="preserve">');
  return wholeFile(textPieces({ head: head.join(''), end: sheetEnd }, rows, textOf));
}

function rowXml(row: Row, index: number, textColumns: ReadonlySet<number>, textTag: string): string {
  const cells = row.map((cell, column) => {
    // The header row is bold in text columns too, as a cell has only one style.
    const style = index === 0 ? ' s="1"' : textColumns.has(column) ? ' s="2"' : '';
    // Column 27 of the row with index 4 is "AB5": rows count from 1 in the file.
    const place = `r="${columnLetters(column)}${index + 1}"${style}`;
    if (typeof cell === 'number') return `<c ${place}><v>${cell}</v></c>`;
    // The text stands in the cell itself, so no shared list of texts has to be gathered before the
    // rows can be written.
    return `<c ${place} t="inlineStr"><is>${textTag}${xmlEscape(cell ?? '')}</t></is></c>`;
  });
  return `<row r="${index + 1}">${cells.join('')}</row>`;
}

/** 0 is "A", 25 "Z" and 26 "AA". */
function columnLetters(column: number): string {
  const last = String.fromCharCode(65 + (column % 26));
  // These letters have no zero, hence the - 1. 702 ends in "A" and leaves 27 - 1 = 26, which is
  // "AA": together "AAA".
  return column < 26 ? last : columnLetters(Math.floor(column / 26) - 1) + last;
}

/** XML has no way to write most control characters: one from a barcode scanner would make the whole file unreadable. */
const xmlEscape = (text: string): string =>
  text
    .replace(/(?![\t\n\r\x7F-\x9F])\p{Cc}|[\uFFFE\uFFFF]/gu, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');

const xmlDeclaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const spreadsheet = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const packageParts = 'http://schemas.openxmlformats.org/package/2006';
const documentParts = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const contentType = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

/**
 * Stops before the sheet data, as tables put their views and columns in between. Whoever uses it
 * must open sheetData, which sheetEnd closes.
 */
const sheetStart = `${xmlDeclaration}<worksheet xmlns="${spreadsheet}">`;
const sheetEnd = '</sheetData></worksheet>';

const plainFormat = '<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>';
/**
 * Font 1 is the second in xl/styles.xml, the bold one.
 */
const boldFormat = '<xf numFmtId="0" fontId="1" fillId="0" borderId="0" xfId="0" applyFont="1"/>';
const textFormat = '<xf numFmtId="49" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/>';

/** Cells name a format by its place in the list. */
function packWorkbook(
  sheets: readonly (ZipData & { name: string })[],
  cellFormats: readonly string[],
  progress: Progress,
): FileWork {
  // Takes the sheet's name out of the rest. Left in, it would replace the entry's path where the
  // data is spread into the entries below.
  const numbered = sheets.map(({ name, ...data }, index) => {
    const number = index + 1;
    // 31 letters are the most that Excel takes. Cutting after the escaping could leave half an
    // "&amp;".
    return { number, name: xmlEscape(name.slice(0, 31)), path: `worksheets/sheet${number}.xml`, data };
  });
  // Each key is a path in the archive. A sheet's number ties the parts together: sheet 2 is rId2
  // in the workbook, and its file must be the second relationship. So the styles come after all
  // sheets.
  const parts = {
    '[Content_Types].xml': [
      `<Types xmlns="${packageParts}/content-types">`,
      '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
      '<Default Extension="xml" ContentType="application/xml"/>',
      `<Override PartName="/xl/workbook.xml" ContentType="${contentType}.sheet.main+xml"/>`,
      ...numbered.map(({ path }) => `<Override PartName="/xl/${path}" ContentType="${contentType}.worksheet+xml"/>`),
      `<Override PartName="/xl/styles.xml" ContentType="${contentType}.styles+xml"/>`,
      '</Types>',
    ],
    '_rels/.rels': relationships([{ type: 'officeDocument', target: 'xl/workbook.xml' }]),
    'xl/workbook.xml': [
      `<workbook xmlns="${spreadsheet}" xmlns:r="${documentParts}"><sheets>`,
      ...numbered.map(({ number, name }) => `<sheet name="${name}" sheetId="${number}" r:id="rId${number}"/>`),
      '</sheets></workbook>',
    ],
    'xl/_rels/workbook.xml.rels': relationships([
      ...numbered.map(({ path }) => ({ type: 'worksheet', target: path })),
      { type: 'styles', target: 'styles.xml' },
    ]),
    'xl/styles.xml': [
      `<styleSheet xmlns="${spreadsheet}">`,
      '<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font>',
      '<font><b/><sz val="11"/><name val="Calibri"/></font></fonts>',
      '<fills count="2"><fill><patternFill patternType="none"/></fill>',
      '<fill><patternFill patternType="gray125"/></fill></fills>',
      '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>',
      '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
      `<cellXfs count="${cellFormats.length}">${cellFormats.join('')}</cellXfs>`,
      '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>',
      '</styleSheet>',
    ],
  };
  // The declaration is added to these parts only, as the sheets have theirs from sheetStart.
  const entries = [
    ...Object.entries(parts).map(([name, xml]) => ({ name, data: [utf8ToBytes(xmlDeclaration + xml.join(''))] })),
    ...numbered.map(({ path, data }) => ({ name: `xl/${path}`, ...data })),
  ];
  return storedZip(entries, progress);
}

/**
 * Ids follow the place in the list, so a target put in front moves all later ones. Targets are
 * relative to the folder of the part they belong to.
 */
const relationships = (targets: readonly { type: string; target: string }[]): string[] => [
  `<Relationships xmlns="${packageParts}/relationships">`,
  ...targets.map(({ type, target }, index) => {
    return `<Relationship Id="rId${index + 1}" Type="${documentParts}/${type}" Target="${target}"/>`;
  }),
  '</Relationships>',
];
