import { keptDays } from '../../src/core/kept-days.ts';
import type { SendMessagesAnswer, SendMessagesRequest } from '../../src/core/server-api/messages.ts';
import { daysAgo, nowIso } from '../../src/core/time.ts';
import type { DeviceContext } from '../context.ts';
import { Refusal } from '../refusal.ts';
import { postMessage } from './cloud-api.ts';
import { loadWhatsApp } from './settings.ts';

/** Sends what waits on a device. If the answer gets lost it all comes again, and no customer may get it twice. */
export async function sendMessages(
  context: DeviceContext,
  { messages }: SendMessagesRequest,
): Promise<SendMessagesAnswer> {
  const { database, device, settings } = context;
  const { enabled, accessToken, ...number } = await loadWhatsApp(context);
  if (!enabled || accessToken === null) {
    throw new Refusal(409, 'WHATSAPP_DISABLED', 'Pengiriman WhatsApp otomatis sedang mati.');
  }
  await database.query('DELETE FROM sent_messages WHERE store_id = $1 AND sent_at < $2', [
    device.storeId,
    daysAgo(keptDays.sentMessage),
  ]);
  const sent = await database.query<{ id: string }>(
    'SELECT id FROM sent_messages WHERE store_id = $1 AND id = ANY($2::text[])',
    [device.storeId, messages.map(({ id }) => id)],
  );
  const send = async ({ id, to, body }: SendMessagesRequest['messages'][number]) => {
    if (sent.some((earlier) => earlier.id === id)) return { id, status: 'SENT' } as const;
    const outcome = await postMessage(settings.whatsAppUrl, { ...number, accessToken }, to, body);
    if (outcome.status === 'SENT') {
      await database.query(
        'INSERT INTO sent_messages (store_id, id, sent_at) VALUES ($1, $2, $3) ON CONFLICT DO NOTHING',
        [device.storeId, id, nowIso()],
      );
    }
    return { id, ...outcome };
  };
  return { results: await Promise.all(messages.map(send)) };
}
