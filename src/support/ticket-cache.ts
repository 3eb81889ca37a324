import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { listOf, orNull, readJson, readJsonObject } from '../core/json.ts';
import { readMeta, writeMeta } from '../core/settings.ts';
import { compareText } from '../core/texts.ts';
import { type ServerTicket, type SupportTicket, teamMessageCount, ticketShape } from './ticket.ts';

const cacheShape = v.object({
  /** The newest first. */
  tickets: v.fallback(listOf(ticketShape), []),
  /** The server's mark of its last answer. */
  etag: orNull(v.string()),
});

type TicketCache = v.InferOutput<typeof cacheShape>;

export const readTicketCache = (database: AppDatabase): TicketCache =>
  readJsonObject(readMeta(database, 'support_cache'), cacheShape) as TicketCache;

/** Takes over what the server says of some tickets. */
export function cacheTickets(database: AppDatabase, news: readonly ServerTicket[], etag?: string | null): void {
  const cache = readTicketCache(database);
  const numbers = new Set(news.map(({ number }) => number));
  const tickets = [...cache.tickets.filter(({ number }) => !numbers.has(number)), ...news];
  tickets.sort((one, other) => compareText(other.createdAt, one.createdAt));
  writeMeta(database, 'support_cache', JSON.stringify({ tickets, etag: etag === undefined ? cache.etag : etag }));
}

/** How many answers of each ticket the user had when it was last open. */
const readSeen = (database: AppDatabase): Record<string, number> =>
  readJson(readMeta(database, 'support_seen'), v.record(v.string(), v.number())) ?? {};

/** How many answers of the team nobody has read yet. */
export function unreadReplies(database: AppDatabase, ticket: SupportTicket | ServerTicket): number {
  if (ticket.number === null) return 0;
  return Math.max(0, teamMessageCount(ticket) - (readSeen(database)[ticket.number] ?? 0));
}

export function markSeen(database: AppDatabase, ticket: SupportTicket): void {
  if (unreadReplies(database, ticket) === 0 || ticket.number === null) return;
  const seen = { ...readSeen(database), [ticket.number]: teamMessageCount(ticket) };
  writeMeta(database, 'support_seen', JSON.stringify(seen));
}
