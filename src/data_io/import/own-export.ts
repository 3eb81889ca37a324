import type { AppDatabase } from '../../core/database/database.ts';
import { validationError } from '../../core/errors.ts';
import { underWay } from '../../core/files/rows.ts';
import type { Steps } from '../../core/long-work.ts';
import { type DataSheet, dataSheets } from '../export/data-sheets.ts';
import { readRows } from '../export/export-all-data.ts';
import type { ColumnChoice } from './columns/column-choice.ts';
import { type ParsedSheet, type SheetRow, textAt } from './file/sheet.ts';
import type { ImportStep } from './import-steps.ts';

/** Where the rows of a sheet come from that can be brought in again. */
const sources: Partial<Record<ImportStep, { file: DataSheet['file']; table: 'item_variants' | 'customers' }>> = {
  products: { file: 'produk.xlsx', table: 'item_variants' },
  customers: { file: 'pelanggan.xlsx', table: 'customers' },
};
export const ownIdTitle = 'ID';

type Sheet = Pick<ParsedSheet, 'headers' | 'dataRows'>;

/**
 * The sheet of "Ekspor semua data" that a file was. People take columns out of it, and earlier versions had fewer; but
 * nobody else knows the ids of this store.
 */
function exportedSheet(database: AppDatabase, step: ImportStep, { headers, dataRows }: Sheet): DataSheet | null {
  const source = sources[step];
  const idColumn = headers.indexOf(ownIdTitle);
  if (!source || idColumn === -1) return null;
  const ids = dataRows.map((row) => textAt(row, idColumn));
  const known = `SELECT 1 FROM ${source.table} WHERE id IN (SELECT value FROM json_each(?)) LIMIT 1`;
  if (!database.selectOne(known, [JSON.stringify(ids)])) return null;
  return dataSheets.find(({ file }) => file === source.file) ?? null;
}

export const isOwnExport = (database: AppDatabase, step: ImportStep, sheet: Sheet): boolean =>
  exportedSheet(database, step, sheet) !== null;

/** A row of such a sheet, with nothing left in it but the cells that say something else than the store. */
export interface OwnRow {
  id: string;
  source: SheetRow;
  label: string;
  isAsStored: boolean;
  /** Who is known by this ID had another name. */
  isRenamed: boolean;
  warnings: string[];
  /** Keeps the row from being read any further. */
  error: string | null;
}

/** Null for a file of another program. What an empty cell says is the same everywhere: nothing. */
export function* ownRowReader(
  database: AppDatabase,
  step: ImportStep,
  sheet: Sheet,
  choice: ColumnChoice,
): Steps<((source: SheetRow) => OwnRow) | null> {
  const { headers } = sheet;
  const exported = exportedSheet(database, step, sheet);
  if (!exported) {
    requireIdColumn(step, headers);
    return null;
  }
  const idColumn = headers.indexOf(ownIdTitle);
  const nameColumn = headers.indexOf('Nama');
  const read = headers.flatMap((title, column) => {
    const sql = exported.columns[title];
    return choice[column] && sql ? [{ title, column, sql }] : [];
  });
  const columns = { [ownIdTitle]: exported.columns[ownIdTitle] as string, ...titled(read) };
  const stored = new Map<string, string[]>();
  for (const [id, ...cells] of readRows(database, { ...exported, columns })) {
    stored.set(String(id), cells.map(plainText));
    if (stored.size % 500 === 0) yield underWay;
  }
  const lines = new Map<string, number>();
  return (source) => {
    const id = textAt(source, idColumn);
    const now = stored.get(id);
    const earlier = id === '' ? undefined : lines.get(id);
    lines.set(id, earlier ?? source.line);
    const isSame = ({ column }: { column: number }, index: number) => plainText(source.cells[column]) === now?.[index];
    const same = read.filter(isSame).map(({ column }) => column);
    const others = now ? read.filter(({ column }) => !same.includes(column)) : [];
    const emptied = others.filter(({ column }) => !textAt(source, column)).map(({ title }) => title);
    return {
      id,
      source: { ...source, cells: source.cells.map((cell, column) => (same.includes(column) ? '' : cell)) },
      label: source.cells[nameColumn] ?? '',
      isAsStored: now !== undefined && others.length === emptied.length,
      isRenamed: others.some(({ column }) => column === nameColumn) && !emptied.includes('Nama'),
      warnings: emptied.length > 0 ? [`tidak dihapus: ${emptied.join(', ')} (sel kosong tidak mengubah data)`] : [],
      error: earlier === undefined ? null : `ID sama dengan baris ${earlier}. Untuk data baru, kosongkan kolom ID`,
    };
  };
}

/** Without their IDs, the rows of a whole export would be taken for those of another program. */
function requireIdColumn(step: ImportStep, headers: readonly string[]): void {
  const titles = Object.keys(dataSheets.find(({ file }) => file === sources[step]?.file)?.columns ?? {});
  const missing = titles.filter((title) => !headers.includes(title));
  if (!missing.includes(ownIdTitle) || missing.length > 2) return;
  throw validationError(
    'File ekspor ini tidak punya kolom ID, jadi barisnya tidak bisa dikenali. Ekspor lagi, lalu ubah file yang baru tanpa menghapus kolom ID',
  );
}

const titled = (columns: readonly { title: string; sql: string }[]) =>
  Object.fromEntries(columns.map(({ title, sql }) => [title, sql]));

/** Spreadsheet programs write line breaks in their own ways. */
const plainText = (cell: unknown): string =>
  String(cell ?? '')
    .replace(/\s+/g, ' ')
    .trim();
