import * as v from 'valibot';
import { filledText, listOf, openObject, orNull } from '../core/json.ts';

/** What can be reported, in the order in which the form offers it. */
export const supportCategories = {
  APP_ERROR: 'Aplikasi error atau tertutup sendiri',
  SYNC: 'Data tidak sinkron',
  PRINTER: 'Printer atau struk',
  HOW_TO: 'Cara pakai',
  OTHER: 'Lainnya',
} as const;

export type SupportCategory = keyof typeof supportCategories;

/** The server may know of kinds that this version doesn't. */
export const categoryLabel = (category: string): string =>
  supportCategories[category as SupportCategory] ?? supportCategories.OTHER;

/** PENDING is known to this device alone, the others are the server's. */
export const supportStatusLabels: Readonly<Record<string, string>> = {
  PENDING: 'Menunggu dikirim',
  RECEIVED: 'Diterima',
  IN_PROGRESS: 'Dikerjakan',
  NEED_INFO: 'Butuh info dari Anda',
  DONE: 'Selesai',
};

const isTrue = v.fallback(v.boolean(), false);

const messageShape = openObject({
  from: v.fallback(v.string(), 'REPORTER'),
  text: v.fallback(v.string(), ''),
  at: orNull(v.string()),
  attachments: v.fallback(listOf(openObject({ uploaded: isTrue, removed: isTrue })), []),
});

/** A report with all that was said about it, as the server tells it. */
export const ticketShape = openObject({
  number: filledText,
  clientId: v.fallback(v.string(), ''),
  status: v.fallback(v.string(), 'RECEIVED'),
  category: v.fallback(v.string(), 'OTHER'),
  reporterUserId: orNull(v.string()),
  createdAt: v.fallback(v.string(), ''),
  updatedAt: v.fallback(v.string(), ''),
  lastReplyAt: orNull(v.string()),
  canReopen: isTrue,
  messages: v.fallback(listOf(messageShape), []),
});

export type ServerTicket = v.InferOutput<typeof ticketShape>;

export interface TicketMessage extends v.InferOutput<typeof messageShape> {
  /** It still waits on this device. */
  pending?: boolean;
  /** Why the server doesn't take it. */
  sendError?: string;
}

/** The same as screens show it, with what hasn't reached the server yet. */
export interface SupportTicket extends Omit<ServerTicket, 'number' | 'messages'> {
  /** Null until the server has given it one. */
  number: string | null;
  messages: TicketMessage[];
  /** Why the server doesn't take the report. */
  sendError: string | null;
}

export const isFromTeam = ({ from }: TicketMessage): boolean => from === 'TEAM';

export const teamMessageCount = ({ messages }: Pick<SupportTicket, 'messages'>): number =>
  messages.filter(isFromTeam).length;
