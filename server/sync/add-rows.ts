/*
 * Writes changes that come from the server itself into a store's log, where its devices find them.
 * Both functions first call lockLog for the newest number and the size in bytes, then number their
 * rows onwards from there and hand rows and new totals to writeRows together. The rows carry no
 * deviceId and are marked as sent by the server.
 */
import type { Change } from '../../src/core/server-api/sync.ts';
import { sumOf } from '../../src/core/sum-of.ts';
import { nowIso } from '../../src/core/time.ts';
import { nextUpdatedAt, wholeRow } from '../../src/sync/merge-rows.ts';
import type { Queries } from '../database/database.ts';
import { type KeptRow, lockLog, readRows, withSize, writeRows } from './store-log.ts';

/** Gives all devices of a store new rows that none of them has made. */
export async function addRows(
  queries: Queries,
  storeId: string,
  rows: readonly { table: string; data: { id: string } }[],
): Promise<void> {
  const { newest, bytes } = await lockLog(queries, storeId);
  const updatedAt = nowIso();
  // With newest at 7, three rows get 8, 9 and 10, and newest becomes 10.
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

/** Changes some columns of rows for all devices of a store, as somebody says who doesn't share them any more. */
export async function changeRows(
  queries: Queries,
  storeId: string,
  rows: readonly Pick<Change, 'table' | 'id'>[],
  columns: Readonly<Record<string, unknown>>,
): Promise<void> {
  const { newest, bytes } = await lockLog(queries, storeId);
  // Rows that the store doesn't have or that are deleted are skipped, not created.
  const known = [...(await readRows(queries, storeId, rows)).values()].filter(({ data }) => data !== null);
  const changed = known.map((row, index) => {
    const updatedAt = nextUpdatedAt(row.updatedAt, nowIso());
    // Only the given columns get the new time; the others keep theirs from row.changedAt.
    const times = Object.fromEntries(Object.keys(columns).map((column) => [column, updatedAt]));
    return withSize({
      ...row,
      data: { ...row.data, ...columns, updated_at: updatedAt },
      updatedAt,
      seq: newest + 1 + index,
      deviceId: null,
      sentBy: 'server',
      changedAt: { ...row.changedAt, ...times },
    });
  });
  const sizeOf = (sized: readonly KeptRow[]) => sumOf(sized.map((row) => row.bytes));
  // The changed rows replace the known ones, so only the difference counts: 1000 bytes with a row
  // growing from 100 to 120 become 1020.
  await writeRows(queries, storeId, changed, {
    newest: newest + changed.length,
    bytes: bytes + sizeOf(changed) - sizeOf(known),
  });
}
