import type { Change } from '../../src/core/server-api.ts';
import { nowIso } from '../../src/core/time.ts';
import { wholeRow } from '../../src/sync/merge-rows.ts';
import type { Queries } from '../database/database.ts';
import { writeRows } from './push.ts';

/** Nobody else writes to the store until the transaction ends. Gives the number of its newest row. */
export async function lockStore({ query }: Queries, storeId: string): Promise<number> {
  const [store] = await query<{ newest: number }>('SELECT newest FROM stores WHERE id = $1 FOR UPDATE', [storeId]);
  // Counting on from the clock keeps a log that was restored from a backup ahead of what devices have pulled.
  return Math.max(store?.newest ?? 0, Date.now());
}

/** Gives all devices of a store new rows that none of them has made. */
export async function addRows(
  queries: Queries,
  storeId: string,
  rows: readonly { table: string; data: { id: string } }[],
): Promise<void> {
  const newest = await lockStore(queries, storeId);
  const updatedAt = nowIso();
  const logged = rows.map(({ table, data }, index) => ({
    ...({ table, id: data.id, op: 'UPSERT', updatedAt, data } satisfies Change),
    seq: newest + 1 + index,
    deviceId: null,
    sentBy: 'server',
    sentAt: {},
    changedAt: { [wholeRow]: updatedAt },
  }));
  await writeRows(queries, storeId, logged, newest + rows.length);
}
