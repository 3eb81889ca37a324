import { validationError } from '../../core/errors.ts';
import type { LongWork } from '../../core/long-work.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { hearOthers } from '../../sync/catch-up.ts';
import { type ColumnChoice, needsMappingReview } from './columns/column-choice.ts';
import { headerKey } from './columns/column-spec.ts';
import { autoMatchColumns, type ColumnMatch, detectHeaderRow, type KnownColumns } from './columns/match-columns.ts';
import { findSavedChoice } from './columns/saved-choices.ts';
import { readSpreadsheetFile } from './file/read-spreadsheet.ts';
import { mostDataRows, type ParsedSheet, textAt, withHeaderAt } from './file/sheet.ts';
import { columnsOfStep, type ImportStep, kindOfStep, requireImportRights } from './import-steps.ts';
import { isOwnExport } from './own-export.ts';

/** A file that has been read, with its columns paired. */
export interface ImportBatch extends KnownColumns {
  step: ImportStep;
  fileName: string;
  sheet: ImportTable;
  matches: readonly ColumnMatch[];
  choice: ColumnChoice;
  /** Somebody should look at the pairs first. */
  needsReview: boolean;
  /** The sum at the end of a list is none of its rows. */
  totalNote: string | null;
  /** Where the titles were found, when other rows stand above them. */
  headerNote: string | null;
  /** The choice is that of an earlier file. */
  choiceNote: string | null;
}

/** What travels between screen and worker: the data under their headers. */
export type ImportTable = Omit<ParsedSheet, 'allRows'>;

export async function* prepareImportBatch(
  context: RequestContext,
  step: ImportStep,
  fileName: string,
  bytes: Uint8Array<ArrayBuffer>,
): LongWork<ImportBatch> {
  requireImportRights(context, kindOfStep(step));
  // Somebody may just have brought in the same file on another phone, and put something right since.
  await hearOthers(context.services);
  const known = columnsOfStep(context, step);
  const hasTitles = (rows: ParsedSheet['allRows']) => detectHeaderRow(rows, known) !== null;
  const { skipsRows, ...read } = atHeaderRow(yield* readSpreadsheetFile(bytes, fileName, hasTitles), known);
  const { sheet, totalNote } = withoutTotal(read.sheet);
  if (sheet.dataRows.length > mostDataRows) {
    throw validationError('Maksimal 5.000 baris per impor. Bagi menjadi beberapa file');
  }
  const { headers } = sheet;
  const untitled = headers.map((_, column) => isUntitled(sheet, column));
  // "Harga" may stand over two prices, and nobody but its user knows which is which.
  const matches = autoMatchColumns(headers, known).map((match, column) =>
    match.key !== null && untitled[column + 1] ? { ...match, level: 'guess' as const } : match,
  );
  const saved = findSavedChoice(context.database, step, headers, known);
  const isDoubtful = untitled.includes(true) || needsMappingReview(headers, known.columns, matches);
  return {
    ...known,
    step,
    fileName,
    sheet,
    matches,
    choice: saved ?? matches.map(({ key }) => key),
    needsReview: !saved && isDoubtful && !isOwnExport(context.database, step, sheet),
    totalNote,
    headerNote: skipsRows ? `Judul kolom ditemukan di baris ${sheet.headerLine}. Baris di atasnya dilewati.` : null,
    choiceNote: saved && 'Memakai pasangan kolom yang sama dengan impor sebelumnya.',
  };
}

/** Whether a column holds data without saying which. */
const isUntitled = ({ headers, dataRows }: ImportTable, column: number): boolean =>
  headerKey(headers[column] ?? '') === '' && dataRows.some((row) => textAt(row, column) !== '');

function withoutTotal(sheet: ImportTable): { sheet: ImportTable; totalNote: string | null } {
  const last = sheet.dataRows.at(-1);
  const [text = '', ...sums] = last?.cells.map((cell) => cell.trim()).filter(Boolean) ?? [];
  const isTotal = /^(?:grand |sub)?total\s*:?$|^jumlah\s*:?$/i.test(text);
  // There is a brand of that name, and what it makes has a name besides.
  const hasName = sums.some((sum) => /^(?!rp)\p{L}/iu.test(sum));
  if (!last || !isTotal || hasName) return { sheet, totalNote: null };
  return {
    sheet: { ...sheet, dataRows: sheet.dataRows.slice(0, -1) },
    totalNote: `Baris ${last.line} ("${text}") dilewati: itu jumlah, bukan data.`,
  };
}

/** Other apps put a title or a date above their tables. */
function atHeaderRow(read: ParsedSheet, known: KnownColumns): { sheet: ImportTable; skipsRows: boolean } {
  const line = detectHeaderRow(read.allRows, known);
  const { allRows, ...sheet } = line === null ? read : withHeaderAt(read, line);
  return { sheet, skipsRows: allRows[0]?.line !== sheet.headerLine };
}
