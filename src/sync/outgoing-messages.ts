import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import { whatsAppNumber } from '../core/phone.ts';
import { isModuleOn, readSetting, writeSetting } from '../core/settings.ts';
import { millisecondsAfter, nowIso } from '../core/time.ts';
import type { OutgoingMessage } from './order-messages.ts';

export interface NewMessage {
  /** Given where two devices may write the same message: the server sends it once. */
  id?: string;
  /** As somebody typed the number. */
  to: string;
  body: string;
  /** What the message is about, and its id. A "ready_order" is one that stands ready: it may go back to work. */
  refType: 'service_order' | 'ready_order' | 'vehicle';
  refId: string;
}

const statusKey = 'whatsapp.relay';
const statusShape = v.object({ enabled: v.fallback(v.boolean(), false) });

/** What this device knows of the server's side. */
export const whatsAppRelayEnabled = (database: AppDatabase): boolean =>
  readSetting(database, statusKey, statusShape).enabled;

export const saveWhatsAppRelayStatus = (
  database: AppDatabase,
  { enabled, available }: { enabled: boolean; available: boolean },
): void => writeSetting(database, statusKey, { enabled: enabled && available, available, checkedAt: nowIso() });

/** The store's own number sends messages by itself. Otherwise somebody opens WhatsApp for each. */
export const whatsAppRelayActive = (database: AppDatabase): boolean =>
  isModuleOn(database, 'integrations') && whatsAppRelayEnabled(database);

/**
 * Puts messages into the queue for the server, and gives how many. Left out is what has no number or no text, and what
 * WhatsApp has refused to send to that number. One that still waits keeps its id: it may have left without an answer. What a
 * second tap would send once more counts as sent.
 */
export function enqueueOutgoingMessages(database: AppDatabase, messages: readonly NewMessage[]): number {
  const now = nowIso();
  const sendable = messages.filter(({ to, body }) => hasNumber(to) && body.trim() !== '');
  return sendable.filter((message) => {
    const { id, body, refType: ref_type, refId: ref_id } = message;
    const to = whatsAppNumber(message.to);
    const waiting = id === undefined ? unsentLike(database, message) : null;
    if (waiting?.to === to && isRefused(waiting)) return false;
    if (wasJustSent(database, { ...message, to })) return true;
    // The history tells two sendings of one message apart by their times.
    const created_at = waiting?.created_at === now ? millisecondsAfter(now, 1) : now;
    const row = { to, body, ref_type, ref_id, ...untried, created_at, updated_at: now };
    if (waiting) updateWhere(database, 'outgoing_messages', row, 'id = ?', [waiting.id]);
    else insertRow(database, 'outgoing_messages', { id: id ?? uuidV7(), channel: 'WHATSAPP_CLOUD', ...row });
    return true;
  }).length;
}

/** All attempts are still to come. */
export const untried = { status: 'PENDING', error: null, next_attempt_at: null } as const;

/** What failed for another reason than that nobody could be reached isn't tried again by itself. */
export const isRefused = ({ status, next_attempt_at }: OutgoingMessage): boolean =>
  status === 'FAILED' && next_attempt_at === null;

/** That an order stands ready is one message, whatever it says; of all others each text is one. */
const isSameUnsent = "status <> 'SENT' AND ref_type = ? AND ref_id = ? AND (ref_type = 'ready_order' OR body = ?)";

const unsentLike = (database: AppDatabase, { refType, refId, body }: NewMessage): OutgoingMessage | null =>
  database.selectOne(`SELECT * FROM outgoing_messages WHERE ${isSameUnsent} ORDER BY created_at DESC, id DESC`, [
    refType,
    refId,
    body,
  ]);

/** That an order stands ready is sent again on purpose: who does so was asked before. */
const wasJustSent = (database: AppDatabase, { to, body, refType, refId }: NewMessage): boolean =>
  refType !== 'ready_order' &&
  database.selectOne(
    `SELECT 1 FROM outgoing_messages
     WHERE status = 'SENT' AND ref_type = ? AND ref_id = ? AND "to" = ? AND body = ? AND sent_at BETWEEN ? AND ?`,
    [refType, refId, to, body, millisecondsAfter(nowIso(), -60_000), nowIso()],
  ) !== null;

/** Those of the records about which WhatsApp has refused to send the last message from this device. */
export function withRefusedMessage(database: AppDatabase, refIds: readonly string[]): Set<string> {
  const refused = database.selectAll<OutgoingMessage>(
    `SELECT * FROM outgoing_messages m WHERE status = 'FAILED' AND ref_id IN (SELECT value FROM json_each(?))
       AND NOT EXISTS (SELECT 1 FROM outgoing_messages WHERE ref_id = m.ref_id AND created_at > m.created_at)`,
    [JSON.stringify(refIds)],
  );
  return new Set(refused.filter(isRefused).map(({ ref_id }) => String(ref_id)));
}

/** Whether a customer's message that an order can be fetched is still on this device. */
export const isReadyNoticeUnsent = (database: AppDatabase, orderId: string): boolean =>
  unsentLike(database, { refType: 'ready_order', refId: orderId, to: '', body: '' }) !== null;

/** For a message that somebody sends by hand. */
export const dropUnsentLike = (database: AppDatabase, { refType, refId, body }: NewMessage): void =>
  database.execute(`DELETE FROM outgoing_messages WHERE ${isSameUnsent}`, [refType, refId, body]);

/** For a record that turned out to be somebody else's: who was meant at first needn't hear of it. */
export function dropUnsentMessages(database: AppDatabase, refId: string): void {
  database.execute("DELETE FROM outgoing_messages WHERE ref_id = ? AND status <> 'SENT'", [refId]);
}

const hasNumber = (phone: string): boolean => phone.replace(/\D/g, '').length >= 8;
