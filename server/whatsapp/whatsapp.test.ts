import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { SendMessagesAnswer, WhatsAppRequest } from '../../src/core/server-api/messages.ts';
import { openStore, startServer, TestDevice } from '../testing/test-server.ts';

/** What stands in for WhatsApp: it answers each number its own way and remembers what came. */
const answers: Record<string, [status: number, body: object]> = {
  '6281': [200, { messages: [{ id: 'wamid.1' }] }],
  '6282': [400, { error: { code: 131026, message: 'Message undeliverable' } }],
  '6283': [400, { error: { code: 130429, message: 'Rate limit hit' } }],
  '6284': [401, {}],
  '6285': [502, {}],
};
/** What happens while a message is on its way. */
let meanwhile: () => unknown = () => undefined;
const received: { url?: string; authorization?: string; body: { to: string } }[] = [];
const whatsApp = createServer(async (request, response) => {
  const body = JSON.parse(Buffer.concat(await request.toArray()).toString());
  received.push({ url: request.url, authorization: request.headers.authorization, body });
  await meanwhile();
  const [status, answer] = answers[body.to] ?? [500, {}];
  response.writeHead(status).end(JSON.stringify(answer));
});
beforeAll(() => new Promise<void>((ready) => void whatsApp.listen(0, '127.0.0.1', ready)));
afterAll(() => {
  whatsApp.close();
});

const settings: WhatsAppRequest = {
  enabled: true,
  mode: 'text',
  phoneNumberId: '1055',
  accessToken: 'EAAG-secret',
  templateName: '',
  templateLang: 'id',
};
const start = (SECRET_KEY = 'k') =>
  startServer({ SECRET_KEY, WHATSAPP_URL: `http://127.0.0.1:${(whatsApp.address() as AddressInfo).port}/v23.0` });

test('messages go out from the store’s own number, and none goes twice', async () => {
  const device = await openStore(start());
  await device.ask('POST', 'devices/whatsapp', settings);
  const messages = Object.keys(answers).map((to) => ({ id: `m${to}`, to, body: 'Motor siap\ndiambil' }));
  const send = () => device.ask<SendMessagesAnswer>('POST', 'devices/whatsapp/send', { messages });
  const { results } = await send();
  expect(results.map(({ status }) => status)).toEqual(['SENT', 'FAILED', 'RETRY', 'RETRY', 'RETRY']);
  expect(received.find(({ body }) => body.to === '6281')).toEqual({
    url: '/v23.0/1055/messages',
    authorization: 'Bearer EAAG-secret',
    body: { messaging_product: 'whatsapp', to: '6281', type: 'text', text: { body: 'Motor siap\ndiambil' } },
  });

  received.length = 0;
  expect((await send()).results[0]).toEqual({ id: 'm6281', status: 'SENT' });
  expect(received.map(({ body }) => body.to)).not.toContain('6281');

  await device.ask('POST', 'devices/whatsapp', {
    ...settings,
    accessToken: null,
    mode: 'template',
    templateName: 'siap',
  });
  await device.ask('POST', 'devices/whatsapp/send', {
    messages: [{ id: 'm2', to: '6281', body: 'Motor siap\ndiambil' }],
  });
  expect(received.at(-1)?.body).toMatchObject({
    type: 'template',
    template: {
      name: 'siap',
      language: { code: 'id' },
      components: [{ type: 'body', parameters: [{ type: 'text', text: 'Motor siap diambil' }] }],
    },
  });
});

