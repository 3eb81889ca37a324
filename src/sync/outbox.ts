import * as v from 'valibot';
import type { AppDatabase, SqlValue } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { readJson } from '../core/json.ts';
import type { Progress } from '../core/long-work.ts';
import { rowIdSql } from '../core/schema/change-triggers.ts';
import type { Change } from '../core/server-api/sync.ts';
import { readMeta, writeMeta } from '../core/settings.ts';
import { isoUtc } from '../core/time.ts';
import { enqueueDeletions } from './deleted-rows.ts';
import { latestTimes, type PartTimes, wholeRow } from './merge-rows.ts';
import { syncHooks } from './sync-hooks.ts';
import { type SyncedTable, syncedTables } from './synced-tables.ts';

/** How many rows wait to be sent, however often each was changed. */
export const pendingOutboxCount = (database: AppDatabase): number =>
  (
    database.selectOne('SELECT COUNT(*) AS n FROM (SELECT 1 FROM sync_outbox GROUP BY table_name, row_id)') as {
      n: number;
    }
  ).n;

/** Another one than before tells that something was queued since. */
export const lastQueued = (database: AppDatabase): unknown =>
  database.selectOne('SELECT max(id) AS id FROM sync_outbox')?.id;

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

/** Where nothing is left of the whole store that was queued, the server has it. */
export function noteAllSent(database: AppDatabase): void {
  if (readMeta(database, queuedTo) !== allQueued) return;
  if (!database.selectOne('SELECT 1 FROM sync_outbox')) clearOutbox(database);
}

const rowsPerStep = 2000;

/** Says that every row of the store must go to the server; `finishQueueing` puts them into the outbox. */
export function enqueueAllTables(database: AppDatabase): void {
  runInTransaction(database, () => {
    clearOutbox(database);
    writeMeta(database, queuedTo, JSON.stringify(start));
    for (const hook of syncHooks()) hook.sendAgain?.(database);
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
        enqueueRows(database, table, 'row.rowid > ? AND row.rowid <= ?', [row, row + rowsPerStep]);
        writeMeta(database, queuedTo, JSON.stringify({ table: table.name, row: row + rowsPerStep }));
      });
      yield { done: index, total: tables.length, text: 'Menyiapkan data toko' };
    }
  }
  writeMeta(database, queuedTo, allQueued);
}

/** After the server went back to a backup: all that this device has exchanged with it since that place in its log. */
export function* enqueueExchanged(database: AppDatabase, place: number): Generator<Progress, void, void> {
  const later = 'FROM exchanged_rows WHERE up_to > ?';
  enqueueDeletions(database, `(table_name, row_id) IN (SELECT table_name, row_id ${later})`, [place]);
  const tables = [...syncedTables(database).values()];
  for (const [index, table] of tables.entries()) {
    const ids = `SELECT row_id ${later} AND table_name = '${table.name}'`;
    enqueueRows(database, table, `${rowIdSql(table.rules, 'row')} IN (${ids})`, [place]);
    yield { done: index, total: tables.length, text: 'Menyiapkan data toko' };
  }
  writeMeta(database, queuedTo, allQueued);
  for (const hook of syncHooks()) hook.sendAgain?.(database);
}

/** Those rows of a table, named "row", for which a condition holds. */
function enqueueRows(
  database: AppDatabase,
  { name, filter, columns, rules }: SyncedTable,
  condition: string,
  values: readonly SqlValue[],
): void {
  const rowId = rowIdSql(rules, 'row');
  const ownTime = columns.has('updated_at') ? "nullif(updated_at, '')" : 'NULL';
  // Where nothing says that a row was changed, it never was: whoever has changed it knows better.
  const never = isoUtc(new Date(0));
  const shared = filter ? ` AND "${filter.column}" IN (SELECT value FROM json_each(?))` : '';
  database.execute(
    `INSERT INTO sync_outbox (table_name, row_id, op, at, parts)
     SELECT '${name}', ${rowId}, 'UPSERT', coalesce(changed.at, ${ownTime}, ?), nullif(changed.parts, '${wholeRow}')
     FROM "${name}" row LEFT JOIN part_changes changed ON changed.table_name = '${name}' AND changed.row_id = ${rowId}
     WHERE ${condition}${shared}`,
    [never, ...values, ...(filter ? [JSON.stringify(filter.values)] : [])],
  );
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
  // Where each part has its time, the server needn't take this one for those that it doesn't know.
  if (first.formerAt === null || wholeRow in changedAt) return { changedAt };
  return { changedAt, formerAt: first.formerAt };
}
