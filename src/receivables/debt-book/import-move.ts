import * as v from 'valibot';
import { requirePermission } from '../../core/access.ts';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase, SqlValue } from '../../core/database/database.ts';
import { hasTable, insertRow } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { AppError } from '../../core/errors.ts';
import { raiseCounter } from '../../core/numbers.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { NewRow, TableName } from '../../core/schema/contract.ts';
import { hasSetting, writeMeta, writeSetting } from '../../core/settings.ts';
import { nowIso } from '../../core/time.ts';
import { debtBookConfig } from './debt-book-config.ts';
import { type DebtMovePlan, freeMovedNumber, moveFilePlan } from './move-file.ts';

const { tables, messages } = debtBookConfig.move;

const rowShape = v.looseObject({ id: v.string() });
type MovedRow = v.InferOutput<typeof rowShape>;

const contentShape = v.object({
  sha256: v.string(),
  book: v.object({ id: v.string() }),
  settings: v.optional(v.record(v.string(), v.unknown()), {}),
  tables: v.record(v.string(), v.array(rowShape)),
});

/**
 * Takes in what a store has kept in the debt-book app. Rows that are here already stay as they are, and documents whose
 * number is taken get another. The plan says whether the file may come in; today's refuses every file.
 */
export function importDebtBookMove(
  context: RequestContext,
  file: Uint8Array,
  planOf: (file: Uint8Array) => DebtMovePlan = moveFilePlan,
): Record<string, number> {
  const { database, session } = context;
  requirePermission(context, 'finance.manage');
  if (session.systemRole !== 'OWNER') {
    throw new AppError('FORBIDDEN', 'Hanya pemilik toko yang bisa memindahkan data Zire Rizur');
  }
  return runInTransaction(database, () => {
    const plan = planOf(file);
    if (!plan.ok) throw new AppError(plan.code, plan.message ?? messages.HASH_BAD);
    if (plan.code === 'ALREADY') return { ...plan.summary };
    const read = v.safeParse(contentShape, plan.content);
    if (!read.success) throw new AppError('HASH_BAD', messages.HASH_BAD);
    const { sha256, book, settings, tables: rows } = read.output;

    const inserted: Record<string, string[]> = {};
    const renumbered: Record<string, string> = {};
    for (const table of tables) {
      if (hasTable(database, table)) inserted[table] = moveRows(database, table, rows[table] ?? [], renumbered);
    }
    if (isFilledObject(settings.utang) && !hasSetting(database, 'utang')) {
      writeSetting(database, 'utang', settings.utang);
    }
    const importedAt = nowIso();
    const record = { bookId: book.id, bookName: plan.bookName, sha256, importedAt, inserted, renumbered };
    writeMeta(database, 'utangMove', JSON.stringify(record));
    const summary = { ...plan.summary, renumbered: Object.keys(renumbered).length };
    writeAuditLog(database, session.userId, 'IMPORT', 'utang_books', {
      entityId: book.id,
      after: { sha256, ...summary },
    });
    return summary;
  });
}

const isFilledObject = (value: unknown): boolean =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && Object.keys(value).length > 0;

/** Gives the ids of the rows that are new here. */
function moveRows(
  database: AppDatabase,
  table: string,
  rows: readonly MovedRow[],
  renumbered: Record<string, string>,
): string[] {
  const columns = database.selectAll<{ name: string }>(`PRAGMA table_info("${table}")`).map(({ name }) => name);
  const taken = existingIds(
    database,
    table,
    rows.map(({ id }) => id),
  );
  const added = rows.filter(({ id }) => !taken.has(id));
  for (const row of added) {
    const values: Record<string, unknown> = Object.fromEntries(columns.map((column) => [column, row[column]]));
    if ((table === 'receivables' || table === 'payables') && typeof row.number === 'string') {
      values.number = takeNumber(database, table, row.number);
      if (values.number !== row.number) renumbered[row.id] = String(values.number);
    }
    if (table === 'utang_books') Object.assign(values, { moved_at: null, moved_to: null });
    // The file's keys are the table's columns here, and SQLite refuses what doesn't fit them.
    insertRow(database, table as TableName, values as NewRow<TableName>);
  }
  return added.map(({ id }) => id);
}

const idsPerQuestion = 500;

function existingIds(database: AppDatabase, table: string, ids: readonly string[]): Set<string> {
  const found = new Set<string>();
  for (let start = 0; start < ids.length; start += idsPerQuestion) {
    const asked: SqlValue[] = ids.slice(start, start + idsPerQuestion);
    const marks = asked.map(() => '?').join(',');
    const rows = database.selectAll<{ id: string }>(`SELECT id FROM "${table}" WHERE id IN (${marks})`, asked);
    for (const { id } of rows) found.add(id);
  }
  return found;
}

/** A number that is free here. Those that this device gives on the same day come after it. */
function takeNumber(database: AppDatabase, table: 'receivables' | 'payables', number: string): string {
  const similar = database.selectAll<{ number: string }>(
    `SELECT number FROM "${table}" WHERE number = ? OR number LIKE ?`,
    [number, `${number}-BU%`],
  );
  const [, prefix, year, month, day, count] = /^(.+)-(\d{4})(\d{2})(\d{2})-(\d+)$/.exec(number) ?? [];
  if (prefix !== undefined) {
    raiseCounter(database, `${prefix}:${year}-${month}-${day}`, Number(count));
  }
  return freeMovedNumber(number, new Set(similar.map((document) => document.number)));
}
