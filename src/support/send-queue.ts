import { ApiHttpError, isServerBusy } from '../core/api-client.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, hasCode } from '../core/errors.ts';
import { deleteStoredPhoto, readStoredPhoto } from '../core/photos/photo-store.ts';
import type { AppServices } from '../core/services.ts';
import { findQueued, loadSupportQueue, type QueueItem, removeQueued, updateQueuedReport } from './support-queue.ts';
import { changeTicket } from './support-server.ts';
import { cacheTickets } from './ticket-cache.ts';

const sending = new WeakSet<AppServices>();

/**
 * Sends what waits, the oldest first. It never fails: what can't be sent now stays for the next time. While it runs, the
 * queue may grow and shrink, so each step reads it anew. Photos that didn't get through with their report may be left
 * for later: each try costs the phone's user as much as the first.
 */
export async function flushSupportQueue(services: AppServices, { leftPhotos = true } = {}): Promise<void> {
  if (sending.has(services)) return;
  sending.add(services);
  try {
    for (const { clientId } of loadSupportQueue(services.database)) {
      const item = findQueued(services.database, clientId);
      if (item && !item.error && (leftPhotos || !item.sent)) await sendItem(services, item);
    }
  } catch (error) {
    // Without a connection there is nothing to tell.
    if (!(error instanceof AppError)) services.errorLog.recordError(error, null, 'app');
  } finally {
    sending.delete(services);
  }
}

async function sendItem(services: AppServices, item: QueueItem): Promise<void> {
  const { database } = services;
  const { clientId } = item;
  if (!item.sent) {
    try {
      const path = item.kind === 'reply' ? `/${item.number}/messages` : '';
      const ticket = await changeTicket(services, { method: 'POST', path, json: item.body });
      runInTransaction(database, () => {
        cacheTickets(database, [ticket]);
        updateQueuedReport(database, clientId, { sent: true, number: ticket.number });
      });
    } catch (error) {
      // Too many reports in a day is an answer to the user; too many replies only have to wait.
      const isFinal = isRefused(error) || (item.kind === 'ticket' && hasStatus(error, 429));
      if (!isFinal) throw error;
      const { code, message } = error as ApiHttpError;
      updateQueuedReport(database, clientId, { error: { code, message } });
      return;
    }
  }
  for (const id of item.files) await sendPhoto(services, clientId, id);
  if (findQueued(database, clientId)?.files.length === 0) removeQueued(database, clientId);
}

async function sendPhoto(services: AppServices, clientId: string, id: string): Promise<void> {
  const { database, supportPhotos } = services;
  const item = findQueued(database, clientId);
  const bytes = await readStoredPhoto(supportPhotos, id);
  if (!item) return;
  if (bytes) {
    try {
      const path = `/${item.number}/attachments/${id}`;
      const file = { bytes, contentType: 'image/jpeg' };
      cacheTickets(database, [await changeTicket(services, { method: 'PUT', path, file, timeoutSeconds: 60 })]);
    } catch (error) {
      // Something between here and the server finds it too large, until somebody tells it otherwise. Others needn't wait.
      if (hasCode(error, 'HTTP_413')) return;
      if (!isRefused(error)) throw error;
    }
  }
  await deleteStoredPhoto(supportPhotos, id);
  updateQueuedReport(database, clientId, { files: item.files.filter((other) => other !== id) });
}

const hasStatus = (error: unknown, ...statuses: readonly number[]): boolean =>
  error instanceof ApiHttpError && statuses.includes(error.status);

/** The server doesn't want it, now or later. A token that has run out, a slow line or a busy server say nothing of that. */
const isRefused = (error: unknown): boolean =>
  error instanceof ApiHttpError && !isServerBusy(error) && !hasStatus(error, 401);
