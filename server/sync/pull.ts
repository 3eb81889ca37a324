import { keptDays } from '../../src/core/kept-days.ts';
import type { PullAnswer } from '../../src/core/server-api/sync.ts';
import { isoUtc, nowIso } from '../../src/core/time.ts';
import { wholeRow } from '../../src/sync/merge-rows.ts';
import type { DeviceContext } from '../context.ts';
import { hasWayBack, requireRegistered, requireSamePast } from './devices.ts';
import { hasOwnTime, type LoggedRow } from './logged-row.ts';

export interface PullRequest {
  cursor: number;
  limit: number;
  /** The device's own versions up to here are left out. */
  ownMark: number;
  heardUpTo: number;
  /** All when left out. */
  tables?: string[];
}

/** One statement, so that the page, the mark and the log's end belong to one moment. A page ends after some 2 MB. */
const readPage = `
  SELECT stores.newest, devices.own_mark AS "ownMark", devices.heard_up_to AS "heardUpTo", page.*
  FROM stores JOIN devices ON devices.store_id = stores.id AND devices.id = $2
  LEFT JOIN LATERAL (
    SELECT * FROM (
      SELECT *, count(*) OVER () AS found, sum(size) OVER (ORDER BY seq) - size AS before
      FROM (
        SELECT table_name AS "table", row_id AS id, seq, op, updated_at AS "updatedAt", data, device_id AS "deviceId",
          changed_at AS "changedAt",
          coalesce(bytes, octet_length(data::text), 0) AS size
        FROM changes
        WHERE store_id = stores.id AND seq > $3 AND (device_id IS DISTINCT FROM $2 OR seq > $4)
          AND ($5::text[] IS NULL OR table_name = ANY($5))
        ORDER BY seq LIMIT $6
      ) next
    ) sized WHERE before < 2000000
  ) page ON true
  WHERE stores.id = $1
  ORDER BY page.seq`;

type PageRow = { newest: number; ownMark: number; heardUpTo: number } & (
  | (LoggedRow & { found: number })
  | { seq: null }
);

export async function pull(
  { database, device }: DeviceContext,
  { cursor, limit, ownMark, heardUpTo, tables }: PullRequest,
): Promise<PullAnswer> {
  requireRegistered(device);
  // One more than asked for tells whether there is more.
  const rows = await database.query<PageRow>(readPage, [
    device.storeId,
    device.id,
    cursor,
    ownMark,
    tables ?? null,
    limit + 1,
  ]);
  const [end] = rows;
  if (!end) throw new Error('The store of a known device is missing');
  requireSamePast(end, heardUpTo);
  // The log counts on from the clock.
  const oldest = Date.now() - keptDays.partChange * 86_400_000;
  const page = rows.filter((row) => row.seq !== null).slice(0, limit);
  const changes = page.map(({ table, id, seq, op, updatedAt, data, deviceId, changedAt }) => {
    // An own version after the mark: the device may have an older one, from a backup, and takes this as another's.
    const mayBeLost = deviceId === device.id && (op === 'DELETE' || hasOwnTime({ data }));
    const isKnown = deviceId !== null && !mayBeLost;
    // Else the row was changed as a whole, when it says.
    const isInParts = changedAt && (Object.keys(changedAt).length > 1 || changedAt[wholeRow] !== updatedAt);
    const change = { table, id, op, updatedAt, data, ...(isKnown && { deviceId }) };
    return isInParts && seq > oldest ? { ...change, changedAt } : change;
  });
  const last = page.at(-1);
  if (last && last.found > page.length)
    return { changes, nextCursor: last.seq, hasMore: true, ownMark: null, heardUpTo: null, hasWayBack: null };
  // Phones ask every half minute, and each write waits for the disk.
  await database.query(
    `UPDATE devices SET last_pull_at = $3, heard_up_to = greatest(heard_up_to, $5)
     WHERE store_id = $1 AND id = $2 AND (coalesce(last_pull_at, '') < $4 OR heard_up_to < $5)`,
    [device.storeId, device.id, nowIso(), isoUtc(new Date(Date.now() - 5 * 60_000)), tables ? 0 : end.newest],
  );
  // Some tables alone don't say that the device has all of its own.
  const marks = tables
    ? { ownMark: null, heardUpTo: null, hasWayBack: null }
    : {
        ownMark: end.ownMark,
        heardUpTo: Math.max(end.heardUpTo, end.newest),
        hasWayBack: await hasWayBack(database, device),
      };
  return { changes, nextCursor: end.newest, hasMore: false, ...marks };
}
