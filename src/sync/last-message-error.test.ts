import { expect, test, vi } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { enqueueOutgoingMessages } from './outgoing-messages.ts';
import { runWhatsAppRelay } from './whatsapp-relay.ts';

test('the settings say why messages fail, until they have left', async () => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  const { call, database, server, services } = openWorkshop();
  writeSetting(database, 'server.access', { token: 'secret' });
  writeSetting(database, 'whatsapp.relay', { enabled: true });
  const send = async (result: object) => {
    server.answer = async (_, { body }) => {
      const { messages = [] } = JSON.parse(String(body ?? '{}')) as { messages?: { id: string }[] };
      return Response.json({ enabled: true, available: true, results: messages.map(({ id }) => ({ id, ...result })) });
    };
    await runWhatsAppRelay(services);
    return call.sync.loadLastMessageError();
  };
  const message = { to: '0812-3456-7890', body: 'Motor siap', refType: 'service_order', refId: 'o1' } as const;
  enqueueOutgoingMessages(database, [message]);
  expect(await send({ status: 'RETRY', error: 'Template name does not exist' })).toBe('Template name does not exist');
  vi.setSystemTime('2026-03-02T01:01:00Z');
  expect(await send({ status: 'SENT' })).toBeNull();
});
