import type { Progress } from '../core/long-work.ts';
import type { AppServices } from '../core/services.ts';
import { loadSyncSettings, noteSyncProgress } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { newlyHeard, noteExchanged } from './exchanged-rows.ts';
import { pendingOutboxCount } from './outbox.ts';
import { acknowledgePushed, buildPushBatch, noteSending, type PushBatch, readAgain } from './push-batch.ts';
import { withReregistration } from './registration.ts';
import { marksOf, pushShape } from './sync-calls.ts';
import { syncRequest } from './sync-request.ts';

const mostBatches = 40;

/** Sends what waits in the outbox. Tells whether something is left for the next run. */
export async function* pushChanges(services: AppServices): AsyncGenerator<Progress, boolean, void> {
  const { database } = services;
  const total = pendingOutboxCount(database);
  let done = 0;
  let isLast = false;
  for (let count = 0; count < mostBatches && !isLast; count++) {
    const batch = buildPushBatch(database);
    const ignored = batch.changes.length > 0 ? await sendBatch(services, batch) : [];
    // The server holds something newer of the others, which comes with the next pull.
    const refused = [...batch.refused, ...ignored.filter(({ reason }) => reason !== 'STALE')];
    if (refused.length > 0) {
      const lastIgnored = refused.slice(0, 40).map(({ table, reason }) => `${table}:${reason}`);
      noteSyncProgress(database, { lastIgnored });
    }
    acknowledgePushed(database, batch);
    isLast = batch.isLast;
    done += batch.covered.length;
    yield { done, total, text: 'Mengirim data toko' };
  }
  noteSyncProgress(database, { lastPushAt: nowIso() });
  return !isLast;
}

/** Gives what the server didn't take. */
async function sendBatch(services: AppServices, batch: PushBatch): Promise<{ table: string; reason: string }[]> {
  const { id: batchId, changes } = batch;
  const { database, serverAccess } = services;
  noteSending(database, batch);
  const { ownMark, heardUpTo, ignored } = await withReregistration(services, (isAgain) => {
    const marks = marksOf(loadSyncSettings(database));
    const json = { batchId, changes: isAgain ? readAgain(database, changes) : changes, ...marks };
    return syncRequest(serverAccess, { method: 'POST', path: '/api/v1/sync/push', json }, pushShape);
  });
  noteExchanged(database, batch.covered, heardUpTo);
  noteSyncProgress(database, { ownMark, ...newlyHeard(database, heardUpTo) });
  return ignored;
}
