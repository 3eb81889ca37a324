import { createPublicKey, verify } from 'node:crypto';
import { beforeEach, expect, test, vi } from 'vitest';
import type { PushedNews, PushKeyAnswer } from '../../src/core/server-api/push-messages.ts';
import type { TicketAnswer } from '../../src/core/server-api/support.ts';
import { readSettings } from '../settings.ts';
import { createSupportDesk } from '../support/desk.ts';
import { readPushed, subscriptionTo } from '../testing/subscription.ts';
import { database } from '../testing/test-database.ts';
import { openStore, startServer, type TestDevice } from '../testing/test-server.ts';
import { tellOfAnswer } from './tell-devices.ts';

const environment = { SECRET_KEY: 'k', PUBLIC_URL: 'https://bengkel.test', SUPPORT_PASSWORD: 'rahasia' };
const settings = readSettings(environment);
const server = startServer(environment);

/** What push services got, and what they answer those who are no longer there. */
let sent: { to: string | undefined; news: PushedNews; headers: Record<string, string> }[];
const gone = new Set(['gone']);
beforeEach(() => {
  sent = [];
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, request) => {
    const to = String(url).split('/').at(-1) as string;
    sent.push({ to, news: readPushed(request?.body as Buffer), headers: request?.headers as Record<string, string> });
    return new Response(null, { status: gone.has(to) ? 410 : 201 });
  });
});

async function subscribe(device: TestDevice, name: string, cashier = true): Promise<TestDevice> {
  await device.ask('POST', 'sync/push-token', { token: subscriptionTo(name), cashier });
  return device;
}

test('a customer’s answer reaches those who take payments, until their browser is gone', async () => {
  const counter = await subscribe(await openStore(server), 'counter');
  await subscribe(await counter.invite(), 'pit', false);
  await subscribe(await counter.invite(), 'gone');
  await subscribe(await openStore(server), 'elsewhere');
  const answered = { storeId: counter.token.split('.')[0] as string, orderId: 'o1' };
  await tellOfAnswer({ database, settings }, answered);
  expect(sent.map(({ to }) => to).sort()).toEqual(['counter', 'gone']);
  expect(sent[0]?.news.data).toEqual({ type: 'workshop_approval', order_id: 'o1' });
  await tellOfAnswer({ database, settings }, answered);
  expect(sent.slice(2).map(({ to }) => to)).toEqual(['counter']);
});

test('a reply of the team reaches the device that has reported', async () => {
  const reporter = await subscribe(await openStore(server), 'reporter', false);
  await subscribe(await reporter.invite(), 'colleague');
  const { number } = await reporter.ask<TicketAnswer>('POST', 'support/tickets', {
    ...{ clientId: 'c1', category: 'OTHER', text: 'Struk tidak keluar', diag: null, attachmentIds: [] },
    ...{ reporterUserId: null, reporterName: null, whatsapp: null },
  });
  const answer = (text: string) =>
    createSupportDesk({ database, settings }).request(
      `https://bengkel.test/api/support/${number}`,
      {
        method: 'POST',
        headers: { authorization: `Basic ${btoa('tim:rahasia')}`, origin: 'https://bengkel.test' },
        body: new URLSearchParams({ text, status: 'IN_PROGRESS' }),
      },
      { incoming: { socket: { remoteAddress: '127.0.0.1' } } },
    );
  await answer('');
  await answer('Printer apa?');
  await expect.poll(() => sent.map(({ to }) => to)).toEqual(['reporter']);
  expect(sent[0]?.news.data).toEqual({ type: 'support_reply', number });
});

test('a message is signed with the key that browsers know', async () => {
  const device = await subscribe(await openStore(server), 'counter');
  const { key } = await device.ask<PushKeyAnswer>('GET', 'sync/push-key');
  await tellOfAnswer({ database, settings }, { storeId: device.token.split('.')[0] as string, orderId: 'o1' });

  const [, head, claims, signature = '', sender] =
    /^vapid t=(.+)\.(.+)\.(.+), k=(.+)$/.exec(sent[0]?.headers.authorization ?? '') ?? [];
  expect(sender).toBe(key);
  expect(JSON.parse(Buffer.from(claims ?? '', 'base64url').toString())).toMatchObject({
    aud: 'https://fcm.googleapis.com',
    sub: 'https://bengkel.test',
  });
  const point = Buffer.from(key ?? '', 'base64url');
  const [x, y] = [point.subarray(1, 33), point.subarray(33)].map((part) => part.toString('base64url'));
  const publicKey = createPublicKey({ format: 'jwk', key: { kty: 'EC', crv: 'P-256', x, y } });
  const check = { key: publicKey, dsaEncoding: 'ieee-p1363' } as const;
  expect(verify('sha256', Buffer.from(`${head}.${claims}`), check, Buffer.from(signature, 'base64url'))).toBe(true);
});

test.each([
  'http://fcm.googleapis.com/x',
  'https://169.254.169.254/latest',
  'https://fcm.googleapis.com.evil.test/x',
  'https://evil.test/fcm.googleapis.com/',
  'https://fcm.googleapis.com:8080/x',
  'https://evil.test\\@fcm.googleapis.com/x',
])('the server calls nobody but push services: %s', async (endpoint) => {
  const device = await openStore(server);
  const token = JSON.stringify({ ...JSON.parse(subscriptionTo('x')), endpoint });
  await expect(device.ask('POST', 'sync/push-token', { token })).rejects.toThrow('VALIDATION');
});
