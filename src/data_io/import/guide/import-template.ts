import { csvFile } from '../../../core/files/csv.ts';
import type { FileWork, Row } from '../../../core/files/rows.ts';
import { buildWorkbook } from '../../../core/files/xlsx.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import type { SharedFile } from '../../../platform/share.ts';
import { hintWithExample, type ImportKind } from '../columns/column-spec.ts';
import { type GuideSection, guideSection } from './import-guide.ts';
import { commonErrors, rules, steps } from './template-texts.ts';

/** A file to fill in, with an example that can be brought in as it is. */
export function* exportImportTemplate(
  context: RequestContext,
  kind: ImportKind,
  format: 'csv' | 'xlsx',
): FileWork<SharedFile> {
  const section = guideSection(context, kind);
  const { label, columns } = section;
  const rows = [columns.map(({ key }) => key), ...exampleRows(section)];
  const textColumns = new Set(columns.flatMap(({ asText }, index) => (asText ? [index] : [])));
  const content = yield* format === 'csv'
    ? csvFile(rows, 'importTemplate')
    : buildWorkbook([
        { name: 'Data', rows, textColumns, widths: [] },
        { name: 'Petunjuk', rows: guideRows(section), textColumns: new Set(), widths: [34, 46, 46, 70] },
      ]);
  const slug = label
    .toLowerCase()
    .replaceAll('&', 'dan')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return { subject: `Templat impor ${label}`, name: `templat-impor-${slug}.${format}`, content };
}

/** Of the catalogue one service with its prices and one part with its stock. */
function exampleRows({ kind, columns, goods }: GuideSection): Row[] {
  if (kind !== 'products') return [columns.map(({ example }) => example)];
  const part: Readonly<Record<string, string>> = {
    nama: 'Oli mesin 1 liter',
    jenis: 'part',
    kategori: 'Oli & pelumas',
    harga_jual: '55000',
    satuan: 'botol',
    harga_modal: '42000',
    sku: 'OLI-1L',
    barcode: '',
    stok_awal: '12',
    ...goods,
  };
  return [columns.map(({ example }) => example), columns.map(({ key }) => part[key] ?? '')];
}

const guideRows = ({ label, description, columns }: GuideSection): Row[] => [
  [`Petunjuk impor: ${label}`],
  [description],
  [],
  ['Langkah'],
  ...steps.map((step, index) => [`${index + 1}. ${step}`]),
  [],
  ['Kolom', 'Wajib?', 'Format & contoh', 'Catatan'],
  ...columns.map(({ key, required, hint, example, note }) => [
    key,
    required ? 'Wajib' : 'Opsional',
    hintWithExample({ hint, example }),
    note,
  ]),
  [],
  ['Aturan'],
  ...rules.map((rule) => [`• ${rule}`]),
  [],
  ['Kesalahan umum', 'Cara memperbaiki'],
  ...commonErrors,
];
