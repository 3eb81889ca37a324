import { validationError } from '../../core/errors.ts';
import type { LongWork } from '../../core/long-work.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { type ColumnChoice, needsMappingReview } from './columns/column-choice.ts';
import { autoMatchColumns, type ColumnMatch, detectHeaderRow, type KnownColumns } from './columns/match-columns.ts';
import { findSavedChoice } from './columns/saved-choices.ts';
import { readSpreadsheetFile } from './file/read-spreadsheet.ts';
import { mostDataRows, type ParsedSheet, withHeaderAt } from './file/sheet.ts';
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
  const known = columnsOfStep(context, step);
  const hasTitles = (rows: ParsedSheet['allRows']) => detectHeaderRow(rows, known) !== null;
  const { sheet, skipsRows } = atHeaderRow(yield* readSpreadsheetFile(bytes, fileName, hasTitles), known);
  if (sheet.dataRows.length > mostDataRows) {
    throw validationError('Maksimal 5.000 baris per impor. Bagi menjadi beberapa file');
  }
  const { headers } = sheet;
  const matches = autoMatchColumns(headers, known);
  const saved = findSavedChoice(context.database, step, headers, known);
  return {
    ...known,
    step,
    fileName,
    sheet,
    matches,
    choice: saved ?? matches.map(({ key }) => key),
    needsReview: !saved && !isOwnExport(step, headers) && needsMappingReview(headers, known.columns, matches),
    headerNote: skipsRows ? `Judul kolom ditemukan di baris ${sheet.headerLine}. Baris di atasnya dilewati.` : null,
    choiceNote: saved && 'Memakai pasangan kolom yang sama dengan impor sebelumnya.',
  };
}

/** Other apps put a title or a date above their tables. */
function atHeaderRow(read: ParsedSheet, known: KnownColumns): { sheet: ImportTable; skipsRows: boolean } {
  const line = detectHeaderRow(read.allRows, known);
  const { allRows, ...sheet } = line === null ? read : withHeaderAt(read, line);
  return { sheet, skipsRows: allRows[0]?.line !== sheet.headerLine };
}
