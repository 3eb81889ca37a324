import { isDeepStrictEqual } from 'node:util';
import { allTables } from '../../src/core/schema/contract.ts';
import type { TableDefinition } from '../../src/core/schema/table.ts';
import type { Change } from '../../src/core/server-api.ts';
import { isoUtc } from '../../src/core/time.ts';
import { isFinal } from '../../src/sync/merge-rows.ts';

/**
 * A store's log holds the newest version of each row, whatever it means, deletes too. These rules say which version that
 * is when devices with wrong clocks, lost answers and restored backups send what they have. Only taken together do they
 * make all devices end with the same rows: who changes one lets thousands of random devices try it, with
 * `RUNS=1000 npx vitest run server/sync`.
 */
export interface LoggedRow extends Change {
  /** Its place in the log. A page of the log goes on where the last one ended. */
  seq: number;
  /** The device that has the row in exactly this version; null when none can be sure to. */
  deviceId: string | null;
  sentBy: string;
  /** For each device the time of the last version that was taken from it, by its own clock. */
  sentAt: Record<string, string>;
}

/**
 * What the log holds after a device has sent a change: that version, or the one that it had, to be handed out again. Null
 * when it was a repeat and nothing is to be done.
 */
export function takeChange(
  logged: LoggedRow | undefined,
  change: Change,
  deviceId: string,
  seq: number,
): { row: LoggedRow; isStale: boolean } | null {
  const row = {
    ...change,
    seq,
    deviceId,
    sentBy: deviceId,
    sentAt: { ...logged?.sentAt, [deviceId]: change.updatedAt },
  };
  if (!logged) return { row, isStale: false };
  if (logged.op === change.op && isDeepStrictEqual(logged.data, change.data)) return null;
  if (isStale(logged, change, deviceId)) {
    // Even where the logged version was the sender's own, it has another one by now.
    const holder = logged.deviceId === deviceId ? null : logged.deviceId;
    return { row: { ...logged, seq, deviceId: holder }, isStale: true };
  }
  if (timeOf(change.updatedAt) <= timeOf(logged.updatedAt)) {
    row.updatedAt = isoUtc(new Date(timeOf(logged.updatedAt) + 1));
    // Then it is no device's version, and the sender takes the new time too.
    if (hasOwnTime(change)) {
      return { row: { ...row, data: { ...change.data, updated_at: row.updatedAt }, deviceId: null }, isStale: false };
    }
  }
  return { row, isStale: false };
}

function isStale(logged: LoggedRow, change: Change, deviceId: string): boolean {
  // Devices merge so too, but the only one that knows of a void may go back to a backup before it has heard of this.
  const hasEnded = isEnd(logged);
  if (logged.data && change.data && hasEnded !== isEnd(change)) return hasEnded;
  const time = timeOf(change.updatedAt);
  const sentAt = logged.sentAt[deviceId];
  if (logged.sentBy === deviceId) return time < timeOf(sentAt);
  if (hasOwnTime(change)) return time < timeOf(logged.updatedAt);
  // The clocks of two devices say nothing here: the last to arrive wins, unless it is an old version that comes again.
  return sentAt !== undefined && time <= timeOf(sentAt);
}

/** Whether a row has come to a state that it never leaves, such as a voided sale. */
const isEnd = ({ table, data }: Change): boolean =>
  data !== null && isFinal((allTables as Record<string, TableDefinition>)[table]?.merge ?? {}, data);

/** Whether the row itself tells when it was changed. */
export const hasOwnTime = ({ data }: Pick<Change, 'data'>): boolean => data !== null && 'updated_at' in data;

const timeOf = (text: string | undefined): number => Date.parse(text ?? '') || 0;
