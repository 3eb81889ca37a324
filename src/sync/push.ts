import { utf8ToBytes } from '@noble/hashes/utils.js';
import type { ServerRequest } from '../core/api-client.ts';
import { hasCode } from '../core/errors.ts';
import type { Progress } from '../core/long-work.ts';
import type { ServerAccess } from '../core/server-access.ts';
import type { AppServices } from '../core/services.ts';
import { loadSyncSettings, mostRowsAtOnce, noteSyncProgress } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { newlyHeard, noteExchanged } from './exchanged-rows.ts';
import { pendingOutboxCount } from './outbox.ts';
import {
  acknowledgePushed,
  buildPushBatch,
  noteSending,
  type PushBatch,
  readAgain,
  secondsToSend,
} from './push-batch.ts';
import { withReregistration } from './registration.ts';
import { marksOf, pushShape } from './sync-calls.ts';
import { syncRequest } from './sync-request.ts';

const mostBatches = 40;
/** Any line carries them. With fewer, an order might arrive without its new lines, and another phone would bill the rest. */
const fewestRowsAtOnce = 50;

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

/** Whether rows may go out packed: unknown until the server says that it unpacks, and false once that was refused. */
const mayPack = new WeakMap<ServerAccess, boolean>();

/** Gives what the server didn't take. */
async function sendBatch(services: AppServices, batch: PushBatch): Promise<{ table: string; reason: string }[]> {
  const { id: batchId, changes } = batch;
  const { database, serverAccess } = services;
  noteSending(database, batch);
  const timeoutSeconds = secondsToSend(batch);
  const start = performance.now();
  const isPacked = mayPack.get(serverAccess) ?? false;
  const { ownMark, heardUpTo, ignored, unpacks } = await withReregistration(services, async (isAgain) => {
    const marks = marksOf(loadSyncSettings(database));
    const json = { batchId, changes: isAgain ? readAgain(database, changes) : changes, ...marks };
    const body = isPacked ? await packed(json) : { json };
    const request = { method: 'POST', path: '/api/v1/sync/push', ...body, timeoutSeconds } as const;
    return syncRequest(serverAccess, request, pushShape);
  }).catch((error) => {
    // A weak line carries less in time, and the same would be sent again for ever. Without any line it fails at once.
    const isWeakLine = hasCode(error, 'SYNC_UNREACHABLE') && performance.now() - start > 3000;
    const rowsAtOnce = Math.max(Math.ceil(changes.length / 2), fewestRowsAtOnce);
    if (isWeakLine) noteSyncProgress(database, { rowsAtOnce });
    // The refusal may come from a proxy, or from an older server in the place of the one that unpacks.
    if (isPacked && !hasCode(error, 'SYNC_UNREACHABLE')) mayPack.set(serverAccess, false);
    throw error;
  });
  if (unpacks && !mayPack.has(serverAccess)) mayPack.set(serverAccess, true);
  noteExchanged(database, batch.covered, heardUpTo);
  const hadTimeForMore = performance.now() - start < 15_000;
  const rowsAtOnce = Math.min(loadSyncSettings(database).rowsAtOnce * (hadTimeForMore ? 2 : 1), mostRowsAtOnce);
  noteSyncProgress(database, { ownMark, ...newlyHeard(database, heardUpTo), rowsAtOnce });
  return ignored;
}

/** Rows repeat the names of their columns: packed they are a twentieth. */
async function packed(json: object): Promise<Pick<ServerRequest, 'file' | 'headers'>> {
  const { writable, readable } = new CompressionStream('gzip');
  const writer = writable.getWriter();
  const content = utf8ToBytes(JSON.stringify(json));
  const [bytes] = await Promise.all([new Response(readable).arrayBuffer(), writer.write(content), writer.close()]);
  const file = { bytes: new Uint8Array(bytes), contentType: 'application/json' };
  return { file, headers: { 'content-encoding': 'gzip' } };
}
