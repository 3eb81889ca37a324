import type { FileWork } from '../../core/files/rows.ts';
import { buildWorkbook } from '../../core/files/xlsx.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { SharedFile } from '../../platform/share.ts';
import type { ImportRequest } from './import-run.ts';
import type { ImportStep } from './import-steps.ts';
import type { ImportRow } from './rows/import-row.ts';

const fileNames: Readonly<Record<ImportStep, string>> = {
  products: 'produk',
  customers: 'pelanggan',
  receivables: 'saldo-piutang',
  quota: 'sisa-kuota',
};

/** The rows that keep a file out, as they stand in it and with their faults beside them: to be mended and brought in. */
export function* exportWrongRows(
  _context: RequestContext,
  { step, sheet }: Pick<ImportRequest, 'step' | 'sheet'>,
  rows: readonly Pick<ImportRow, 'line' | 'errors'>[],
): FileWork<SharedFile> {
  const { headers, dataRows } = sheet;
  const problems = new Map(rows.map(({ line, errors }) => [line, errors.join('; ')]));
  const wrong = dataRows.filter(({ line }) => problems.get(line));
  const content = yield* buildWorkbook([
    {
      name: 'Baris salah',
      rows: [
        [...headers, 'Kesalahan'],
        ...wrong.map(({ line, cells }) => [
          ...headers.map((_, column) => cells[column] ?? ''),
          problems.get(line) as string,
        ]),
      ],
      textColumns: new Set(headers.keys()),
      widths: [...headers.map(() => 18), 60],
    },
  ]);
  return { subject: 'Baris yang salah', name: `baris-salah-${fileNames[step]}.xlsx`, content };
}
