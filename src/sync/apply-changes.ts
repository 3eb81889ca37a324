import type { AppDatabase } from '../core/database/database.ts';
import type { SqlRow } from '../core/database/statement.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { compareText } from '../core/texts.ts';
import { mergeRows, millisecondsOf, nextUpdatedAt, type RowData } from './merge-rows.ts';
import { idsByTable, writeAndRecount } from './stored-sums.ts';
import type { PulledChange } from './sync-calls.ts';
import { rowIdOf, rowKeyValues, type SyncedTable, sameKeySql, selectRowByKey, syncedTables } from './synced-tables.ts';
import { writeUnderFreeNames } from './taken-names.ts';
import { forgetRowExtras, isRefusedRow, writeMergedRow, writePulledRow } from './write-row.ts';

/** What became of some pulled changes. */
export interface ApplyCounts {
  applied: number;
  skipped: number;
  /** Left out: the database can't hold them. */
  refused: number;
}

/**
 * Writes what other devices have changed: all of it or nothing. The rows come in any order, so nobody asks meanwhile
 * whether those that they refer to are there.
 */
export function applyPulledChanges(
  database: AppDatabase,
  changes: readonly PulledChange[],
  ownDeviceId: string | null,
): ApplyCounts {
  const counts: ApplyCounts = { applied: 0, skipped: 0, refused: 0 };
  if (changes.length === 0) return counts;
  // Inside a transaction this would do nothing.
  database.execute('PRAGMA foreign_keys = OFF');
  try {
    const applyAll = () => {
      for (const change of changes) counts[applyChange(database, change, ownDeviceId)]++;
    };
    runInTransaction(database, () =>
      writeSilently(database, () => writeAndRecount(database, idsByTable(changes), applyAll)),
    );
  } finally {
    database.execute('PRAGMA foreign_keys = ON');
  }
  return counts;
}

/** All devices decide by the same rules, and the first that fits decides: their order matters. */
function applyChange(database: AppDatabase, change: PulledChange, ownDeviceId: string | null): keyof ApplyCounts {
  const table = syncedTables(database).get(change.table);
  if (!table) return 'skipped';
  const data = change.op === 'UPSERT' ? change.data : null;
  const key = keyOf(table, change.id, data);
  if (!key || !isShared(table, key)) return 'skipped';

  const local = selectRowByKey(database, table, key);
  const isOwn = ownDeviceId !== null && change.deviceId === ownDeviceId;
  const pendingOp = latestPendingOp(database, table, rowIdOf(key));
  // What this device has sent it still has, or has changed since. Only after a backup was restored is the server ahead,
  // which rows without a time can't tell by themselves.
  if (isOwn && (pendingOp || (local && table.columns.has('updated_at')))) return 'skipped';
  if (data && !local && pendingOp === 'DELETE') return 'skipped';

  const localWins = local !== null && !isOwn && isLater(table, local, change, ownDeviceId);
  const { terminal, sticky = [] } = table.merge;
  try {
    if (local && !isOwn) {
      const later = () => nextUpdatedAt(local.updated_at, change.updatedAt);
      if (change.op === 'DELETE' && sticky.some((column) => local[column] !== null)) {
        writeMergedRow(database, table, local, later());
        return 'applied';
      }
      const merged = data && (terminal || sticky.length > 0) ? mergeRows(table, local, data, localWins) : null;
      if (merged) {
        writeMergedRow(database, table, merged, later());
        return 'applied';
      }
    }
    if (localWins) return 'skipped';
    if (data) return takeOver(database, table, { ...data, ...keyFields(table, key) }, change.updatedAt);
    if (local) database.execute(`DELETE FROM "${table.name}" WHERE ${sameKeySql(table)}`, key);
    forgetRowExtras(database, table.name, rowIdOf(key));
    return 'applied';
  } catch (error) {
    if (isRefusedRow(error)) return 'refused';
    throw error;
  }
}

/** The data names its row itself; where it doesn't, the id does. */
function keyOf(table: SyncedTable, rowId: string, data: RowData | null): readonly string[] | null {
  const values = table.key.map((column) => data?.[column] ?? null);
  return values.every((value) => value !== null) ? values.map(String) : rowKeyValues(table, rowId);
}

const keyFields = (table: SyncedTable, key: readonly string[]): RowData =>
  Object.fromEntries(table.key.map((column, index) => [column, key[index]]));

function isShared({ key: columns, filter }: SyncedTable, key: readonly string[]): boolean {
  return !filter || filter.values.includes(key[columns.indexOf(filter.column)] as string);
}

const latestPendingOp = (database: AppDatabase, { name }: SyncedTable, rowId: string): string | null =>
  database.selectOne<{ op: string }>(
    'SELECT op FROM sync_outbox WHERE table_name = ? AND row_id = ? ORDER BY id DESC LIMIT 1',
    [name, rowId],
  )?.op ?? null;

/** Whether the version that is here beats the pulled one. Of two with the same time one must win, on every device. */
function isLater(table: SyncedTable, local: SqlRow, change: PulledChange, ownDeviceId: string | null): boolean {
  const here = table.columns.has('updated_at') ? millisecondsOf(local.updated_at) : null;
  const there = millisecondsOf(change.updatedAt);
  if (here === null || there === null) return false;
  return here > there || (here === there && compareText(change.deviceId ?? '', ownDeviceId ?? '') <= 0);
}

function takeOver(database: AppDatabase, table: SyncedTable, row: RowData, updatedAt: string): keyof ApplyCounts {
  if (table.name === 'business_profile' && !isOldestProfile(database, row)) return 'skipped';
  try {
    writePulledRow(database, table, row);
  } catch (error) {
    if (!isRefusedRow(error)) throw error;
    writeUnderFreeNames(database, table, row, updatedAt);
  }
  if (table.name === 'business_profile')
    database.execute('DELETE FROM business_profile WHERE id <> ?', [row.id as string]);
  return 'applied';
}

/** There is one business in a store. Where two devices have set up one each, the older goes on. */
function isOldestProfile(database: AppDatabase, { id, created_at }: RowData): boolean {
  const others = database.selectAll('SELECT created_at FROM business_profile WHERE id <> ?', [id as string]);
  const createdAt = millisecondsOf(created_at) ?? 0;
  return others.every((other) => (millisecondsOf(other.created_at) ?? 0) > createdAt);
}
