import { sessionHasPermission } from '../core/access.ts';
import { AppError, fail, notFoundError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { deleteStoredPhoto } from '../core/photos/photo-store.ts';
import type { AppServices } from '../core/services.ts';
import { nowIso } from '../core/time.ts';
import { flushSupportQueue } from './send-queue.ts';
import { checkTextLength } from './submit-report.ts';
import { enqueue, findQueued, loadSupportQueue, type QueueItem, removeQueued } from './support-queue.ts';
import { changeTicket } from './support-server.ts';
import type { SupportTicket } from './ticket.ts';
import { cacheTickets, markSeen, readTicketCache, unreadReplies } from './ticket-cache.ts';

export interface TicketRow extends SupportTicket {
  /** How many answers of the team nobody has read yet. */
  unread: number;
}

/** The reports that the user may see, those that still wait first. Who leads the shop sees those of everybody. */
export function loadSupportTickets({ database, session }: AppServices): TicketRow[] {
  const cached = readTicketCache(database).tickets.map((ticket): SupportTicket => ({ ...ticket, sendError: null }));
  const known = new Set(cached.map(({ clientId }) => clientId));
  const queued = loadSupportQueue(database)
    .filter(({ kind, clientId }) => kind === 'ticket' && !known.has(clientId))
    .map(queuedTicket);
  const showAllTickets = session === null || sessionHasPermission(session, 'settings.manage');
  return [...queued, ...cached]
    .filter(({ reporterUserId }) => showAllTickets || reporterUserId === session.userId)
    .map((ticket) => ({ ...ticket, unread: unreadReplies(database, ticket) }));
}

const queuedTicket = ({ clientId, at, body, files, error }: QueueItem): SupportTicket => ({
  number: null,
  clientId,
  status: 'PENDING',
  category: body.category,
  reporterUserId: body.reporterUserId,
  createdAt: at,
  updatedAt: at,
  lastReplyAt: null,
  canReopen: false,
  messages: [waitingMessage(body.text, at, files)],
  sendError: error?.message ?? null,
});

const waitingMessage = (text: string, at: string, files: readonly string[]) => ({
  from: 'REPORTER',
  text,
  at,
  attachments: files.map(() => ({ uploaded: false, removed: false })),
  pending: true,
});

/** One report with all that was said, also what still waits. Before it has a number, the id that the device gave it does. */
export function loadSupportTicket(services: AppServices, key: string): SupportTicket | null {
  const ticket = loadSupportTickets(services).find(({ number, clientId }) => number === key || clientId === key);
  if (!ticket) return null;
  const waiting = loadSupportQueue(services.database).filter(
    ({ kind, number, sent }) => kind === 'reply' && number === ticket.number && !sent,
  );
  return {
    ...ticket,
    messages: [
      ...ticket.messages,
      ...waiting.map(({ body, at, error }) => ({ ...waitingMessage(body.text, at, []), sendError: error?.message })),
    ],
  };
}

const requireTicket = (services: AppServices, key: string): SupportTicket =>
  loadSupportTicket(services, key) ?? fail(notFoundError('Laporan'));

export const markTicketSeen = (services: AppServices, key: string): void =>
  markSeen(services.database, requireTicket(services, key));

export async function sendReply(services: AppServices, key: string, text: string): Promise<void> {
  const { database } = services;
  const { number } = requireTicket(services, key);
  const length = checkTextLength(text, 1);
  if (length === 'TOO_SHORT') throw new AppError('TEXT_TOO_SHORT', 'Tulis balasan dulu.');
  if (length === 'TOO_LONG')
    throw new AppError('TEXT_TOO_LONG', 'Balasan terlalu panjang (paling banyak 2.000 huruf).');
  const clientId = uuidV7();
  const body = { clientId, text: text.trim(), attachmentIds: [] };
  enqueue(database, { kind: 'reply', clientId, number, at: nowIso(), body, files: [] });
  await flushSupportQueue(services);
  const refused = findQueued(database, clientId)?.error;
  if (refused) {
    removeQueued(database, clientId);
    throw new AppError(refused.code, refused.message);
  }
}

/** The reporter says that all is well, or that it isn't yet. */
export async function ticketAction(services: AppServices, key: string, action: 'close' | 'reopen'): Promise<void> {
  const { number } = requireTicket(services, key);
  const ticket = await changeTicket(services, { method: 'POST', path: `/${number}/${action}`, json: {} });
  cacheTickets(services.database, [ticket]);
}

/** Gives up a report that the server doesn't take. */
export async function discardQueuedReport(services: AppServices, key: string): Promise<void> {
  const { database, supportPhotos } = services;
  const { clientId } = requireTicket(services, key);
  const { files = [] } = findQueued(database, clientId) ?? {};
  removeQueued(database, clientId);
  for (const id of files) await deleteStoredPhoto(supportPhotos, id);
}
