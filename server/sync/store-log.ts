import type { Change } from '../../src/core/server-api/sync.ts';
import type { Queries } from '../database/database.ts';
import type { LoggedRow } from './logged-row.ts';

/** A row with the room that it takes. */
export type KeptRow = LoggedRow & { bytes: number };

export const withSize = (row: LoggedRow): KeptRow => ({ ...row, bytes: Buffer.byteLength(JSON.stringify(row)) });

interface LogEnd {
  /** The number of the newest row. */
  newest: number;
  /** What all rows of the store take. */
  bytes: number;
}

/** Nobody else writes to the store until the transaction ends, so its rows appear in the order of their numbers. */
export async function lockLog({ query }: Queries, storeId: string): Promise<LogEnd> {
  const [end] = await query<LogEnd>('SELECT newest, bytes FROM stores WHERE id = $1 FOR UPDATE', [storeId]);
  if (!end) throw new Error('The store of a known device is missing');
  // Counting on from the clock keeps a log that was restored from a backup ahead of what devices have pulled.
  return { ...end, newest: Math.max(end.newest, Date.now()) };
}

export async function readRows(
  { query }: Queries,
  storeId: string,
  changes: readonly Pick<Change, 'table' | 'id'>[],
): Promise<Map<string, KeptRow>> {
  const rows = await query<KeptRow>(
    `SELECT table_name AS "table", row_id AS id, seq, op, updated_at AS "updatedAt", data,
       device_id AS "deviceId", sent_by AS "sentBy", sent_at AS "sentAt",
       coalesce(changed_at, json_build_object('*', updated_at)) AS "changedAt", coalesce(bytes, 0) AS bytes
     FROM unnest($2::text[], $3::text[]) AS sent (in_table, id), LATERAL (
       SELECT * FROM changes WHERE store_id = $1 AND table_name = in_table AND row_id = sent.id LIMIT 1
     ) found`,
    [storeId, changes.map(({ table }) => table), changes.map(({ id }) => id)],
  );
  return new Map(rows.map((row) => [keyOf(row), row]));
}

export const keyOf = ({ table, id }: Pick<Change, 'table' | 'id'>): string => `${table}\0${id}`;

/** For who has locked the log, and says where it ends now. */
export async function writeRows(
  { query }: Queries,
  storeId: string,
  rows: readonly KeptRow[],
  { newest, bytes }: LogEnd,
): Promise<void> {
  await query(
    `INSERT INTO changes (store_id, table_name, row_id, seq, op, updated_at, data, device_id, sent_by, sent_at,
       changed_at, bytes)
     SELECT $1, table_name, row_id, seq, op, updated_at, data::json, device_id, sent_by, sent_at::json,
       changed_at::json, bytes
     FROM unnest($2::text[], $3::text[], $4::bigint[], $5::text[], $6::text[], $7::text[], $8::text[], $9::text[],
       $10::text[], $11::text[], $12::int[]) AS taken (table_name, row_id, seq, op, updated_at, data, device_id,
       sent_by, sent_at, changed_at, bytes)
     ON CONFLICT (store_id, table_name, row_id) DO UPDATE SET seq = excluded.seq, op = excluded.op,
       updated_at = excluded.updated_at, data = excluded.data, device_id = excluded.device_id,
       sent_by = excluded.sent_by, sent_at = excluded.sent_at, changed_at = excluded.changed_at, bytes = excluded.bytes`,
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
      rows.map(({ bytes }) => bytes),
    ],
  );
  await query('UPDATE stores SET newest = $2, bytes = $3 WHERE id = $1', [storeId, newest, bytes]);
}
