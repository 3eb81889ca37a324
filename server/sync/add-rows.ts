import type { Change } from '../../src/core/server-api/sync.ts';
import { sumOf } from '../../src/core/sum-of.ts';
import { nowIso } from '../../src/core/time.ts';
import { wholeRow } from '../../src/sync/merge-rows.ts';
import type { Queries } from '../database/database.ts';
import { lockLog, withSize, writeRows } from './store-log.ts';

/** Gives all devices of a store new rows that none of them has made. */
export async function addRows(
  queries: Queries,
  storeId: string,
  rows: readonly { table: string; data: { id: string } }[],
): Promise<void> {
  const { newest, bytes } = await lockLog(queries, storeId);
  const updatedAt = nowIso();
  const logged = rows.map(({ table, data }, index) =>
    withSize({
      ...({ table, id: data.id, op: 'UPSERT', updatedAt, data } satisfies Change),
      seq: newest + 1 + index,
      deviceId: null,
      sentBy: 'server',
      sentAt: {},
      changedAt: { [wholeRow]: updatedAt },
    }),
  );
  const added = sumOf(logged.map((row) => row.bytes));
  await writeRows(queries, storeId, logged, { newest: newest + rows.length, bytes: bytes + added });
}
