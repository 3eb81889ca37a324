import { keptDays } from '../../src/core/kept-days.ts';
import type { SendMessagesAnswer, SendMessagesRequest } from '../../src/core/server-api/messages.ts';
import { daysAgo, nowIso } from '../../src/core/time.ts';
import type { DeviceContext } from '../context.ts';
import { Refusal } from '../refusal.ts';
import { postMessage } from './cloud-api.ts';
import { loadWhatsApp, switchOffRefused } from './settings.ts';

/** Sends what waits on a device. If the answer gets lost it all comes again, and no customer may get it twice. */
export async function sendMessages(
  context: DeviceContext,
  { messages }: SendMessagesRequest,
): Promise<SendMessagesAnswer> {
  const { database, device, settings } = context;
  const { enabled, accessToken, ...number } = await loadWhatsApp(context);
  if (!enabled || accessToken === null) throw sendingIsOff();
  const sender = { ...number, accessToken };
  await database.query('DELETE FROM sent_messages WHERE store_id = $1 AND sent_at < $2', [
    device.storeId,
    daysAgo(keptDays.sentMessage),
  ]);
  const sent = await database.query<{ id: string }>(
    'SELECT id FROM sent_messages WHERE store_id = $1 AND id = ANY($2::text[])',
    [device.storeId, messages.map(({ id }) => id)],
  );
  let isRefused = false;
  const send = async ({ id, to, body }: SendMessagesRequest['messages'][number]) => {
    if (sent.some((earlier) => earlier.id === id)) return { id, status: 'SENT' } as const;
    const { isTokenRefused, ...outcome } = await postMessage(settings.whatsAppUrl, sender, to, body);
    if (outcome.status === 'SENT') {
      await database.query(
        'INSERT INTO sent_messages (store_id, id, sent_at) VALUES ($1, $2, $3) ON CONFLICT DO NOTHING',
        [device.storeId, id, nowIso()],
      );
    }
    if (isTokenRefused) isRefused = true;
    return { id, ...outcome };
  };
  const results = await Promise.all(messages.map(send));
  const isNowOff = isRefused && (await switchOffRefused(context, sender));
  // Of what did leave, the device has to hear first. It asks again for the rest.
  if (isNowOff && results.every(({ status }) => status !== 'SENT')) throw sendingIsOff();
  return { results };
}

const sendingIsOff = () => new Refusal(409, 'WHATSAPP_DISABLED', 'Pengiriman WhatsApp otomatis sedang mati.');
