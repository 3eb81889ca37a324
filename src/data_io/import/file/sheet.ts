import { validationError } from '../../../core/errors.ts';
import { underWay } from '../../../core/files/rows.ts';
import { groupThousands } from '../../../core/formats.ts';
import type { Progress } from '../../../core/long-work.ts';

/** A row as it stands in the file of somebody else. */
export interface SheetRow {
  /** What a spreadsheet program shows beside it, or the line of a CSV file on which it begins. */
  line: number;
  cells: readonly string[];
  /** Columns, counted from 0, whose cell was a number and not a text. */
  numberColumns: ReadonlySet<number>;
  /** The same for numbers that are shown as a date. */
  dateColumns: ReadonlySet<number>;
}

export interface ParsedSheet {
  /** Trimmed. */
  headers: readonly string[];
  /** What follows the headers, without blank rows. */
  dataRows: readonly SheetRow[];
  sourceKind: 'csv' | 'xlsx';
  headerLine: number;
  /** Which of several sheets this is, and which were left out; null where there was no choice. */
  sheetNote: string | null;
  /** Also the headers and what stands above them. */
  allRows: readonly SheetRow[];
}

export const mostDataRows = 5000;

/** Other apps put a title or a date above their tables, but not more than this. */
export const mostTitleRows = 15;

/** What stands further to the right isn't read. */
export const mostColumns = 301;

/** The till waits no longer than so many cells or tags take, also where a broken file has no end of a row. */
export const piecesAtOnce = 5000;

/** What stands in a cell; a dash alone stands for nothing, also where it is an amount: "Rp -". */
export function textAt({ cells }: Pick<SheetRow, 'cells'>, column: number): string {
  const text = cells[column]?.trim() ?? '';
  return /^(?:rp\.?\s*)?[-–—]+$/i.test(text) ? '' : text;
}

const isFilled = (cell: string): boolean => cell.trim() !== '';

export const isBlank = ({ cells }: SheetRow): boolean => !cells.some(isFilled);

/**
 * The first row with anything in it is the header. Of a file that is too long nothing more than its length is kept. Null
 * is a pause in the reading of a long row.
 */
export function* sheetFromRows(
  rows: Iterable<SheetRow | null>,
  sourceKind: ParsedSheet['sourceKind'],
  sheetNote: string | null = null,
): Generator<Progress, ParsedSheet, void> {
  const filled: SheetRow[] = [];
  let count = 0;
  let seen = 0;
  for (const row of rows) {
    if (seen++ % 50 === 0 || !row) yield underWay;
    if (!row || isBlank(row)) continue;
    count += 1;
    if (count <= mostDataRows + 1) filled.push(row);
  }
  const [header] = filled;
  if (!header) throw validationError('File kosong: tidak ada baris judul kolom');
  if (count > mostDataRows + 1) {
    throw validationError(
      `Maksimal 5.000 baris per impor (file ini ${groupThousands(count - 1)} baris). Bagi menjadi beberapa file`,
    );
  }
  return cutAt({ allRows: filled, sourceKind, sheetNote }, 0);
}

/** The same sheet with another row as its header. */
export function withHeaderAt(sheet: ParsedSheet, line: number): ParsedSheet {
  if (line === sheet.headerLine) return sheet;
  const index = sheet.allRows.findIndex((row) => row.line === line);
  if (index === -1) throw validationError(`Baris judul ${line} tidak ada di file`);
  return cutAt(sheet, index);
}

function cutAt(read: Pick<ParsedSheet, 'allRows' | 'sourceKind' | 'sheetNote'>, index: number): ParsedSheet {
  const header = read.allRows[index] as SheetRow;
  const dataRows = read.allRows.slice(index + 1);
  // Titles may end before the data do.
  const width = Math.max(header.cells.length, ...dataRows.map(({ cells }) => cells.findLastIndex(isFilled) + 1));
  return {
    ...read,
    headers: Array.from({ length: width }, (_, column) => header.cells[column]?.trim() ?? ''),
    dataRows,
    headerLine: header.line,
  };
}
