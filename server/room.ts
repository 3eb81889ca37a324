import { daysAgo } from '../src/core/time.ts';
import type { Device, ServerContext } from './context.ts';
import type { Queries } from './database/database.ts';
import { RateLimit } from './rate-limit.ts';
import { Refusal } from './refusal.ts';
import type { ServerSettings } from './settings.ts';

/** Anybody can open a store. One that has lasted for so long is a shop. */
const provenDays = 30;

const isShop = (storeSince: string): boolean => storeSince <= daysAgo(provenDays);

export const isProven = (device: Device | null): device is Device => device !== null && isShop(device.storeSince);

/** Three times what a store has after five very busy years: 200,000 sales and 100,000 check-ins of some 6.5 kB. And its photos. */
const youngStoreBytes = 8_000_000_000;

/** How much a store may keep here. */
export const quotaOf = ({ storeBytes }: ServerSettings, storeSince: string): number =>
  isShop(storeSince) ? storeBytes : Math.min(storeBytes, youngStoreBytes);

const full = ['SERVER_FULL', 'Ruang server sedang penuh. Data tetap aman di HP ini dan dikirim lagi nanti.'] as const;
export const serverIsFull = () => new Refusal(507, ...full);

const reservedBytes = 100_000_000;
/** The log of changes, the table and its indexes each get what is written. */
const copies = 4;
let expectedBytes = 0;

/** Once the share of young stores is full, each network can still send what a few busy shops sell in a day. */
const beyondShare = new RateLimit(20_000_000, 24 * 3600, full);

/**
 * Writes so much, as long as the disk has room for it: a Postgres whose disk is full stops, for all shops. The last tenth
 * belongs to those that have been here for long.
 */
export async function withRoom<Result>(
  { database, disk }: ServerContext,
  device: Device | null,
  bytes: number,
  write: () => Promise<Result>,
  network = '',
): Promise<Result> {
  if (!disk || bytes === 0) return write();
  expectedBytes += copies * bytes;
  try {
    const { bavail, blocks, bsize } = await disk();
    const diskBytes = blocks * bsize;
    const freeBytes = bavail * bsize - expectedBytes;
    if (freeBytes < reservedBytes) throw serverIsFull();
    if (!isProven(device)) {
      if (freeBytes < diskBytes / 10) throw serverIsFull();
      if (device && !(await hasRoomForYoung(database, device, diskBytes))) beyondShare.count(network, bytes);
    }
    return await write();
  } finally {
    expectedBytes -= copies * bytes;
  }
}

/** The first sync of a shop with five busy years takes 2 GB, and photos. */
const leastOfNetwork = 3_000_000_000;

/** Young stores have a third of the disk together, and those that one network has opened a quarter of that. */
async function hasRoomForYoung({ query }: Queries, device: Device, diskBytes: number): Promise<boolean> {
  const [taken] = await query<{ all: number; network: number }>(
    `SELECT coalesce(sum(bytes), 0)::bigint AS "all",
       coalesce(sum(bytes) FILTER (WHERE opened_by = (SELECT opened_by FROM stores WHERE id = $2)), 0)::bigint AS network
     FROM stores WHERE created_at > $1`,
    [daysAgo(provenDays), device.storeId],
  );
  return !taken || (taken.all < diskBytes / 3 && taken.network < Math.max(diskBytes / 12, leastOfNetwork));
}

/**
 * Writes what a store ($1) keeps besides its log. The statement returns how many `bytes` more each row takes, and they are
 * counted with it.
 */
export const writeCounted = ({ query }: Queries, sql: string, values: readonly unknown[]): Promise<object[]> =>
  query(
    `WITH written AS (${sql}), counted AS (
       UPDATE stores SET bytes = greatest(bytes + (SELECT sum(bytes) FROM written), 0)
       WHERE id = $1 AND EXISTS (SELECT 1 FROM written)
     )
     SELECT bytes FROM written`,
    values,
  );
