import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import { whatsAppNumber } from '../core/phone.ts';
import { isModuleOn, readSetting, writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';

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

/** Puts messages into the queue for the server, and gives how many. What has no number or no text is left out. */
export function enqueueOutgoingMessages(database: AppDatabase, messages: readonly NewMessage[]): number {
  const now = nowIso();
  const sendable = messages.flatMap(({ id = uuidV7(), to, body, refType, refId }) => {
    if (!hasNumber(to) || body.trim() === '') return [];
    return [{ id, to: whatsAppNumber(to), body, ref_type: refType, ref_id: refId }];
  });
  for (const message of sendable) {
    const stamps = { created_at: now, updated_at: now };
    insertRow(database, 'outgoing_messages', { channel: 'WHATSAPP_CLOUD', ...message, ...stamps });
  }
  return sendable.length;
}

/** For a record that turned out to be somebody else's: who was meant at first needn't hear of it. */
export function dropUnsentMessages(database: AppDatabase, refId: string): void {
  database.execute("DELETE FROM outgoing_messages WHERE ref_id = ? AND status <> 'SENT'", [refId]);
}

const hasNumber = (phone: string): boolean => phone.replace(/\D/g, '').length >= 8;