test('no message goes again while WhatsApp may still take it, whichever device asks', async () => {
  const device = await openStore(start());
  await device.ask('POST', 'devices/whatsapp', settings);
  const other = await device.invite();
  const send = async (id: string, by = device) => {
    const messages = [{ id, to: '6281', body: 'Motor siap' }];
    return (await by.ask<SendMessagesAnswer>('POST', 'devices/whatsapp/send', { messages })).results;
  };
  received.length = 0;
  const waiting = { status: 'RETRY', error: 'WhatsApp belum menjawab' };
  let toOther: unknown;
  meanwhile = async () => {
    meanwhile = () => undefined;
    toOther = await send('slow', other);
  };
  expect(await send('slow')).toMatchObject([{ status: 'SENT' }]);
  expect(toOther).toMatchObject([waiting]);
  expect(received).toHaveLength(1);

  const limit = AbortSignal.timeout.bind(AbortSignal);
  const patience = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => limit(20));
  meanwhile = () => new Promise((answer) => setTimeout(answer, 100));
  expect([...(await send('lost')), ...(await send('lost'))]).toMatchObject([waiting, waiting]);
  expect(received).toHaveLength(2);
  patience.mockRestore();
  meanwhile = () => undefined;
  vi.setSystemTime(Date.now() + 11 * 60_000);
  expect(await send('lost')).toMatchObject([{ status: 'SENT' }]);
});

test.each([
  [401, 190],
  [400, 190],
  [401, 0],
])('a token refused with %i and code %i sends nothing until it is switched on again', async (status, code) => {
  answers['6286'] = [status, { error: { code, message: 'Malformed access token EAAG-secret' } }];
  const device = await openStore(start());
  const save = (accessToken: string | null) => device.ask('POST', 'devices/whatsapp', { ...settings, accessToken });
  const send = (...numbers: string[]) =>
    device.ask('POST', 'devices/whatsapp/send', {
      messages: numbers.map((to) => ({ id: `m${to}`, to, body: 'Motor siap' })),
    });
  const refused = { status: 'RETRY', error: 'WhatsApp menolak token toko' };
  await save('EAAG-secret');
  await expect(send('6286')).rejects.toThrow('WHATSAPP_DISABLED');
  const isOff = { enabled: false, tokenHint: '…cret, ditolak WhatsApp' };
  expect(await device.ask('GET', 'devices/whatsapp')).toMatchObject(isOff);

  expect(await save(null)).toMatchObject({ enabled: true, tokenHint: '…cret' });
  // Of a message that did leave, the device hears first.
  expect(await send('6281', '6286')).toMatchObject({ results: [{ status: 'SENT' }, refused] });
  await expect(send('6281')).rejects.toThrow('WHATSAPP_DISABLED');

  await save(null);
  meanwhile = () => save('EAAG-newer');
  expect(await send('6286')).toMatchObject({ results: [refused] });
  meanwhile = () => undefined;
  expect(await device.ask('GET', 'devices/whatsapp')).toMatchObject({ enabled: true, tokenHint: '…ewer' });
});

test('the token stays on the server, sealed with its key', async () => {
  const device = await openStore(start());
  const saved = await device.ask('POST', 'devices/whatsapp', settings);
  expect(saved).toEqual({
    enabled: true,
    available: true,
    serverReady: true,
    mode: 'text',
    phoneNumberId: '1055',
    templateName: '',
    templateLang: 'id',
    tokenSet: true,
    tokenHint: '…cret',
    tokenUnreadable: false,
  });
  const afterKeyLoss = new TestDevice(start('another'), device.token);
  expect(await afterKeyLoss.ask('GET', 'devices/whatsapp')).toMatchObject({ available: false, tokenUnreadable: true });
  await expect(afterKeyLoss.ask('POST', 'devices/whatsapp/send', { messages: [] })).rejects.toThrow(
    'WHATSAPP_DISABLED',
  );
});

test('a server without a key says that it can’t send', async () => {
  const device = await openStore(startServer());
  const untouched = { serverReady: false, available: false, mode: 'template' };
  expect(await device.ask('GET', 'devices/whatsapp')).toMatchObject(untouched);
  await expect(device.ask('POST', 'devices/whatsapp', settings)).rejects.toThrow('WHATSAPP_NOT_READY');
  await expect(device.ask('POST', 'devices/whatsapp/send', { messages: [] })).rejects.toThrow('WHATSAPP_DISABLED');
});
