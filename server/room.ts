import { daysAgo } from '../src/core/time.ts';
import type { Device, ServerContext } from './context.ts';
import { Refusal } from './refusal.ts';

/** Anybody can open a store. One that has lasted for a month is a shop. */
export const isProven = (device: Device | null): device is Device =>
  device !== null && device.storeSince <= daysAgo(30);

export const serverIsFull = () =>
  new Refusal(507, 'SERVER_FULL', 'Ruang server sedang penuh. Data tetap aman di HP ini dan dikirim lagi nanti.');

const reservedBytes = 100_000_000;
/** The log of changes, the table and its indexes each get what is written. */
const copies = 4;
let expectedBytes = 0;

/**
 * Writes so much, as long as the disk has room for it: a Postgres whose disk is full stops, for all shops. The last tenth
 * belongs to those that have been here for long.
 */
export async function withRoom<Result>(
  { disk }: ServerContext,
  device: Device | null,
  bytes: number,
  write: () => Promise<Result>,
): Promise<Result> {
  if (!disk) return write();
  expectedBytes += copies * bytes;
  try {
    const { bavail, blocks, bsize } = await disk();
    const freeBytes = bavail * bsize - expectedBytes;
    const isNearlyFull = freeBytes < (blocks * bsize) / 10;
    if (freeBytes < reservedBytes || (isNearlyFull && !isProven(device))) throw serverIsFull();
    return await write();
  } finally {
    expectedBytes -= copies * bytes;
  }
}
