import * as v from 'valibot';
import type { Change, PushAnswer } from '../../src/core/server-api.ts';
import { nowIso } from '../../src/core/time.ts';
import type { Device, DeviceContext } from '../context.ts';
import type { Queries } from '../database/database.ts';
import { storableChange } from '../requests.ts';
import { requireRegistered } from './devices.ts';
import { type LoggedRow, takeChange } from './logged-row.ts';

const isStorable = (change: unknown): change is Change => v.is(storableChange, change);

/** Postgres can't look into a row in which a text holds the character 0 or half an emoji. */
function withReadableTexts(change: Change): Change {
  const json = JSON.stringify(change.data);
  const readable = json.replace(/\\(u0000|ud[89a-f]..|.)/g, (escaped, code) => (code.length > 1 ? '\ufffd' : escaped));
  return readable === json ? change : { ...change, data: JSON.parse(readable) };
}

/** A device forgets what it has sent, so only what can't be stored at all is left out. */
export async function push(
  { database, device }: DeviceContext,
  sent: { changes: unknown[]; ownMark: number | null },
): Promise<PushAnswer> {
  requireRegistered(device);
  const changes = sent.changes.filter(isStorable).map(withReadableTexts);
  const ignored: PushAnswer['ignored'] = sent.changes
    .filter((change) => !isStorable(change))
    .map((change) => ({ table: String((change as Change | null)?.table), reason: 'INVALID' }));

  return database.transaction(async (queries) => {
    const before = await lockLog(queries, device);
    const rows = await readRows(queries, device, changes);
    const taken = new Map<string, LoggedRow>();
    let { newest, ownMark } = before;
    for (const change of changes) {
      const key = keyOf(change);
      const result = takeChange(rows.get(key), change, device.id, newest + 1);
      if (!result) continue;
      newest += 1;
      rows.set(key, result.row);
      taken.set(key, result.row);
      if (result.isStale) ignored.push({ table: change.table, reason: 'STALE' });
      else if (result.row.deviceId === device.id) ownMark = newest;
    }
    if (taken.size > 0) {
      await writeRows(queries, device.storeId, [...taken.values()], newest);
    }
    await queries.query('UPDATE devices SET own_mark = $3, last_push_at = $4 WHERE store_id = $1 AND id = $2', [
      device.storeId,
      device.id,
      ownMark,
      nowIso(),
    ]);
    // A mark from before a lost answer or a restored backup stays: what came after it has to be pulled.
    return { ownMark: (sent.ownMark ?? 0) === before.ownMark ? ownMark : sent.ownMark, ignored };
  });
}

const keyOf = ({ table, id }: Pick<Change, 'table' | 'id'>): string => `${table}\0${id}`;

/** Pushes to a store wait for one another here, so its rows appear in the order of their numbers. */
async function lockLog({ query }: Queries, { storeId, id }: Device): Promise<{ newest: number; ownMark: number }> {
  const [log] = await query<{ newest: number; ownMark: number }>(
    `SELECT s.newest, d.own_mark AS "ownMark" FROM stores s JOIN devices d ON d.store_id = s.id
     WHERE s.id = $1 AND d.id = $2 FOR UPDATE`,
    [storeId, id],
  );
  if (!log) throw new Error('The store of a known device is missing');
  // Counting on from the clock keeps a log that was restored from a backup ahead of what devices have pulled.
  return { ...log, newest: Math.max(log.newest, Date.now()) };
}

async function readRows(
  { query }: Queries,
  { storeId }: Device,
  changes: readonly Change[],
): Promise<Map<string, LoggedRow>> {
  const rows = await query<LoggedRow>(
    `SELECT table_name AS "table", row_id AS id, seq, op, updated_at AS "updatedAt", data,
       device_id AS "deviceId", sent_by AS "sentBy", sent_at AS "sentAt",
       coalesce(changed_at, json_build_object('*', updated_at)) AS "changedAt"
     FROM unnest($2::text[], $3::text[]) AS sent (in_table, id), LATERAL (
       SELECT * FROM changes WHERE store_id = $1 AND table_name = in_table AND row_id = sent.id LIMIT 1
     ) found`,
    [storeId, changes.map(({ table }) => table), changes.map(({ id }) => id)],
  );
  return new Map(rows.map((row) => [keyOf(row), row]));
}

/** For who has locked the store's log; `newest` is the highest number among the rows. */
export async function writeRows(
  { query }: Queries,
  storeId: string,
  rows: readonly LoggedRow[],
  newest: number,
): Promise<void> {
  await query(
    `INSERT INTO changes (store_id, table_name, row_id, seq, op, updated_at, data, device_id, sent_by, sent_at,
       changed_at)
     SELECT $1, table_name, row_id, seq, op, updated_at, data::json, device_id, sent_by, sent_at::json,
       changed_at::json
     FROM unnest($2::text[], $3::text[], $4::bigint[], $5::text[], $6::text[], $7::text[], $8::text[], $9::text[],
       $10::text[], $11::text[]) AS taken (table_name, row_id, seq, op, updated_at, data, device_id, sent_by, sent_at,
       changed_at)
     ON CONFLICT (store_id, table_name, row_id) DO UPDATE SET seq = excluded.seq, op = excluded.op,
       updated_at = excluded.updated_at, data = excluded.data, device_id = excluded.device_id,
       sent_by = excluded.sent_by, sent_at = excluded.sent_at, changed_at = excluded.changed_at`,
    [
      storeId,
      rows.map(({ table }) => table),
      rows.map(({ id }) => id),
      rows.map(({ seq }) => seq),
      rows.map(({ op }) => op),
      rows.map(({ updatedAt }) => updatedAt),
      rows.map(({ data }) => data && JSON.stringify(data)),
      rows.map(({ deviceId }) => deviceId),
      rows.map(({ sentBy }) => sentBy),
      rows.map(({ sentAt }) => JSON.stringify(sentAt)),
      rows.map(({ changedAt }) => JSON.stringify(changedAt)),
    ],
  );
  await query('UPDATE stores SET newest = $2 WHERE id = $1', [storeId, newest]);
}
