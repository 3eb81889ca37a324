import * as v from 'valibot';
import { askServer } from '../core/api-client.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, hasRow, hasTable, updateKeepingTime, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, hasCode } from '../core/errors.ts';
import { filledText, listOf, orNull } from '../core/json.ts';
import { isQuietTime } from '../core/quiet-hours.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { AppServices } from '../core/services.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { firstLetters } from '../core/texts.ts';
import { millisecondsAfter, nowIso } from '../core/time.ts';
import { catchUpWithOthers } from './catch-up.ts';
import { type OutgoingMessage, orderMessagesFor, unsentEntryId } from './order-messages.ts';
import {
  dropUnsentLike,
  enqueueOutgoingMessages,
  isRefused,
  type NewMessage,
  saveWhatsAppRelayStatus,
  untried,
  whatsAppRelayActive,
  whatsAppRelayEnabled,
} from './outgoing-messages.ts';
import { keepWhatsAppStatus } from './whatsapp-settings.ts';

const mostAtOnce = 20;
const mostAttempts = 5;
/** How long a message rests after its first failed attempt, its second, and so on. */
const pausesInSeconds = [30, 120, 600, 1800];
const hour = 3_600_000;

/**
 * Lets the store's own number write to a customer; false where somebody has to. The message leaves as soon as the
 * caller's transaction has ended: who reads that the customer is told puts the phone away.
 */
export function sendByRelay({ database, services }: RequestContext, message: NewMessage): boolean {
  const isQueued = whatsAppRelayActive(database) && enqueueOutgoingMessages(database, [message]) > 0;
  // What fails now is tried again with the next run. That also notes it: screens hear of what a job has changed.
  if (isQueued) setTimeout(() => sendDueMessages(services, isNew).catch(() => undefined));
  else dropUnsentLike(database, message);
  return isQueued;
}

/** Hands the messages that are due to the server, which sends them from the store's own number. */
export async function runWhatsAppRelay(services: AppServices): Promise<void> {
  const { database } = services;
  await keepWhatsAppStatus(services);
  beginAnew(database);
  const hasToHear = dueMessages(database).some(hasWaited) || stuckMessages(database).length > 0;
  // Hearing the others may take minutes on a weak line. What has only just been written doesn't wait for that.
  if (hasToHear && syncEnabled(loadSyncSettings(database))) await sendDueMessages(services, isNew);
  const knowsOthers = !hasToHear || (await catchUpWithOthers(services));
  await sendDueMessages(services, knowsOthers ? () => true : isNew);
  noteStuckMessages(services);
}

/** What failed only because nobody could be reached gets new attempts after an hour. */
function beginAnew(database: AppDatabase): void {
  const now = nowIso();
  // A time further away was noted while the clock was wrong.
  const isDue = "status = 'FAILED' AND (next_attempt_at <= ? OR next_attempt_at > ?)";
  updateWhere(database, 'outgoing_messages', untried, isDue, [now, millisecondsAfter(now, hour)]);
}

/** Meanwhile somebody on another phone may have done what makes the message wrong. */
const hasWaited = ({ created_at }: OutgoingMessage): boolean => Date.now() - Date.parse(created_at) > 60_000;
const isNew = (message: OutgoingMessage): boolean => !hasWaited(message);

/**
 * A message may wait for days until there is a connection, or somebody sends it again. By then the vehicle that is ready may
 * be fetched and paid, or be worked on again, and the one that is due for service may have been here. The plus keeps SQLite on
 * the index of vehicles. Earlier versions wrote that an order stands ready once more with each tap: the last one counts.
 */
