import type { SendMessagesAnswer, SendMessagesRequest } from '../../src/core/server-api/messages.ts';
import type { DeviceContext } from '../context.ts';
import { Refusal } from '../refusal.ts';
import { noteFailed, noteSent, sentAmong, takeOn } from '../sent-messages.ts';
import { postMessage, unanswered } from './cloud-api.ts';
import { loadWhatsApp, switchOffRefused } from './settings.ts';

/** Sends what waits on a device. It may all come again, also while it is still on its way. */
export async function sendMessages(
  context: DeviceContext,
  { messages }: SendMessagesRequest,
): Promise<SendMessagesAnswer> {
  const { enabled, accessToken, ...number } = await loadWhatsApp(context);
  if (!enabled || accessToken === null) throw sendingIsOff();
  const sender = { ...number, accessToken };
  const sent = await sentAmong(
    context,
    messages.map(({ id }) => id),
  );
  let isRefused = false;
  const send = async ({ id, to, body }: SendMessagesRequest['messages'][number]) => {
    if (sent.includes(id)) return { id, status: 'SENT' } as const;
    if (!(await takeOn(context, id))) return { id, ...unanswered };
    const { isTokenRefused, isUnanswered, ...outcome } = await postMessage(
      context.settings.whatsAppUrl,
      sender,
      to,
      body,
    );
    if (outcome.status === 'SENT') await noteSent(context, id);
    else if (!isUnanswered) await noteFailed(context, id);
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
