import * as v from 'valibot';
import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { uuidV7 } from '../core/ids.ts';
import { readJson } from '../core/json.ts';
import type { Progress } from '../core/long-work.ts';
import type { Change } from '../core/server-api/sync.ts';
import { readMeta, writeMeta } from '../core/settings.ts';
import { isoUtc } from '../core/time.ts';
import { enqueueDeletions } from './deleted-rows.ts';
import { latestTimes, millisecondsOf, type PartTimes, wholeRow } from './merge-rows.ts';
import { rowKeyValues, type SyncedTable, selectRowByKey, syncedTables } from './synced-tables.ts';

/** How many rows wait to be sent, however often each was changed. */
export const pendingOutboxCount = (database: AppDatabase): number =>
  (
    database.selectOne('SELECT COUNT(*) AS n FROM (SELECT 1 FROM sync_outbox GROUP BY table_name, row_id)') as {
      n: number;
    }
  ).n;

export function clearOutbox(database: AppDatabase): void {
  database.execute(`DELETE FROM sync_outbox; DELETE FROM mobile_meta WHERE key = '${queuedTo}'`);
}

/** Where the device notes how far it has come with sending the whole store: up to which row it waits in the outbox. */
const queuedTo = 'outbox_queued_to';
const placeShape = v.object({ table: v.string(), row: v.number() });
const start = { table: '', row: 0 };
/** Then all of it does, until the server has it. */
const allQueued = 'all';

/** Whether the server may still be without something that only this device has. */
export const isSendingAll = (database: AppDatabase): boolean => readMeta(database, queuedTo) !== null;

const rowsPerStep = 2000;

/** Says that every row of the store must go to the server; `finishQueueing` puts them into the outbox. */
export function enqueueAllTables(database: AppDatabase): void {
  runInTransaction(database, () => {
    clearOutbox(database);
    writeMeta(database, queuedTo, JSON.stringify(start));
  });
}

/** Also goes on where the end of the app has cut it short. */
export function* finishQueueing(database: AppDatabase): Generator<Progress, void, void> {
  const place = readJson(readMeta(database, queuedTo), placeShape);
  if (!place) return;
  if (place.table === start.table) enqueueDeletions(database);
  const tables = [...syncedTables(database).values()];
  const first = Math.max(
    0,
    tables.findIndex(({ name }) => name === place.table),
  );
  for (const [index, table] of tables.entries()) {
    if (index < first) continue;
    const { last } = database.selectOne(`SELECT max(rowid) AS last FROM "${table.name}"`) as { last: number | null };
    for (let row = index === first ? place.row : 0; row < (last ?? 0); row += rowsPerStep) {
      runInTransaction(database, () => {
        enqueueRows(database, table, row, row + rowsPerStep);
        writeMeta(database, queuedTo, JSON.stringify({ table: table.name, row: row + rowsPerStep }));
      });
      yield { done: index, total: tables.length, text: 'Menyiapkan data toko' };
    }
  }
  writeMeta(database, queuedTo, allQueued);
}

function enqueueRows(
  database: AppDatabase,
  { name, key, filter, columns }: SyncedTable,
  after: number,
  upTo: number,
): void {
  const rowId = key.map((column) => `"${column}"`).join(" || '|' || ");
  const ownTime = columns.has('updated_at') ? "nullif(updated_at, '')" : 'NULL';
  // Where nothing says that a row was changed, it never was: whoever has changed it knows better.
  const never = isoUtc(new Date(0));
  const shared = filter ? ` AND "${filter.column}" IN (SELECT value FROM json_each(?))` : '';
  database.execute(
    `INSERT INTO sync_outbox (table_name, row_id, op, at, parts)
     SELECT '${name}', ${rowId}, 'UPSERT', coalesce(changed.at, ${ownTime}, ?), nullif(changed.parts, '${wholeRow}')
     FROM "${name}" row LEFT JOIN part_changes changed ON changed.table_name = '${name}' AND changed.row_id = ${rowId}
     WHERE row.rowid > ? AND row.rowid <= ?${shared}`,
    [never, after, upTo, ...(filter ? [JSON.stringify(filter.values)] : [])],
  );
}