function dropOutdatedMessages(services: AppServices): void {
  const { database } = services;
  if (!hasTable(database, 'service_orders')) return;
  // Another phone has finished the work since, and perhaps told the customer, whom this one may have called untold.
  const finishedAgain = database.selectAll<OutgoingMessage>(
    `SELECT m.* FROM outgoing_messages m JOIN service_orders o ON o.id = m.ref_id
     WHERE m.status IN ('PENDING', 'FAILED') AND m.ref_type = 'ready_order' AND o.status = 'READY' AND o.ready_at > m.created_at`,
  );
  for (const message of finishedAgain) renewMessage(services, message);
  database.execute(
    `DELETE FROM outgoing_messages AS message WHERE status IN ('PENDING', 'FAILED') AND (
       EXISTS (SELECT 1 FROM service_orders WHERE id = ref_id AND (status = 'CANCELLED' OR picked_up_at > message.created_at
         OR ref_type = 'ready_order' AND (status <> 'READY' OR ready_at > message.created_at)))
       OR EXISTS (SELECT 1 FROM service_orders
         WHERE json_extract(details_json, '$.vehicleId') = +ref_id AND +received_at > message.created_at)
       OR ref_type = 'ready_order' AND EXISTS (SELECT 1 FROM outgoing_messages AS later
         WHERE later.ref_type = 'ready_order' AND later.ref_id = message.ref_id
           AND (later.created_at, later.id) > (message.created_at, message.id)))`,
  );
}

function dueMessages(database: AppDatabase): OutgoingMessage[] {
  if (!whatsAppRelayEnabled(database)) return [];
  const now = Date.now();
  // A reminder that had no connection all day waits for the morning. What somebody waits for doesn't.
  const resting = isQuietTime(new Date(now)) ? 'vehicle' : '';
  return database
    .selectAll<OutgoingMessage>(
      `SELECT * FROM outgoing_messages WHERE channel = 'WHATSAPP_CLOUD' AND status = 'PENDING' AND ref_type IS NOT ?
       ORDER BY created_at, id LIMIT 500`,
      [resting],
    )
    .filter(({ error, updated_at }) => {
      const pause = (pausesInSeconds[failedAttempts(error) - 1] ?? 0) * 1000;
      const restedFor = now - Date.parse(updated_at);
      // One that was tried in the future was tried while the clock was wrong.
      return !(restedFor >= 0 && restedFor < pause);
    });
}

/** Messages of which an order's history doesn't say yet that somebody else has to tell the customer. */
function stuckMessages(database: AppDatabase): OutgoingMessage[] {
  if (!hasTable(database, 'service_orders')) return [];
  const isOff = !whatsAppRelayEnabled(database);
  return database
    .selectAll<OutgoingMessage>(
      `SELECT m.* FROM outgoing_messages m JOIN service_orders o ON o.id = m.ref_id WHERE m.status IN ('PENDING', 'FAILED')`,
    )
    .filter((message) => isOff || isRefused(message) || Date.now() - Date.parse(message.created_at) >= hour)
    .filter((message) => !hasRow(database, 'service_order_events', unsentEntryId(message)));
}

function noteStuckMessages(services: AppServices): void {
  const { database } = services;
  const stuck = stuckMessages(database);
  if (stuck.length === 0) return;
  runInTransaction(database, () => {
    for (const message of stuck) {
      if (renewMessage(services, message)) orderMessagesFor(message)?.noteUnsent(services, message);
    }
  });
}

/** Lets a message say what is true by now. Null, and gone, is one that nobody needs any more. */
function renewMessage(services: AppServices, message: OutgoingMessage): OutgoingMessage | null {
  const { database } = services;
  const orders = orderMessagesFor(message);
  if (!orders) return message;
  const renewed = orders.renew(services, message);
  if (!renewed) database.execute('DELETE FROM outgoing_messages WHERE id = ?', [message.id]);
  else if (renewed.to !== message.to || renewed.body !== message.body) {
    updateKeepingTime(database, 'outgoing_messages', renewed, 'id = ?', [message.id]);
  }
  return renewed && { ...message, ...renewed };
}

