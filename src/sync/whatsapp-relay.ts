import * as v from 'valibot';
import { askServer } from '../core/api-client.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, hasTable, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, hasCode } from '../core/errors.ts';
import { filledText, listOf, orNull } from '../core/json.ts';
import { isQuietTime } from '../core/quiet-hours.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import type { AppServices } from '../core/services.ts';
import { firstLetters } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { hearOthers } from './catch-up.ts';
import {
  enqueueOutgoingMessages,
  type NewMessage,
  saveWhatsAppRelayStatus,
  whatsAppRelayActive,
  whatsAppRelayEnabled,
} from './outgoing-messages.ts';
import { keepWhatsAppStatus } from './whatsapp-settings.ts';

type OutgoingMessage = Row<'outgoing_messages'>;

const mostAtOnce = 20;
const mostAttempts = 5;
/** How long a message rests after its first failed attempt, its second, and so on. */
const pausesInSeconds = [30, 120, 600, 1800];

/**
 * Lets the store's own number write to a customer; false where somebody has to. The message leaves as soon as the
 * caller's transaction has ended: who reads that the customer is told puts the phone away.
 */
export function sendByRelay({ database, services }: RequestContext, message: NewMessage): boolean {
  const isQueued = whatsAppRelayActive(database) && enqueueOutgoingMessages(database, [message]) > 0;
  // What fails now is tried again with the next run.
  if (isQueued) setTimeout(() => runWhatsAppRelay(services).catch(() => undefined));
  return isQueued;
}

const running = new WeakSet<AppServices>();

/** Hands the messages that are due to the server, which sends them from the store's own number. One run at a time. */
export async function runWhatsAppRelay(services: AppServices): Promise<void> {
  const { database } = services;
  if (running.has(services)) return;
  running.add(services);
  try {
    await keepWhatsAppStatus(services);
    if (dueMessages(database).some(hasWaited)) await hearOthers(services);
    dropOutdatedMessages(database);
    const batch = dueMessages(database);
    if (batch.length > 0) await sendRelayBatch(services, batch);
  } finally {
    running.delete(services);
  }
}

/** Meanwhile somebody on another phone may have done what makes the message wrong. */
const hasWaited = ({ created_at }: OutgoingMessage): boolean => Date.now() - Date.parse(created_at) > 60_000;

/**
 * A message may wait for days until there is a connection, or somebody sends it again. By then the vehicle that is ready may
 * be fetched and paid, or be worked on again, and the one that is due for service may have been here. The plus keeps SQLite on
 * the index of vehicles.
 */
function dropOutdatedMessages(database: AppDatabase): void {
  if (!hasTable(database, 'service_orders')) return;
  database.execute(
    `DELETE FROM outgoing_messages AS message WHERE status IN ('PENDING', 'FAILED') AND (
       EXISTS (SELECT 1 FROM service_orders WHERE id = ref_id AND (status = 'CANCELLED' OR picked_up_at > message.created_at
         OR ref_type = 'ready_order' AND (status <> 'READY' OR ready_at > message.created_at)))
       OR EXISTS (SELECT 1 FROM service_orders
         WHERE json_extract(details_json, '$.vehicleId') = +ref_id AND +received_at > message.created_at))`,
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
    })
    .slice(0, mostAtOnce);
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

async function sendRelayBatch({ database, serverAccess }: AppServices, batch: readonly OutgoingMessage[]) {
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
      applyRelayResult(database, id, { status: 'RETRY', ...result, error: result?.error ?? failure }, startedAt);
    }
  });
}

/** A message may have been changed while it was on its way, so it is read again. */
function applyRelayResult(
  database: AppDatabase,
  id: string,
  { status, error }: Omit<RelayResult, 'id'>,
  at: string,
): void {
  const message = findRow(database, 'outgoing_messages', id);
  if (message?.status !== 'PENDING') return;
  const attempts = failedAttempts(message.error) + 1;
  const mayRetry = status === 'RETRY' && attempts < mostAttempts;
  const change =
    status === 'SENT'
      ? { status: 'SENT', sent_at: at, error: null }
      : { status: mayRetry ? 'PENDING' : 'FAILED', error: firstLetters(`#${attempts} ${error}`, 500) };
  updateWhere(database, 'outgoing_messages', { ...change, updated_at: at }, 'id = ?', [id]);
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
  const anew = { status: 'PENDING', error: null };
  updateWhere(database, 'outgoing_messages', anew, "status = 'FAILED'", []);
  await runWhatsAppRelay(services);
}
