import type { SharedFile } from '../../platform/share.ts';
import type { LongWork } from '../long-work.ts';
import { csvFile } from './csv.ts';
import type { Row } from './rows.ts';
import { xlsxSheetXml } from './xlsx.ts';

interface TableFile {
  /** Without its ending. */
  name: string;
  format: 'csv' | 'xlsx';
  sheetName: string;
  subject: string;
  /** The first one is the header. */
  rows: Iterable<Row>;
}

/** A report as the file that its user chose. */
export async function* exportTableFile({ name, format, sheetName, subject, rows }: TableFile): LongWork<SharedFile> {
  const content = yield* format === 'csv' ? csvFile(rows, 'report') : xlsxSheetXml(sheetName, rows);
  return { subject, name: `${name}.${format}`, content };
}
