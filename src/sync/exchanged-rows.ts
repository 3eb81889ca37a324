import type { AppDatabase } from '../core/database/database.ts';
import { loadSyncSettings, type SyncSettings } from '../core/sync-settings.ts';
import { isSendingAll } from './outbox.ts';

/**
 * Remembers which rows this device has sent to the server or had from it, and how far the server's log reached by then: one
 * that went back to a backup lacks what came later. The times of rows wouldn't tell, as clocks are wrong.
 */
export const exchangedRowsSchema = `
  CREATE TABLE IF NOT EXISTS exchanged_rows (
    table_name TEXT, row_id TEXT, up_to INTEGER, PRIMARY KEY (table_name, row_id)
  ) WITHOUT ROWID;`;

/** The log counts on from the clock, in milliseconds. */
const remembered = 30 * 86_400_000;

/** Whether this device still knows all rows that were exchanged after that place in the log. */
export const isRemembered = (place: number, { heardUpTo, firstHeardUpTo }: SyncSettings): boolean =>
  heardUpTo !== null && place > heardUpTo - remembered && place >= (firstHeardUpTo ?? Number.POSITIVE_INFINITY);

/** Of a device that the server has yet to hear of, or again. */
export const nothingHeard = { ownMark: null, heardUpTo: null, firstHeardUpTo: null } as const;

/**
 * What the device keeps of how far the log reaches. It remembers rows once the server has the whole store: until then they
 * would be all, and a server that went back to a backup gets all of them again.
 */
export function newlyHeard(
  database: AppDatabase,
  heardUpTo: number | null,
): Partial<Pick<SyncSettings, 'heardUpTo' | 'firstHeardUpTo'>> {
  if (heardUpTo === null) return {};
  const isFirst = loadSyncSettings(database).firstHeardUpTo === null && !isSendingAll(database);
  return { heardUpTo, ...(isFirst && { firstHeardUpTo: heardUpTo }) };
}

export function noteExchanged(
  database: AppDatabase,
  rows: readonly { table: string; rowId: string }[],
  place: number | null,
): void {
  if (rows.length === 0 || place === null || !isRemembered(place, loadSyncSettings(database))) return;
  database.executeQuietly(
    `INSERT OR REPLACE INTO exchanged_rows
     SELECT json_extract(value, '$.table'), json_extract(value, '$.rowId'), ? FROM json_each(?)`,
    [place, JSON.stringify(rows)],
  );
}

export const forgetLongExchanged = (database: AppDatabase): void =>
  database.executeQuietly('DELETE FROM exchanged_rows WHERE up_to <= (SELECT max(up_to) FROM exchanged_rows) - ?', [
    remembered,
  ]);
