import type { ActivityEntity } from '../../core/activity-labels.ts';
import { writeAuditLog } from '../../core/audit.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { AppError, validationError } from '../../core/errors.ts';
import { type LongWork, type Progress, tellWithinStep } from '../../core/long-work.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { type ColumnChoice, columnMappingProblems } from './columns/column-choice.ts';
import { headerKey, type ImportKind } from './columns/column-spec.ts';
import { autoMatchColumns } from './columns/match-columns.ts';
import { findSavedChoice, saveChoice } from './columns/saved-choices.ts';
import { costTitles } from './columns/synonyms.ts';
import { textAt } from './file/sheet.ts';
import { columnsOfStep, type ImportStep, kindOfStep, noteStepDone, requireImportRights } from './import-steps.ts';
import { quotaImporter } from './other-trades/quota-importer.ts';
import { isOwnExport, ownIdTitle, ownRowReader } from './own-export.ts';
import type { ImportTable } from './prepare-import.ts';
import { catalogueImporter } from './rows/catalogue-importer.ts';
import { customerImporter } from './rows/customer-importer.ts';
import {
  type CheckedRow,
  type Importer,
  type ImportRow,
  newImportRow,
  RowCells,
  type TextsOf,
} from './rows/import-row.ts';

/** A file and how its columns are meant. */
export interface ImportRequest {
  step: ImportStep;
  sheet: ImportTable;
  choice: ColumnChoice;
  /** Its user was asked about the columns. */
  needsReview: boolean;
}

export interface DryRun {
  rows: ImportRow[];
  /** About the file as a whole. */
  notes: string[];
}

export interface ImportResult {
  total: number;
  created: number;
  updated: number;
  unchanged: number;
  openingBalances: number;
}

interface KindOfImport {
  importer: (context: RequestContext, textsOf: TextsOf) => Importer;
  entity: ActivityEntity;
}

const kinds: Readonly<Record<ImportKind, KindOfImport>> = {
  customers: { importer: customerImporter, entity: 'customers' },
  products: { importer: catalogueImporter, entity: 'items' },
  quota: { importer: quotaImporter, entity: 'laundry_quota_txns' },
};

/** A guess that nobody has changed may be wrong: it is remembered once something was brought in with it. */
export function rememberImportColumns(
  context: RequestContext,
  { step, sheet, choice }: Pick<ImportRequest, 'step' | 'choice'> & { sheet: Pick<ImportTable, 'headers'> },
): void {
  const { database } = context;
  const { headers } = sheet;
  const known = columnsOfStep(context, step);
  const isGuess = autoMatchColumns(headers, known).every(({ key }, column) => key === choice[column]);
  if (isGuess && !findSavedChoice(database, step, headers, known)) return;
  saveChoice(database, step, headers, known, choice);
}

/** Checks every row and saves nothing. */
export function* checkImport(context: RequestContext, request: ImportRequest): LongWork<DryRun> {
  const { importer, rows } = yield* checkRows(context, request);
  const shown = rows.map(({ save, ...row }) => row);
  return {
    // Who copied a row for somebody new, and left its ID in it, must see whom that would rename.
    rows: [...shown.filter(({ isRenamed }) => isRenamed), ...shown.filter(({ isRenamed }) => !isRenamed)],
    notes: [...(importer.notes?.(rows) ?? []), ...fileNotes(context, request)],
  };
}

/** Saves all rows or none. They are checked once more: the store may have changed since somebody looked at them. */
export function* saveImport(context: RequestContext, request: ImportRequest): LongWork<ImportResult> {
  const { database, session } = context;
  const kind = kindOfStep(request.step);
  const changesBefore = database.totalChangeCount();
  const checked = yield* checkRows(context, request);
  return runInTransaction(database, () => {
    // A sale that passed in between may concern these rows.
    const isAsChecked = database.totalChangeCount() === changesBefore;
    const { importer, rows } = isAsChecked ? checked : finishNow(checkRows(context, request));
    requireNoProblems(rows);
    const changes = rows.filter(({ action }) => action !== 'unchanged');
    let openingBalances = 0;
    for (const [done, row] of changes.entries()) {
      if (done % 50 === 0) tellWithinStep({ done, total: changes.length, text: 'Menyimpan' });
      openingBalances += saveRow(row);
    }
    importer.finish?.();
    const countOf = (action: ImportRow['action']) => rows.filter((row) => row.action === action).length;
    const result = {
      total: rows.length,
      created: countOf('create'),
      updated: countOf('update'),
      unchanged: countOf('unchanged'),
      openingBalances,
    };
    writeAuditLog(database, session.userId, 'IMPORT', kinds[kind].entity, {
      after: { kind, format: request.sheet.sourceKind, ...result },
    });
    noteStepDone(database, request.step, rows.length);
    if (request.needsReview) {
      const { step, sheet, choice } = request;
      saveChoice(database, step, sheet.headers, columnsOfStep(context, step), choice);
    }
    return result;
  });
}

