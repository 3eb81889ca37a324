import { stableTextId } from '../core/ids.ts';
import type { Row } from '../core/schema/contract.ts';
import type { AppServices } from '../core/services.ts';

export type OutgoingMessage = Row<'outgoing_messages'>;

/** What only the room of the orders knows of messages about them. It is asked within a transaction, also with nobody signed in. */
export interface OrderMessages {
  /** What a message should say now, and to which number; null when nobody needs it any more. */
  renew(services: AppServices, message: OutgoingMessage): Pick<OutgoingMessage, 'to' | 'body'> | null;
  /** It hasn't left, so somebody has to tell the customer. */
  noteUnsent(services: AppServices, message: OutgoingMessage): void;
  noteSent(services: AppServices, message: OutgoingMessage): void;
}

let registered: OrderMessages | null = null;

export function registerOrderMessages(messages: OrderMessages): void {
  registered = messages;
}

/** Null for what isn't about an order. */
export const orderMessagesFor = ({ ref_type }: OutgoingMessage): OrderMessages | null =>
  ref_type === 'service_order' || ref_type === 'ready_order' ? registered : null;

/** Under this id the order's history says that a message hasn't left. Once somebody sends it again, that may happen anew. */
export const unsentEntryId = ({ id, created_at }: OutgoingMessage): string =>
  stableTextId(`unsent|${id}|${created_at}`);
