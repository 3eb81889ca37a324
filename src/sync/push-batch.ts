import * as v from 'valibot';
import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { uuidV7 } from '../core/ids.ts';
import { readJson } from '../core/json.ts';
import type { Change, PushAnswer } from '../core/server-api/sync.ts';
import { sumOf } from '../core/sum-of.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';
import { isoUtc } from '../core/time.ts';
import { millisecondsOf } from './merge-rows.ts';
import { noteAllSent, unsentChanges } from './outbox.ts';
import { rowKeyValues, type SyncedTable, selectRowByKey, syncedTables } from './synced-tables.ts';

/** What goes to the server at once. */
export interface PushBatch {
  id: string;
  changes: Change[];
  /** The queued rows that it answers for, each up to its last entry. */
  covered: { table: string; rowId: string; lastEntry: number }[];
  /** Those of them that no server takes, and that would only keep the others waiting. */
  refused: PushAnswer['ignored'];
  /** False when more is waiting. */
  isLast: boolean;
}

/** On an average, in letters: few rows may be large ones. */
const textPerRow = 1000;
/** The server keeps no row over 1 MB. */
const mostTextOfRow = 1_000_000;

/** The rows that have waited longest, as they are now. */
export function buildPushBatch(database: AppDatabase): PushBatch {
  const { rowsAtOnce } = loadSyncSettings(database);
  const queued = database.selectAll<{ table: string; rowId: string; lastEntry: number; at: string }>(
    `SELECT table_name AS "table", row_id AS rowId,
       (SELECT max(id) FROM sync_outbox WHERE table_name = o.table_name AND row_id = o.row_id) AS lastEntry,
       (SELECT max(at) FROM sync_outbox WHERE table_name = o.table_name AND row_id = o.row_id) AS at
     FROM sync_outbox o WHERE NOT EXISTS (
       SELECT 1 FROM sync_outbox WHERE table_name = o.table_name AND row_id = o.row_id AND id < o.id)
     ORDER BY id LIMIT ?`,
    [rowsAtOnce],
  );
  const batch: PushBatch = { id: uuidV7(), changes: [], covered: [], refused: [], isLast: queued.length < rowsAtOnce };
  let text = 0;
  for (const { table: name, rowId, lastEntry, at } of queued) {
    const table = syncedTables(database).get(name);
    const change = table && currentState(database, table, rowId, at);
    const length = change?.data ? lengthOf(change.data) : 0;
    if (length > mostTextOfRow) {
      batch.refused.push({ table: name, reason: 'INVALID' });
    } else {
      text += length;
      if (text > rowsAtOnce * textPerRow && batch.changes.length > 0) return { ...batch, isLast: false };
      if (change) batch.changes.push(change);
    }
    batch.covered.push({ table: name, rowId, lastEntry });
  }
  return batch;
}

/**
 * The same rows for a server that went back to a backup. By now the outbox also tells when their other parts were changed,
 * which it may have forgotten. What was deleted meanwhile follows with the next batch.
 */
export const readAgain = (database: AppDatabase, changes: readonly Change[]): Change[] =>
  changes.map((change) => {
    const table = syncedTables(database).get(change.table);
    const now = table && currentState(database, table, change.id, change.updatedAt);
    return now?.op === change.op ? now : change;
  });

function currentState(database: AppDatabase, table: SyncedTable, rowId: string, at: string): Change {
  const key = rowKeyValues(table, rowId);
  const row = key && selectRowByKey(database, table, key);
  if (!row) return { table: table.name, id: rowId, op: 'DELETE', updatedAt: at, data: null };
  const updatedAt = typeof row.updated_at === 'string' && row.updated_at !== '' ? row.updated_at : at;
  const data = { ...readRowExtras(database, table.name, rowId), ...row };
  const change: Change = { table: table.name, id: rowId, op: 'UPSERT', updatedAt, data };
  return table.rules.merge?.parts ? { ...change, ...unsentChanges(database, table, rowId) } : change;
}

/** Deletions, and rows that don't tell their time, are noted as later than this, whatever the clock says by then. */
export function noteSending(database: AppDatabase, { changes }: PushBatch): void {
  database.executeQuietly(
    `INSERT INTO sync_flags (key, value) VALUES ('sent_at', ?)
     ON CONFLICT (key) DO UPDATE SET value = max(value, excluded.value)`,
    [isoUtc(new Date(Math.max(...changes.map(({ updatedAt }) => millisecondsOf(updatedAt) ?? 0))))],
  );
}

/** What newer versions keep in a row and this one doesn't know. */
function readRowExtras(database: AppDatabase, table: string, rowId: string): Record<string, unknown> {
  const extras = database.selectOne<{ data_json: string }>(
    'SELECT data_json FROM sync_row_extras WHERE table_name = ? AND row_id = ?',
    [table, rowId],
  );
  return readJson(extras?.data_json, v.record(v.string(), v.unknown())) ?? {};
}

const lengthOf = (data: Readonly<Record<string, unknown>>): number =>
  sumOf(Object.values(data).map((value) => (typeof value === 'string' ? value.length : 0)));

/** A large row can't be sent in parts, so a weak line has longer for it. After five minutes no server listens any more. */
export function secondsToSend({ changes }: PushBatch): number {
  const [first] = changes;
  const text = changes.length === 1 && first?.data ? lengthOf(first.data) : 0;
  return Math.min(Math.max(Math.ceil(text / 1000), 30), 300);
}

/** Takes what was sent out of the queue; what has been changed since then stays. */
export function acknowledgePushed(database: AppDatabase, { covered }: Pick<PushBatch, 'covered'>): void {
  runInTransaction(database, () => {
    for (const { table, rowId, lastEntry } of covered) {
      const sent: SqlValue[] = [table, rowId, lastEntry];
      database.execute('DELETE FROM sync_outbox WHERE table_name = ? AND row_id = ? AND id <= ?', sent);
    }
    noteAllSent(database);
  });
}
