import type { AppDatabase } from '../core/database/database.ts';
import type { SqlRow } from '../core/database/statement.ts';
import { runWithoutForeignKeys } from '../core/database/transaction.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { noteDeletion } from './deleted-rows.ts';
import {
  endingPart,
  hasEnded,
  millisecondsOf,
  type PartTimes,
  type RowData,
  takeParts,
  timeOfPart,
  wholeRow,
} from './merge-rows.ts';
import { unsentChanges } from './outbox.ts';
import { notePartChanges } from './part-changes.ts';
import { idsByTable, writeAndRecount } from './stored-sums.ts';
import type { PulledChange } from './sync-calls.ts';
import { rowIdOf, rowKeyValues, type SyncedTable, sameKeySql, selectRowByKey, syncedTables } from './synced-tables.ts';
import { writeUnderFreeNames } from './taken-names.ts';
import { forgetRow, isRefusedRow, writePulledRow } from './write-row.ts';

/** What became of some pulled changes. */
export interface ApplyCounts {
  applied: number;
  skipped: number;
  /** Left out: the database can't hold them. */
  refused: number;
}

/** Writes what other devices have changed: all of it or nothing. */
export function applyPulledChanges(database: AppDatabase, changes: readonly PulledChange[]): ApplyCounts {
  const counts: ApplyCounts = { applied: 0, skipped: 0, refused: 0 };
  const applyAll = () => {
    for (const change of changes) counts[applyChange(database, change)]++;
  };
  runWithoutForeignKeys(database, () =>
    writeSilently(database, () => writeAndRecount(database, idsByTable(changes), applyAll)),
  );
  return counts;
}

/**
 * What the server has counts, without a look at the clocks. Only what it hasn't heard of yet stays as it is here, and
 * once it has, its answer counts.
 */
function applyChange(database: AppDatabase, change: PulledChange): keyof ApplyCounts {
  const table = syncedTables(database).get(change.table);
  if (!table) return 'skipped';
  const data = change.op === 'UPSERT' ? change.data : null;
  const key = keyOf(table, change.id, data);
  if (!key || !isShared(table, key)) return 'skipped';

  const unsent = unsentChanges(database, table, rowIdOf(key));
  if (unsent && wholeRow in unsent.changedAt) return 'skipped';
  const local = selectRowByKey(database, table, key);
  try {
    if (!data) {
      if (local) database.execute(`DELETE FROM "${table.name}" WHERE ${sameKeySql(table)}`, key);
      else noteDeletion(database, table, rowIdOf(key), change.updatedAt);
      forgetRow(database, table, rowIdOf(key));
      return 'applied';
    }
    if (change.changedAt && table.rules.merge?.parts) {
      notePartChanges(database, table.name, rowIdOf(key), change.changedAt);
    }
    const pulled = { ...data, ...keyFields(table, key) };
    return takeOver(database, table, local && unsent ? withUnsent(table, pulled, local, unsent.changedAt) : pulled);
  } catch (error) {
    if (isRefusedRow(error)) return 'refused';
    throw error;
  }
}

/** A pulled row with what was changed here since: that is later than both versions. */
function withUnsent({ rules }: SyncedTable, pulled: RowData, local: SqlRow, changedAt: PartTimes): RowData {
  const end = hasEnded(rules, pulled) ? endingPart(rules) : null;
  const merged = takeParts(rules, pulled, local, (part) => part !== end && timeOfPart(rules, changedAt, part) !== null);
  const isLater = (millisecondsOf(local.updated_at) ?? 0) > (millisecondsOf(pulled.updated_at) ?? 0);
  return isLater ? { ...merged, updated_at: local.updated_at } : merged;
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

function takeOver(database: AppDatabase, table: SyncedTable, row: RowData): keyof ApplyCounts {
  if (table.name === 'business_profile' && !isOldestProfile(database, row)) return 'skipped';
  try {
    writePulledRow(database, table, row);
  } catch (error) {
    if (!isRefusedRow(error)) throw error;
    writeUnderFreeNames(database, table, row);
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