/** How often a message was tried stands before its last error: "#2 Nomor tidak terdaftar". */
const failedAttempts = (error: string | null): number => Number(/^#(\d+) /.exec(error ?? '')?.[1] ?? 0);

const answerShape = v.object({
  results: v.fallback(
    listOf(v.object({ id: v.string(), status: v.fallback(v.string(), 'RETRY'), error: orNull(filledText) })),
    [],
  ),
});

type RelayResult = v.InferOutput<typeof answerShape>['results'][number];

const sending = new WeakMap<AppServices, Promise<void>>();

/** One batch at a time: whoever comes meanwhile waits for it, and leaves the rest to the next run. */
async function sendDueMessages(services: AppServices, mayGo: (message: OutgoingMessage) => boolean): Promise<void> {
  const current = sending.get(services);
  if (current) return current;
  const batch = runInTransaction(services.database, () => {
    dropOutdatedMessages(services);
    const due = dueMessages(services.database).filter(mayGo).slice(0, mostAtOnce);
    return due.flatMap((message) => renewMessage(services, message) ?? []);
  });
  if (batch.length === 0) return;
  const end = sendRelayBatch(services, batch).finally(() => sending.delete(services));
  sending.set(services, end);
  await end;
}

async function sendRelayBatch(services: AppServices, batch: readonly OutgoingMessage[]): Promise<void> {
  const { database, serverAccess } = services;
  const startedAt = nowIso();
  const messages = batch.map(({ id, to, body }) => ({ id, to, body }));
  let results: RelayResult[] = [];
  let failure = 'gagal';
  try {
    const path = '/api/v1/devices/whatsapp/send';
    const answer = await askServer(
      serverAccess,
      { method: 'POST', path, json: { messages }, timeoutSeconds: 20 },
      answerShape,
    );
    results = answer.results;
  } catch (error) {
    // Nothing is wrong with the messages: they wait until somebody switches the sending on again.
    if (hasCode(error, 'WHATSAPP_DISABLED')) {
      return saveWhatsAppRelayStatus(database, { enabled: false, available: true });
    }
    if (!(error instanceof AppError)) throw error;
    failure = error.message;
  }
  runInTransaction(database, () => {
    for (const { id } of batch) {
      const result = results.find((given) => given.id === id);
      applyRelayResult(services, id, { status: 'RETRY', ...result, error: result?.error ?? failure }, startedAt);
    }
  });
}

/** A message may have been changed while it was on its way, so it is read again. */
function applyRelayResult(
  services: AppServices,
  id: string,
  { status, error }: Omit<RelayResult, 'id'>,
  at: string,
): void {
  const { database } = services;
  const message = findRow(database, 'outgoing_messages', id);
  if (message?.status !== 'PENDING') return;
  const attempts = failedAttempts(message.error) + 1;
  const mayRetry = status === 'RETRY' && attempts < mostAttempts;
  const change =
    status === 'SENT'
      ? { status: 'SENT', sent_at: at, error: null }
      : {
          status: mayRetry ? 'PENDING' : 'FAILED',
          error: firstLetters(`#${attempts} ${error}`, 500),
          next_attempt_at: status === 'RETRY' && !mayRetry ? millisecondsAfter(at, hour) : null,
        };
  updateWhere(database, 'outgoing_messages', { ...change, updated_at: at }, 'id = ?', [id]);
  if (status === 'SENT') orderMessagesFor(message)?.noteSent(services, message);
}

/** How many messages wait on this device, were sent, and have failed for good. */
interface MessageCounts {
  pending: number;
  sent: number;
  failed: number;
}

export const loadMessageCounts = ({ database }: RequestContext): MessageCounts =>
  database.selectOne(
    `SELECT count(iif(status = 'PENDING', 1, NULL)) AS pending, count(iif(status = 'SENT', 1, NULL)) AS sent,
       count(iif(status = 'FAILED', 1, NULL)) AS failed FROM outgoing_messages`,
  ) as MessageCounts;

/** Gives the failed messages new attempts, the first of them now. */
export async function resendFailedMessages({ database, services }: RequestContext): Promise<void> {
  updateWhere(database, 'outgoing_messages', untried, "status = 'FAILED'", []);
  await runWhatsAppRelay(services);
}