function* checkRows(
  context: RequestContext,
  { step, sheet, choice }: ImportRequest,
): Generator<Progress, { importer: Importer; rows: CheckedRow[] }, void> {
  const kind = kindOfStep(step);
  requireImportRights(context, kind);
  const { columns } = columnsOfStep(context, step);
  const [problem] = columnMappingProblems(kind, columns, choice);
  if (problem) throw validationError(problem);
  if (sheet.dataRows.length === 0) {
    throw validationError('File hanya berisi baris judul — belum ada data untuk diimpor');
  }
  const known = choice.map((key) => (columns.some((column) => column.key === key) ? key : null));
  const importer = kinds[kind].importer(context, (key) =>
    known.includes(key) ? sheet.dataRows.map((row) => textAt(row, known.indexOf(key))) : null,
  );
  const rows: CheckedRow[] = [];
  const readOwnRow = yield* ownRowReader(context.database, step, sheet, known);
  for (const source of sheet.dataRows) {
    const row = newImportRow(source);
    const own = readOwnRow?.(source);
    if (own) Object.assign(row, { isRenamed: own.isRenamed, warnings: own.warnings });
    if (own?.error) rows.push({ ...row, label: own.label, errors: [own.error] });
    else if (own?.isAsStored) rows.push({ ...row, label: own.label, action: 'unchanged' });
    else rows.push(importer.check(row, new RowCells(own?.source ?? source, known, row.errors, own?.id)));
    yield { done: rows.length, total: sheet.dataRows.length, text: 'Memeriksa' };
  }
  const [first] = rows;
  if (first && first.errors.length > 0 && looksLikeTitles(sheet, known)) {
    first.errors = ['tanpa nama, tampaknya ini judul kolom. Hapus baris ini dari file'];
  }
  return { importer, rows };
}

/** Below "Harga" may stand a second row of titles: "Beli" and "Jual". */
function looksLikeTitles({ dataRows: [first] }: ImportTable, choice: ColumnChoice): boolean {
  return first !== undefined && !textAt(first, choice.indexOf('nama')) && !first.cells.some((cell) => /\d/.test(cell));
}

function finishNow<Result>(work: Generator<Progress, Result, void>): Result {
  for (;;) {
    const step = work.next();
    if (step.done) return step.value;
  }
}

function requireNoProblems(rows: readonly ImportRow[]): void {
  const wrong = rows.filter(({ errors }) => errors.length > 0);
  if (wrong.length === 0) return;
  const first = wrong.flatMap(({ line, errors }) => errors.map((error) => `Baris ${line}: ${error}`)).slice(0, 3);
  throw validationError(`Ada ${wrong.length} baris yang salah, tidak ada yang disimpan. ${first.join('; ')}`);
}

function saveRow({ line, save }: CheckedRow): number {
  try {
    return save?.() ?? 0;
  } catch (error) {
    if (!(error instanceof AppError)) throw error;
    throw new AppError(error.code, `Baris ${line}: ${error.message}. Tidak ada yang disimpan`, error.details);
  }
}

function fileNotes(context: RequestContext, { step, sheet, choice }: ImportRequest): string[] {
  const { hidesCost } = columnsOfStep(context, step);
  const unused = sheet.headers.filter((title, index) => !choice[index] && title !== '');
  const isCost = (title: string) => hidesCost && costTitles.includes(headerKey(title));
  const isOwnId = (title: string) => title === ownIdTitle && isOwnExport(context.database, step, sheet);
  const unknown = unused.filter((title) => !isCost(title) && !isOwnId(title));
  return [
    unused.some(isCost) && 'Kolom harga modal diabaikan (butuh akses "Lihat harga modal")',
    unknown.length > 0 && `Kolom ${unknown.map((title) => `"${title}"`).join(', ')} tidak dikenal dan diabaikan`,
  ].filter((note) => typeof note === 'string');
}
