import * as v from 'valibot';
import { askForNews } from '../core/api-client.ts';
import { AppError } from '../core/errors.ts';
import { listOf } from '../core/json.ts';
import type { AppServices } from '../core/services.ts';
import { nowIso } from '../core/time.ts';
import { flushSupportQueue } from './send-queue.ts';
import { loadSupportQueue } from './support-queue.ts';
import { hasInstallKey, supportRequest } from './support-server.ts';
import { teamMessageCount, ticketShape } from './ticket.ts';
import { cacheTickets, readTicketCache, unreadReplies } from './ticket-cache.ts';
import { loadSupportTicket } from './tickets.ts';

const pauseMs = 15 * 60_000;
const fetchedAt = new WeakMap<AppServices, number>();

const newsShape = v.object({ tickets: listOf(ticketShape) });

/** An answer of the team that the app has found by itself. */
export interface ReplyNotice {
  number: string;
  foundAt: string;
}

const notices = new WeakMap<AppServices, ReplyNotice>();

/** The last one, when it is for the eyes of who works here now. */
export function loadReplyNotice(services: AppServices): ReplyNotice | null {
  const notice = notices.get(services);
  return notice && loadSupportTicket(services, notice.number) ? notice : null;
}

/** Sends what waits and gets the team's answers, for somebody who looks at them. */
export async function refreshSupport(services: AppServices): Promise<void> {
  await flushSupportQueue(services);
  await refreshSupportTickets(services);
}

const pushedTickets = new WeakMap<AppServices, { number: string; openedAt: number }>();

/** The same for somebody who has come here by a push message, and needs no notice of the same answer. */
export async function refreshPushedTicket(services: AppServices, number: string): Promise<void> {
  pushedTickets.set(services, { number, openedAt: Date.now() });
  await refreshSupport(services);
}

function isBeingRead(services: AppServices, number: string): boolean {
  const pushed = pushedTickets.get(services);
  return pushed?.number === number && Date.now() - pushed.openedAt < 120_000;
}

/** The same for somebody who does other work: a notice says what is new. */
export async function checkSupportReplies(services: AppServices): Promise<void> {
  await flushSupportQueue(services);
  const [number] = await refreshSupportTickets(services);
  if (number !== undefined && !isBeingRead(services, number)) notices.set(services, { number, foundAt: nowIso() });
}

/** What the app does every minute. The answers and photos can wait, the reports can't. */
export async function checkSupportWhenDue(services: AppServices): Promise<void> {
  const last = fetchedAt.get(services);
  if (last === undefined || Date.now() - last >= pauseMs) await checkSupportReplies(services);
  else await flushSupportQueue(services, { leftPhotos: false });
}

/** Gives the numbers of the tickets with new answers. It never fails: without an answer the device keeps what it knows. */
async function refreshSupportTickets(services: AppServices): Promise<string[]> {
  const { database, serverAccess } = services;
  const { tickets, etag } = readTicketCache(database);
  const mayHaveTickets = hasInstallKey(database) || loadSupportQueue(database).length > 0;
  if (!mayHaveTickets && serverAccess.apiToken() === null) return [];
  const since =
    tickets
      .map(({ updatedAt }) => updatedAt)
      .sort()
      .at(-1) ?? '';
  const path = since && `?since=${encodeURIComponent(since)}`;
  try {
    const request = supportRequest(services, { method: 'GET', path });
    const news = await askForNews(serverAccess, request, since ? etag : null, newsShape);
    fetchedAt.set(services, Date.now());
    if (!news) return [];
    cacheTickets(database, news.answer.tickets, news.etag);
    const before = new Map(tickets.map((ticket) => [ticket.number, teamMessageCount(ticket)]));
    return news.answer.tickets
      .filter((ticket) => teamMessageCount(ticket) > (before.get(ticket.number) ?? 0))
      .filter((ticket) => unreadReplies(database, ticket) > 0)
      .map(({ number }) => number);
  } catch (error) {
    if (error instanceof AppError) return [];
    throw error;
  }
}
