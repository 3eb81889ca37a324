import type { PushedNews, PushKeyAnswer } from '../../src/core/server-api/push-messages.ts';
import type { DeviceContext, ServerContext } from '../context.ts';
import type { TicketPlace } from '../support/tickets.ts';
import { encrypt } from './encryption.ts';
import { authorization, signingKey } from './signature.ts';
import { readSubscription } from './subscription.ts';

interface Receiver {
  storeId: string;
  id: string;
  token: string;
}

const readReceivers = `SELECT devices.store_id AS "storeId", devices.id, push_token AS token FROM devices`;

export const readPushKey = async ({ settings: { secretKey } }: DeviceContext): Promise<PushKeyAnswer> => ({
  key: secretKey && signingKey(secretKey).publicKey,
});

export const tellOfAnswer = (
  server: ServerContext,
  { storeId, orderId }: { storeId: string; orderId: string },
): Promise<void> =>
  tellDevices(
    server,
    {
      title: 'Pelanggan menjawab estimasi',
      text: 'Ketuk untuk membuka ordernya.',
      data: { type: 'workshop_approval', order_id: orderId },
    },
    `${readReceivers} WHERE store_id = $1 AND takes_payments AND push_token IS NOT NULL`,
    [storeId],
  );

/** Only the device that has reported knows the ticket. One without sync finds the reply when it next asks. */
export const tellOfReply = (server: ServerContext, { install, number }: TicketPlace): Promise<void> =>
  tellDevices(
    server,
    {
      title: 'Tim Kovani membalas laporan Anda',
      text: 'Ketuk untuk membaca balasannya.',
      data: { type: 'support_reply', number },
    },
    `${readReceivers} JOIN support_tickets ticket ON ticket.store_id = devices.store_id AND device_id = devices.id
     WHERE install = $1 AND number = $2 AND push_token IS NOT NULL`,
    [install, number],
  );

/** Nobody needs to wait for it. It never fails, as nothing is lost then: devices also ask for news by themselves. */
async function tellDevices(
  server: ServerContext,
  news: PushedNews,
  receivers: string,
  values: readonly string[],
): Promise<void> {
  try {
    const found = await server.database.query<Receiver>(receivers, values);
    await Promise.all(found.map((receiver) => send(server, receiver, news)));
  } catch (error) {
    console.error(`no push message of type ${news.data.type}: ${(error as Error).name}`);
  }
}

async function send({ database, settings }: ServerContext, { storeId, id, token }: Receiver, news: PushedNews) {
  const subscription = readSubscription(token);
  if (settings.secretKey === null || subscription === null) return;
  const { endpoint, keys } = subscription;
  const { status, ok } = await fetch(endpoint, {
    method: 'POST',
    headers: {
      authorization: authorization(signingKey(settings.secretKey), endpoint, settings.publicUrl),
      'content-encoding': 'aes128gcm',
      // A phone that is off for longer hears of it when its app asks.
      ttl: '86400',
      urgency: 'high',
    },
    body: encrypt(JSON.stringify(news), keys),
    redirect: 'error',
    signal: AbortSignal.timeout(15_000),
  });
  if (status === 404 || status === 410) {
    await database.query('UPDATE devices SET push_token = NULL WHERE store_id = $1 AND id = $2 AND push_token = $3', [
      storeId,
      id,
      token,
    ]);
  } else if (!ok) {
    console.error(`push service ${new URL(endpoint).host} answers ${status}`);
  }
}