/** What goes to the server at once. */
export interface PushBatch {
  id: string;
  changes: Change[];
  /** The queued rows that it answers for, each up to its last entry. */
  covered: { table: string; rowId: string; lastEntry: number }[];
  /** False when more is waiting. */
  isLast: boolean;
}

const mostRows = 500;
/** In letters. A weak connection must be able to carry a batch in time, or it would be sent again for ever. */
const mostText = 500_000;

/** The rows that have waited longest, as they are now. */
export function buildPushBatch(database: AppDatabase): PushBatch {
  const queued = database.selectAll<{ table: string; rowId: string; lastEntry: number; at: string }>(
    `SELECT table_name AS "table", row_id AS rowId,
       (SELECT max(id) FROM sync_outbox WHERE table_name = o.table_name AND row_id = o.row_id) AS lastEntry,
       (SELECT max(at) FROM sync_outbox WHERE table_name = o.table_name AND row_id = o.row_id) AS at
     FROM sync_outbox o WHERE NOT EXISTS (
       SELECT 1 FROM sync_outbox WHERE table_name = o.table_name AND row_id = o.row_id AND id < o.id)
     ORDER BY id LIMIT ?`,
    [mostRows],
  );
  const batch: PushBatch = { id: uuidV7(), changes: [], covered: [], isLast: queued.length < mostRows };
  let text = 0;
  for (const { table: name, rowId, lastEntry, at } of queued) {
    const table = syncedTables(database).get(name);
    const change = table && currentState(database, table, rowId, at);
    text += change?.data ? lengthOf(change.data) : 0;
    if (text > mostText && batch.changes.length > 0) return { ...batch, isLast: false };
    if (change) batch.changes.push(change);
    batch.covered.push({ table: name, rowId, lastEntry });
  }
  return batch;
}

function currentState(database: AppDatabase, table: SyncedTable, rowId: string, at: string): Change {
  const key = rowKeyValues(table, rowId);
  const row = key && selectRowByKey(database, table, key);
  if (!row) return { table: table.name, id: rowId, op: 'DELETE', updatedAt: at, data: null };
  const updatedAt = typeof row.updated_at === 'string' && row.updated_at !== '' ? row.updated_at : at;
  const data = { ...readRowExtras(database, table.name, rowId), ...row };
  const change: Change = { table: table.name, id: rowId, op: 'UPSERT', updatedAt, data };
  return table.rules.merge?.parts ? { ...change, ...unsentChanges(database, table, rowId) } : change;
}

/** What the server hasn't heard of a row yet: null when it knows all. */
export function unsentChanges(
  database: AppDatabase,
  { name }: SyncedTable,
  rowId: string,
): (Pick<Change, 'formerAt'> & { changedAt: PartTimes }) | null {
  const entries = database.selectAll<{ parts: string | null; at: string; formerAt: string | null }>(
    `SELECT parts, at, former_at AS formerAt FROM sync_outbox WHERE table_name = ? AND row_id = ? ORDER BY id`,
    [name, rowId],
  );
  const [first] = entries;
  if (!first) return null;
  const changedAt = entries
    .map(({ parts, at }) => (parts === null ? [wholeRow] : parts.split('\n').filter(Boolean)).map((part) => [part, at]))
    .reduce<PartTimes>((latest, times) => latestTimes(latest, Object.fromEntries(times)), {});
  return { changedAt, ...(first.formerAt !== null && { formerAt: first.formerAt }) };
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
  Object.values(data).reduce<number>((sum, value) => sum + (typeof value === 'string' ? value.length : 0), 0);

/** Takes what was sent out of the queue; what has been changed since then stays. */
export function acknowledgePushed(database: AppDatabase, { covered }: Pick<PushBatch, 'covered'>): void {
  runInTransaction(database, () => {
    for (const { table, rowId, lastEntry } of covered) {
      const sent: SqlValue[] = [table, rowId, lastEntry];
      database.execute('DELETE FROM sync_outbox WHERE table_name = ? AND row_id = ? AND id <= ?', sent);
    }
    if (readMeta(database, queuedTo) === allQueued && !database.selectOne('SELECT 1 FROM sync_outbox')) {
      clearOutbox(database);
    }
  });
}
