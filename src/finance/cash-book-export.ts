import { businessInfoFor } from '../core/business-info.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { shortDateTime, tableTime } from '../core/dates.ts';
import { csvFile } from '../core/files/csv.ts';
import type { Row } from '../core/files/rows.ts';
import { textReportPdf } from '../core/files/text-report-pdf.ts';
import { xlsxSheetXml } from '../core/files/xlsx.ts';
import { formatRupiah } from '../core/formats.ts';
import type { LongWork } from '../core/long-work.ts';
import { currentLocationOrNull, findLocation, hasMultipleStores } from '../core/outlets.ts';
import { periodDates } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { SharedFile } from '../platform/share.ts';
import { type CashBook, type CashBookRow, type CashBookSearch, cashBook } from './cash-book.ts';
import { bonusLabel, cashBookRowLabel, cashBookTitle, includedTaxLabel, leftLabel } from './cash-book-text.ts';

/** What the screen shows, as a file for the bookkeeper. */
export async function* exportCashBook(
  context: RequestContext,
  wanted: CashBookSearch,
  format: 'xlsx' | 'csv' | 'pdf',
): LongWork<SharedFile> {
  const { database } = context;
  const book = cashBook(context, wanted);
  const scope = scopeLabel(database, wanted);
  const file = { subject: `${cashBookTitle} ${scope}`, name: `pemasukan-pengeluaran-${Date.now()}.${format}` } as const;
  switch (format) {
    case 'csv':
      return { ...file, content: yield* csvFile(entryRows(book), 'cashBook') };
    case 'xlsx':
      return { ...file, content: yield* xlsxSheetXml(cashBookTitle, [...entryRows(book), [], ...totalRows(book)]) };
    case 'pdf': {
      const { name } = businessInfoFor(database, null);
      return { ...file, content: yield* textReportPdf(`${cashBookTitle} — ${name}`, reportLines(book, scope)) };
    }
  }
}

/** "1 Mei 2024 – 31 Mei 2024 · Cabang Timur" */
function scopeLabel(database: AppDatabase, { period, branch }: CashBookSearch): string {
  const label = periodDates(period);
  if (!hasMultipleStores(database)) return label;
  if (branch === 'ALL') return `${label} · Semua cabang`;
  const outlet = branch === null ? currentLocationOrNull(database) : findLocation(database, branch);
  return `${label} · Cabang ${outlet?.name ?? '-'}`;
}

const entryRows = ({ rows }: CashBook): Row[] => [
  ['Waktu', 'Jenis', 'Akun', 'Masuk', 'Keluar', 'Pegawai', 'Keterangan'],
  ...rows.map((row) => {
    const [incoming, outgoing] = row.direction === 'IN' ? [row.amount, null] : [null, row.amount];
    return [tableTime(row.at), cashBookRowLabel(row), row.accountName, incoming, outgoing, row.userName, row.note];
  }),
];

const labels = {
  inTotal: 'Pemasukan (tanpa transfer antar akun)',
  outTotal: 'Pengeluaran (tanpa transfer antar akun)',
  revenue: 'Omzet penjualan',
  expenseTotal: 'Biaya (pengeluaran, tanpa prive)',
  netProfit: leftLabel,
};

/** Each amount in the column of its direction. */
const totalRows = (book: CashBook): Row[] => [
  [labels.inTotal, null, null, book.inTotal],
  [labels.outTotal, null, null, null, book.outTotal],
  [labels.revenue, null, null, book.revenue],
  ...(book.includedTax === 0 ? [] : [[includedTaxLabel, null, null, null, book.includedTax]]),
  [labels.expenseTotal, null, null, null, book.expenseTotal],
  ...(book.bonusTotal === 0 ? [] : [[bonusLabel(book), null, null, null, book.bonusTotal]]),
  [labels.netProfit, null, null, book.netProfit],
];

const wideLabel = 60;
const wideAmount = 20;

const totalLine = (label: string, amount: string): string => label.padEnd(wideLabel) + amount.padStart(wideAmount);

function reportLines(book: CashBook, scope: string): string[] {
  const { includedTax, bonusTotal, priveTotal, byUser, rows } = book;
  const total = (name: keyof typeof labels) => totalLine(labels[name], formatRupiah(book[name]));
  const lines = [scope, '', total('inTotal'), total('outTotal'), total('revenue')];
  if (includedTax !== 0) lines.push(totalLine(includedTaxLabel, formatRupiah(includedTax)));
  lines.push(total('expenseTotal'));
  if (bonusTotal > 0) lines.push(totalLine(bonusLabel(book), formatRupiah(bonusTotal)));
  lines.push(total('netProfit'));
  if (priveTotal > 0) lines.push(totalLine('Prive (uang pribadi pemilik)', formatRupiah(priveTotal)));
  return [
    ...lines,
    '',
    'Per pegawai',
    ...byUser.map(({ name, count, inTotal, outTotal }) =>
      totalLine(`  ${name ?? '-'} (${count})`, `+${formatRupiah(inTotal)} / -${formatRupiah(outTotal)}`),
    ),
    '',
    'Waktu'.padEnd(12) + 'Jenis'.padEnd(18) + 'Akun'.padEnd(20) + 'Pegawai'.padEnd(14) + 'Jumlah'.padStart(16),
    ...rows.flatMap(entryLines),
  ];
}

function entryLines(row: CashBookRow): string[] {
  const { at, accountName, userName, direction, amount, note } = row;
  const columns = [
    shortDateTime(at).padEnd(12),
    fitColumn(cashBookRowLabel(row), 18),
    fitColumn(accountName, 20),
    fitColumn(userName ?? '-', 14),
    `${direction === 'IN' ? '+' : '-'}${formatRupiah(amount)}`.padStart(16),
  ];
  const line = columns.join('');
  return note ? [line, ' '.repeat(12) + note] : [line];
}

/** A text that would touch the next column ends with "~". */
const fitColumn = (text: string, width: number): string =>
  text.length < width ? text.padEnd(width) : `${text.slice(0, width - 2)}~ `;
