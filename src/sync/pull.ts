import type { AppDatabase } from '../core/database/database.ts';
import { groupThousands } from '../core/formats.ts';
import type { Progress } from '../core/long-work.ts';
import type { AppServices } from '../core/services.ts';
import { readMeta, writeMeta } from '../core/settings.ts';
import {
  clearRepull,
  hasHeardLately,
  isJoining,
  loadSyncSettings,
  noteSyncProgress,
  repullTables,
} from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { applyPulledChanges } from './apply-changes.ts';
import { newlyHeard, noteExchanged } from './exchanged-rows.ts';
import { withReregistration } from './registration.ts';
import { marksOf, type PulledPage, pullShape } from './sync-calls.ts';
import { syncRequest } from './sync-request.ts';

const mostPages = 200;
const rowsPerPage = 500;
/** Few enough that a sale which comes meanwhile doesn't notice. */
const rowsPerStep = 100;

/** How many rows of each table other devices have changed. */
export type ChangedTables = ReadonlyMap<string, number>;

interface Pulled {
  changed: ChangedTables;
  /** Whether something is left for the next run. */
  hasMore: boolean;
}

/** Fetches what other devices have sent since the last time, and writes it. */
export async function* pullChanges(services: AppServices, receivedBefore = 0): AsyncGenerator<Progress, Pulled, void> {
  const { database } = services;
  const changed = new Map<string, number>();
  let received = receivedBefore;
  let refused = 0;
  let hasMore = true;
  for (let count = 0; count < mostPages && hasMore; count++) {
    const page = await fetchPage(services, (isAgain) => {
      if (isAgain) beginAnew(database);
      const settings = loadSyncSettings(database);
      const marks = Object.entries(marksOf(settings)).map(([name, mark]) => `&${name}=${mark}`);
      return `cursor=${settings.cursor}${marks.join('')}`;
    });
    const { deviceId, cursor } = loadSyncSettings(database);
    // The log ends before this place.
    if (page.nextCursor !== null && page.nextCursor < cursor && beginAnew(database)) continue;
    for (const { table, deviceId: sender } of page.changes) {
      if (deviceId === null || sender !== deviceId) changed.set(table, (changed.get(table) ?? 0) + 1);
    }
    refused += yield* applyPage(database, page, received);
    noteExchanged(
      database,
      page.changes.map(({ table, id }) => ({ table, rowId: id })),
      page.nextCursor,
    );
    received += page.changes.length;
    hasMore = page.hasMore && page.changes.length > 0;
    noteSyncProgress(database, {
      cursor: Math.max(cursor, page.nextCursor ?? 0),
      ...(!page.hasMore && {
        ownMark: page.ownMark,
        hasWayBack: page.hasWayBack,
        ...newlyHeard(database, page.heardUpTo),
      }),
    });
  }
  // Until now, home said how old its figures are.
  if (!hasHeardLately(loadSyncSettings(database))) database.noteChange();
  noteSyncProgress(database, { lastPullAt: nowIso(), lastSkipped: refused });
  return { changed, hasMore };
}

/**
 * The server went back to a backup. A device that has the whole store tells it so by its marks; one that is still downloading
 * it may have passed what it lacks. False where there is nothing to do.
 */
function beginAnew(database: AppDatabase): boolean {
  const isFirstDownload = isJoining(database);
  if (isFirstDownload) noteSyncProgress(database, { cursor: 0 });
  return isFirstDownload;
}

const fetchPage = (services: AppServices, place: (isAgain: boolean) => string): Promise<PulledPage> =>
  withReregistration(services, (isAgain) =>
    syncRequest(
      services.serverAccess,
      { method: 'GET', path: `/api/v1/sync/pull?${place(isAgain)}&limit=${rowsPerPage}` },
      pullShape,
    ),
  );

/** Writes a page in steps and gives the number of refused rows. One that is cut short comes again, to no harm. */
function* applyPage(
  database: AppDatabase,
  { changes }: PulledPage,
  receivedBefore = 0,
): Generator<Progress, number, void> {
  let refused = 0;
  for (let start = 0; start < changes.length; start += rowsPerStep) {
    const end = Math.min(start + rowsPerStep, changes.length);
    refused += applyPulledChanges(database, changes.slice(start, end)).refused;
    // How much is still to come nobody knows.
    const done = receivedBefore + end;
    yield { done, total: done, text: `Mengunduh data toko… (${groupThousands(done)} data)` };
  }
  return refused;
}

const repullCursor = 'repull_cursor';

/** Fetches the whole past of tables that this version is the first to share, or shares more of. */
export async function* runRepull(services: AppServices): AsyncGenerator<Progress, void, void> {
  const { database } = services;
  const tables = repullTables(database);
  if (tables.length === 0) return;
  const goal = loadSyncSettings(database).cursor;
  let cursor = Number(readMeta(database, repullCursor)) || 0;
  for (let count = 0; cursor < goal; count++) {
    if (count === mostPages) return;
    const names = encodeURIComponent(tables.join(','));
    const page = await fetchPage(services, () => {
      // Else a server that went back to a backup would take newer rows here back to that, too.
      const { heardUpTo } = loadSyncSettings(database);
      return `cursor=${cursor}&tables=${names}&heardUpTo=${heardUpTo ?? 0}`;
    });
    const changes = page.changes.filter(({ table }) => tables.includes(table));
    yield* applyPage(database, { ...page, changes });
    if (!page.hasMore || page.changes.length === 0) break;
    cursor = Math.max(cursor, page.nextCursor ?? 0);
    writeMeta(database, repullCursor, String(cursor));
  }
  clearRepull(database);
}
