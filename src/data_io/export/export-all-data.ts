import { writeAuditLog } from '../../core/audit.ts';
import { businessInfoFor } from '../../core/business-info.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { ymdText } from '../../core/dates.ts';
import { csvPieces } from '../../core/files/csv.ts';
import type { Cell, Row } from '../../core/files/rows.ts';
import { xlsxSheetXml } from '../../core/files/xlsx.ts';
import { deflatedData, storedZip } from '../../core/files/zip.ts';
import { pad2 } from '../../core/formats.ts';
import { appIdentity } from '../../core/identity.ts';
import type { LongWork, Progress } from '../../core/long-work.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { ContractTable } from '../../core/schema/contract.ts';
import type { SharedFile } from '../../platform/share.ts';
import { type DataSheet, sheetsOf } from './data-sheets.ts';
import { exportReadme } from './export-readme.ts';

/** What only this device needs, and what holds passwords. */
const leftOut = ['settings', 'sync_outbox', 'sync_flags', 'counters', 'integration_configs'];
const secretColumn = /(^|_)(hash|enc|secret|token)$/;

/** All that the store knows, as sheets to read and as plain copies of its tables, for whoever leaves this app. */
export async function* exportAllData({ database, session }: RequestContext): LongWork<SharedFile> {
  const at = new Date();
  const tables = database.contract.tables.filter(({ name }) => !leftOut.includes(name)).sort(byName);
  const wanted = sheetsOf(database);
  const total = wanted.length + tables.length;
  const progress = (done: number, text: string): Progress => ({ done, total, text: `Menulis ${text}` });

  const entries = [];
  const sheets = [];
  for (const [done, { file, title, columns, ...source }] of wanted.entries()) {
    const tally = { rows: 0 };
    const rows = readRows(database, { ...source, columns }, tally);
    const workbook = yield* xlsxSheetXml(title, rows, progress(done, title));
    entries.push({ name: file, ...(yield* deflatedData(workbook, progress(done, title))) });
    sheets.push({ file, title, ...tally });
  }
  const copied = { rows: 0 };
  for (const [index, { name, columns }] of tables.entries()) {
    const kept = Object.keys(columns).filter((column) => !secretColumn.test(column));
    const copy = { row: 't', from: `"${name}" t`, columns: Object.fromEntries(kept.map((key) => [key, `t."${key}"`])) };
    const rows = readRows(database, copy, copied);
    const table = yield* deflatedData(csvPieces(rows, 'tableCopy'), progress(wanted.length + index, name));
    entries.push({ name: `lengkap/${name}.csv`, ...table });
  }

  const businessName = businessInfoFor(database, null).name;
  const readme = { name: 'BACA-SAYA.txt', data: [exportReadme({ businessName, at, sheets, tables: tables.length })] };
  const content = yield* storedZip([readme, ...entries], progress(total, 'file ZIP'));
  const name = `${exportName(businessName, at)}.zip` as const;
  writeAuditLog(database, session.userId, 'EXPORT_ALL_DATA', 'system', {
    after: { file: name, tables: tables.length, ...copied },
  });
  return { subject: `Data ${appIdentity.title}`, name, content };
}

const byName = (one: ContractTable, other: ContractTable): number => (one.name < other.name ? -1 : 1);

/** "kovani-data-bengkel-maju-20260307-0905" */
function exportName(businessName: string, at: Date): string {
  const slug = businessName
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40);
  const time = `${pad2(at.getHours())}${pad2(at.getMinutes())}`;
  return `kovani-data-${slug || 'usaha'}-${ymdText(at).replaceAll('-', '')}-${time}`;
}

const rowsPerReading = 500;

/** The header and what stands below it, some hundred rows at a time: the whole past would fill the memory. */
export function* readRows(
  database: AppDatabase,
  { columns, from, row, where = '1' }: Pick<DataSheet, 'columns' | 'from' | 'row' | 'where'>,
  tally = { rows: 0 },
): Generator<Row> {
  yield Object.keys(columns);
  const cells = Object.values(columns).map((column, index) => `${column} AS c${index}`);
  const sql = `SELECT ${row}.rowid AS place, ${cells.join(', ')} FROM ${from}
    WHERE ${row}.rowid > ? AND (${where}) ORDER BY ${row}.rowid LIMIT ${rowsPerReading}`;
  let found: { place: number }[];
  let last = 0;
  do {
    found = database.selectAll<{ place: number }>(sql, [last]);
    for (const { place, ...values } of found) {
      last = place;
      tally.rows += 1;
      yield Object.values<Cell>(values);
    }
  } while (found.length === rowsPerReading);
}
