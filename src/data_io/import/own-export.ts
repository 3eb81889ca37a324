import type { AppDatabase } from '../../core/database/database.ts';
import { validationError } from '../../core/errors.ts';
import { underWay } from '../../core/files/rows.ts';
import type { Steps } from '../../core/long-work.ts';
import { dataSheets } from '../export/data-sheets.ts';
import { readRows } from '../export/export-all-data.ts';
import type { ColumnChoice } from './columns/column-choice.ts';
import type { SheetRow } from './file/sheet.ts';
import type { ImportStep } from './import-steps.ts';

const sheetFiles: Partial<Record<ImportStep, string>> = { products: 'produk.xlsx', customers: 'pelanggan.xlsx' };
export const ownIdTitle = 'ID';

/** The sheet of "Ekspor semua data" that a file was, also when somebody has taken a column or two out of it. */
function exportedSheet(step: ImportStep, headers: readonly string[]) {
  const sheet = dataSheets.find(({ file }) => file === sheetFiles[step]);
  const missing = Object.keys(sheet?.columns ?? {}).filter((title) => !headers.includes(title));
  return sheet && missing.length <= 2 ? sheet : null;
}

export const isOwnExport = (step: ImportStep, headers: readonly string[]): boolean =>
  exportedSheet(step, headers) !== null;

/** A row of such a sheet, with nothing left in it but the cells that say something else than the store. */
export interface OwnRow {
  id: string;
  source: SheetRow;
  label: string;
  isAsStored: boolean;
  warnings: string[];
}

/** Null for a file of another program. What an empty cell says is the same everywhere: nothing. */
export function* ownRowReader(
  database: AppDatabase,
  step: ImportStep,
  headers: readonly string[],
  choice: ColumnChoice,
): Steps<((source: SheetRow) => OwnRow) | null> {
  const exported = exportedSheet(step, headers);
  if (!exported) return null;
  const idColumn = headers.indexOf(ownIdTitle);
  if (idColumn === -1) {
    throw validationError(
      'File ekspor ini tidak punya kolom ID, jadi barisnya tidak bisa dikenali. Ekspor lagi, lalu ubah file yang baru tanpa menghapus kolom ID',
    );
  }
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
  return (source) => {
    const id = source.cells[idColumn]?.trim() ?? '';
    const now = stored.get(id);
    const isSame = ({ column }: { column: number }, index: number) => plainText(source.cells[column]) === now?.[index];
    const same = read.filter(isSame).map(({ column }) => column);
    const others = now ? read.filter(({ column }) => !same.includes(column)) : [];
    const emptied = others.filter(({ column }) => !source.cells[column]?.trim()).map(({ title }) => title);
    return {
      id,
      source: { ...source, cells: source.cells.map((cell, column) => (same.includes(column) ? '' : cell)) },
      label: source.cells[nameColumn] ?? '',
      isAsStored: now !== undefined && others.length === emptied.length,
      warnings: emptied.length > 0 ? [`tidak dihapus: ${emptied.join(', ')} (sel kosong tidak mengubah data)`] : [],
    };
  };
}

const titled = (columns: readonly { title: string; sql: string }[]) =>
  Object.fromEntries(columns.map(({ title, sql }) => [title, sql]));

/** Spreadsheet programs write line breaks in their own ways. */
const plainText = (cell: unknown): string =>
  String(cell ?? '')
    .replace(/\s+/g, ' ')
    .trim();
