import { nowIso } from '../src/core/time.ts';
import type { Database, Queries } from './database/database.ts';
import { quotaOf } from './room.ts';
import type { ServerSettings } from './settings.ts';

export interface ListedStore {
  id: string;
  /** What the shop calls itself. */
  name: string | null;
  bytes: number;
  openedAt: string;
  /** When one of its devices last synced or, where the shop only stands on the map, spoke for its page. */
  heardAt: string | null;
}

const nameOfStore = `(SELECT left(max(data->>'name'), 40) FROM changes
  WHERE store_id = stores.id AND table_name = 'business_profile')`;

/** All stores, the largest first. */
export const listStores = ({ query }: Queries): Promise<ListedStore[]> =>
  query(
    `WITH kept AS (
       SELECT store_id, coalesce(bytes, octet_length(data::text), 0) AS bytes FROM changes
       UNION ALL SELECT store_id, bytes FROM photos
       UNION ALL SELECT store_id, octet_length(contact::text) FROM contacts
       UNION ALL SELECT store_id, octet_length(page::text) FROM public_outlets
     ), sizes AS (SELECT store_id, sum(bytes)::bigint AS bytes FROM kept GROUP BY store_id)
     SELECT id, coalesce(sizes.bytes, 0) AS bytes, created_at AS "openedAt",
       greatest(
         (SELECT max(greatest(last_push_at, last_pull_at)) FROM devices WHERE store_id = stores.id),
         (SELECT max(heard_at) FROM public_outlets WHERE store_id = stores.id)
       ) AS "heardAt",
       ${nameOfStore} AS name
     FROM stores LEFT JOIN sizes ON store_id = stores.id ORDER BY 2 DESC, created_at`,
  );

const isAlmostFull = 0.8;

/** Names those that have used most of their room: once it is full, their phones can send nothing more. */
export async function warnOfFullStores({ query }: Queries, settings: ServerSettings): Promise<void> {
  const stores = await query<{ id: string; name: string | null; bytes: number; since: string }>(
    `SELECT id, ${nameOfStore} AS name, bytes, created_at AS since FROM stores WHERE bytes >= $1 ORDER BY bytes DESC`,
    [Math.floor(isAlmostFull * quotaOf(settings, nowIso()))],
  );
  for (const { id, name, bytes, since } of stores) {
    const quota = quotaOf(settings, since);
    if (bytes < isAlmostFull * quota) continue;
    const used = `${(bytes / 1e9).toFixed(1)} of ${quota / 1e9} GB`;
    console.warn(`${id} ${JSON.stringify(name ?? '')} has used ${used}: see STORE_GB in docs/server.md`);
  }
}

/** Where the server keeps what belongs to a store. Problem reports stay: they belong to who has made them. */
const tables = [
  ...['devices', 'tokens', 'join_codes', 'changes', 'answer_tries', 'claims', 'photos', 'whatsapp_settings'],
  ...['sent_messages', 'device_reports', 'device_errors', 'contacts', 'public_outlets'],
];

/**
 * The built-in Postgres writes to its log all that it removes. A full disk has no room there for a whole shop, and without that
 * room the server wouldn't start any more. So what takes most of it goes first, in steps.
 */
export async function removeInSteps({ query }: Queries, storeId: string): Promise<void> {
  for (const [table, rowsAtOnce] of [
    ['photos', 20],
    ['changes', 2000],
  ]) {
    const next = `SELECT ctid FROM ${table} WHERE store_id = $1 LIMIT ${rowsAtOnce}`;
    const remove = `DELETE FROM ${table} WHERE ctid = ANY (ARRAY(${next})) RETURNING 1`;
    while ((await query(remove, [storeId])).length > 0) await query('CHECKPOINT');
  }
}

/** False when there is no such store. */
export const removeStore = (database: Database, storeId: string): Promise<boolean> =>
  database.transaction(async ({ query }) => {
    const removed = await query('DELETE FROM stores WHERE id = $1 RETURNING id', [storeId]);
    for (const table of tables) await query(`DELETE FROM ${table} WHERE store_id = $1`, [storeId]);
    return removed.length > 0;
  });
